/** Runs in a page of the engine's browser: the connector's functions, on one device and two transports. */
import { Device, type types } from 'mediasoup-client';
import type { TrackKind } from '../track-format';
import { Dialogue } from './dialogue';
import { trackFromEngine } from './from-engine';
import { sendToEngine } from './to-engine';

/** In kilobits a second. Left to itself, the browser begins with a picture that nobody would show. */
const startBitrate = 2500;

const dialogue = new Dialogue();
/** By the ids of the remote producers. */
const consumers = new Map<string, types.Consumer>();
/** By the ids that the filters name. */
const producers = new Map<string, types.Producer>();
let device = new Device();
let sender: types.Transport | undefined;
let receiver: types.Transport | undefined;

function watch(transport: types.Transport) {
  const transportId = transport.id;
  transport.on('connect', ({ dtlsParameters }, goOn, giveUp) =>
    dialogue.ask({ connect_params: { transportId, dtlsParameters } }, { goOn, giveUp }),
  );
  transport.on('produce', ({ kind, rtpParameters, appData }, done, giveUp) => {
    // The server's id for a track never comes back here: the filter's id stands for it.
    const goOn = () => done({ id: String(appData.id) });
    dialogue.ask({ produce_params: { transportId, kind, rtpParameters } }, { goOn, giveUp });
  });
  return transport;
}

function consume(argument: string, path: string) {
  return dialogue.begin(async () => {
    if (!receiver) throw new Error('There is no receive transport');
    const { id, producerId, kind, rtpParameters } = JSON.parse(argument);
    const consumer = await receiver.consume({ id, producerId, kind, rtpParameters });
    stop(consumers, producerId);
    consumers.set(producerId, consumer);
    sendToEngine(consumer.track, path);
  });
}

function produce(kind: TrackKind, argument: string, path: string) {
  return dialogue.begin(async () => {
    if (!sender) throw new Error('There is no send transport');
    const { id, encodings } = JSON.parse(argument);
    const producer = await sender.produce({
      track: trackFromEngine(kind, path),
      encodings,
      appData: { id },
      codecOptions: { videoGoogleStartBitrate: startBitrate },
    });
    producers.set(id, producer);
  });
}

function stop(running: Map<string, { close(): void }>, id: string) {
  running.get(id)?.close();
  running.delete(id);
}

function stopReceiver() {
  receiver?.close();
  receiver = undefined;
  consumers.clear();
}

function stopSender() {
  sender?.close();
  sender = undefined;
  producers.clear();
}

/** `path` is where the engine takes or gives the track that the call is about. */
const functions: Record<string, (argument: string, path: string) => unknown> = {
  func_load_device(argument) {
    device = new Device();
    return device.load({ routerRtpCapabilities: JSON.parse(argument) });
  },
  func_create_receive_transport(argument) {
    stopReceiver();
    receiver = watch(device.createRecvTransport(JSON.parse(argument)));
  },
  func_create_send_transport(argument) {
    stopSender();
    sender = watch(device.createSendTransport(JSON.parse(argument)));
  },
  func_audio_consumer_response: consume,
  func_video_consumer_response: consume,
  func_create_audio_producer: (argument, path) => produce('audio', argument, path),
  func_create_video_producer: (argument, path) => produce('video', argument, path),
  func_connect_result: argument => dialogue.resume(argument === 'true'),
  func_produce_result: argument => dialogue.resume(argument === 'true'),
  func_stop_consumer: id => stop(consumers, id),
  func_stop_producer: id => stop(producers, id),
  func_stop_receiver: stopReceiver,
  func_stop_sender: stopSender,
};

async function callFunction(name: string, argument: string, path: string): Promise<string> {
  if (!Object.hasOwn(functions, name)) throw new Error(`The connector has no function "${name}"`);
  return JSON.stringify(await functions[name](argument, path)) ?? '';
}

Object.assign(globalThis, { callFunction });
