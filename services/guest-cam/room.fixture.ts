import type { Input } from 'obs-api';
import type { NotificationsService } from 'services/notifications';
import { startAccount } from 'services/user/account.fixture';
import type { WindowsService } from 'services/windows';
import { eventually } from 'test/helpers/eventually';
// Loading the server's library must not count against the 10 s that a studio waits for an answer.
import 'test/stand-ins/online-services/maker/guest-rooms/transport';
import { onTestFinished, vi } from 'vitest';
import type { GuestCamService } from '.';
import { answerLimitMs } from './records';

interface PluginCall {
  sourceId: string;
  name: string;
  argument: string;
}

/** Answers as the engine's connector does, without any media. */
function createConnector() {
  const transports = {
    send: { id: '', isConnected: false },
    receive: { id: '', isConnected: false },
  };
  let afterConnecting: object = {};
  const once = (side: keyof typeof transports, result: object) => {
    const transport = transports[side];
    if (transport.isConnected) return result;
    transport.isConnected = true;
    afterConnecting = result;
    return { connect_params: { transportId: transport.id, dtlsParameters: {} } };
  };
  return (name: string, argument: string): object => {
    const [, side] = /^func_create_(send|receive)_transport$/.exec(name) ?? [];
    const [, kind] = /^func_create_(audio|video)_producer$/.exec(name) ?? [];
    if (side) transports[side as 'send'] = { id: JSON.parse(argument).id, isConnected: false };
    const produce_params = { transportId: transports.send.id, kind, rtpParameters: {} };
    if (kind) return once('send', { produce_params });
    if (name.endsWith('_consumer_response')) return once('receive', {});
    return name === 'func_connect_result' ? afterConnecting : {};
  };
}

/** A user who is logged in, with a webcam and two sources for guests, and hasn't allowed sending. */
export async function startRoom() {
  const studio = await startAccount();
  const { online, user, scenes, getService } = studio;
  const log = vi.spyOn(console, 'log').mockReturnValue();
  await user.startAuth('twitch', 'external');

  onTestFinished(async () => {
    // While the log is still caught.
    user.dropRecord();
    await new Promise(setImmediate);
  });

  const add = (type: string) => scenes.views.activeScene!.createAndAddSource(type, type).source;
  const webcam = add('dshow_input');
  const calls: PluginCall[] = [];
  const stalling = new Set<string>();
  const connector = createConnector();
  const inputs: Input = Object.getPrototypeOf(webcam.getObsInput());
  vi.spyOn(inputs, 'callPluginFunction').mockImplementation(async function (
    this: { name: string },
    name,
    argument,
  ) {
    calls.push({ sourceId: this.name, name, argument });
    if (stalling.delete(name)) await new Promise(() => {});
    return { output: JSON.stringify(connector(name, argument)) };
  });

  const guestCam = getService<GuestCamService>('GuestCamService');
  const rooms = online.guestRooms;
  const [first, second] = [add('mediasoupconnector'), add('mediasoupconnector')];
  const timers = vi.spyOn(globalThis, 'setInterval');
  const ended = vi.spyOn(globalThis, 'clearInterval');
  const called = (name: string) => calls.filter(call => call.name === name);
  const asked = (type: string) =>
    rooms.requests.filter(request => request.type === type).map(({ data }) => data);
  const until = (condition: () => unknown) =>
    eventually(() => {
      if (!condition()) throw new Error(`Waited for ${condition}`);
    });

  return {
    ...studio,
    ...{ guestCam, rooms, calls, log, add, webcam, first, second, called, asked, until },
    notifications: getService<NotificationsService>('NotificationsService'),
    windows: getService<WindowsService>('WindowsService'),
    closeConnector: vi.spyOn(studio.obs.NodeObs, 'CloseConnector'),
    /** The next call of that function never ends. */
    stall: (name: string) => stalling.add(name),
    /** Ends every wait of that length that has begun, by the ten looks that its patience has; fewer pass a part. */
    endWaits(length = answerLimitMs, looks = 10) {
      const isOver = (index: number) =>
        ended.mock.calls.some(([timer]) => timer === timers.mock.results[index].value);
      for (const [index, [look, pause]] of timers.mock.calls.entries()) {
        if (pause !== length / 10 || isOver(index)) continue;
        for (let left = looks; left > 0; left--) look();
      }
    },
    async listen() {
      await guestCam.setProduceOk();
      await until(() => rooms.socketIds.length === 1 && called('func_load_device').length > 0);
    },
    /** Settled once the studio has a record of the guest. */
    async arrive(...guest: Parameters<typeof rooms.addGuest>) {
      const stream = rooms.addGuest(...guest);
      await until(() => guestCam.views.getGuestByStreamId(stream.streamId));
      return stream;
    },
    /** Until the connector got the guest's picture for that source. */
    plays: ({ tracks }: { tracks: { id: string }[] }, { sourceId }: { sourceId: string }) =>
      until(() =>
        called('func_video_consumer_response').some(
          call => call.sourceId === sourceId && call.argument.includes(tracks.at(-1)!.id),
        ),
      ),
  };
}
