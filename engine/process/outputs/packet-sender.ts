import type { EngineTime } from 'engine/process/parts';
import type { StreamStart } from 'engine/protocol';
import { withoutFiller } from './filler';
import { isKeyPicture, type Packet, type PacketFormat, pictureTrack } from './packets';
import { messageType } from './rtmp/chunks';
import type { RtmpPublisher } from './rtmp/publisher';

const codec = { h264: 7, aac: 10 };
const frame = { key: 1 << 4, between: 2 << 4 };
const content = { configuration: 0, data: 1 };

const soundHead = (kind: number) => Buffer.from([(codec.aac << 4) | 0b1111, kind]);

/** Enhanced RTMP's form for a further track. The first one, which needs none, counts as number 0. */
function secondSoundHead(kind: number) {
  const [extended, multitrack, oneTrack, trackNumber] = [9, 5, 0, 1];
  const form = [(extended << 4) | multitrack, (oneTrack << 4) | kind];
  return Buffer.from([...form, ...Buffer.from('mp4a'), trackNumber]);
}

/** Pictures that wait longer than this are left out up to the next key frame. */
const longestWaitMs = 2000;
/**
 * After a gap the encoder fills up all that the rate has missed, in one picture. Some servers end a stream
 * for a message of more than 1 MB.
 */
const mostWithFiller = 1e6;

/** Sends packets over one connection, from a key frame on. */
export class PacketSender {
  sentPictures = 0;
  droppedPictures = 0;
  private start: EngineTime | null = null;
  private dropping = false;

  constructor(
    private publisher: RtmpPublisher,
    /** Known once there is a packet. */
    private format: () => PacketFormat,
    private request: Pick<StreamStart, 'video' | 'audio' | 'vodAudio'>,
  ) {}

  send(packet: Packet) {
    if (this.start === null) {
      if (!isKeyPicture(packet)) return;
      this.begin(packet.decodeTime);
    }
    const time = Math.max(0, packet.decodeTime - this.start!);
    if (packet.track === pictureTrack) this.sendPicture(packet, time);
    else this.sendSound(packet.track, time, content.data, packet.data);
  }

  private begin(time: EngineTime) {
    this.start = time;
    const { width, height, frameRate, configurations } = this.format();
    this.publisher.sendMetadata({
      width,
      height,
      framerate: frameRate,
      videocodecid: codec.h264,
      videodatarate: this.request.video.bitrate,
      audiocodecid: codec.aac,
      audiodatarate: this.request.audio.bitrate,
      audiosamplerate: 48_000,
      audiosamplesize: 16,
      stereo: true,
      encoder: 'tarvo',
    });
    const picture = configurations.get(pictureTrack);
    if (picture) {
      const head = Buffer.from([frame.key | codec.h264, content.configuration, 0, 0, 0]);
      this.publisher.send(messageType.picture, 0, head, picture);
    }
    for (const [track, configuration] of configurations) {
      this.sendSound(track, 0, content.configuration, configuration);
    }
  }

  private sendSound(track: number, time: number, kind: number, data: Buffer) {
    const { publisher } = this;
    const { audio, vodAudio } = this.request;
    if (track === audio.track) publisher.send(messageType.sound, time, soundHead(kind), data);
    if (track === vodAudio?.track) {
      publisher.send(messageType.sound, time, secondSoundHead(kind), data);
    }
  }

  private sendPicture(packet: Packet, sendTime: number) {
    const { key, time, decodeTime } = packet;
    if (key) this.dropping = false;
    if (this.publisher.waitingMs > longestWaitMs) this.dropping = true;
    if (this.dropping) {
      this.droppedPictures++;
      return;
    }
    this.sentPictures++;
    const { data } = packet.data.length > mostWithFiller ? withoutFiller(packet) : packet;
    const head = Buffer.alloc(5);
    head[0] = (key ? frame.key : frame.between) | codec.h264;
    head[1] = content.data;
    // how much later than decoded it is shown
    head.writeUIntBE(Math.max(0, Math.round(time - decodeTime)), 2, 3);
    this.publisher.send(messageType.picture, sendTime, head, data);
  }
}
