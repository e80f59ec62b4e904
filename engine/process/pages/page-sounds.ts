import type { BrowserPage, BrowserPipe } from 'util/browser-pipe';
import { within } from 'util/time';
import type { EngineTime } from '../parts';
import { toEngineTime } from './browser-time';
import { Resampler } from './resampler';

/** Nobody is asked for this address: requests to it are answered here. Only such origins may record. */
const captureAddress = 'http://localhost/';
/**
 * For the browser's profile. Whoever records is given the page that bears the title, without a question,
 * so a page of anybody else would see and hear those that are opened after it.
 */
export const capturePreferences = {
  hardware: {
    screen_capture_enabled: false,
    tab_capture_allowed_by_origins: ['http://localhost:80'],
  },
};
const capturePage = Buffer.from('<title>Sound</title>').toString('base64');

/**
 * Runs in the helper page. It hands on each recorded page's samples with the time of day at which they
 * were played, which the browser counts from the start of the recording's frame; long silence isn't sent.
 */
const script = `
  const piecesAtOnce = 2;
  const silentPiecesSent = 20;
  const handOn = async (id, reader, { performance }) => {
    let bytes = '';
    let head;
    let samples = new Float32Array(0);
    let side = samples;
    for (let count = 1, silent = silentPiecesSent; ; count++) {
      const { value: piece, done } = await reader.read();
      if (done) return;
      const length = piece.numberOfFrames;
      // Most pages are silent all day: a piece must cost little, so nothing is made anew for it.
      if (side.length !== length) {
        side = new Float32Array(length);
        samples = new Float32Array(length * 2);
      }
      silent++;
      for (let channel = 0; channel < 2; channel++) {
        const planeIndex = Math.min(channel, piece.numberOfChannels - 1);
        piece.copyTo(side, { planeIndex, format: 'f32-planar' });
        for (let at = 0; at < length; at++) {
          samples[at * 2 + channel] = side[at];
          if (side[at] !== 0) silent = 0;
        }
      }
      const isSent = silent <= silentPiecesSent || bytes;
      if (isSent) head ??= [id, piece.sampleRate, Date.now() - performance.now() + piece.timestamp / 1000];
      piece.close();
      if (!isSent) continue;
      bytes += String.fromCharCode.apply(null, new Uint8Array(samples.buffer));
      if (count % piecesAtOnce) continue;
      deliver([...head, btoa(bytes)].join(' '));
      bytes = '';
      head = undefined;
    }
  };
  const frames = new Map();
  globalThis.record = async id => {
    // Everything of a recording lives in a frame of its own, and ends with it.
    const frame = document.body.appendChild(document.createElement('iframe'));
    frames.set(id, frame);
    const { navigator, MediaStreamTrackProcessor } = frame.contentWindow;
    const stream = await navigator.mediaDevices.getDisplayMedia({
      // There is no sound without a picture, and the browser waits for the first one.
      video: { width: 16, height: 16, frameRate: 120 },
      audio: {
        autoGainControl: false,
        echoCancellation: false,
        noiseSuppression: false,
        suppressLocalAudioPlayback: true,
      },
    });
    for (const track of stream.getVideoTracks()) track.stop();
    const [track] = stream.getAudioTracks();
    if (!track) throw new Error('The page has no sound track');
    const { readable } = new MediaStreamTrackProcessor({ track, maxBufferSize: 100 });
    handOn(id, readable.getReader(), frame.contentWindow);
  };
  globalThis.stopRecording = id => {
    frames.get(id)?.remove();
    frames.delete(id);
  };
`;

const setTitle = (page: BrowserPage, title: string) =>
  page.evaluate(`document.title = ${JSON.stringify(title)}`);

export interface SoundListener {
  /** Interleaved stereo at 48 kHz, which the page played from that time on. */
  onSamples(samples: Float32Array, time: EngineTime): void;
  /** No more will come. */
  onLost(): void;
}

interface Recording {
  listener: SoundListener;
  resampler?: Resampler;
}

/** Records what web pages play, through one helper page. */
export class PageSounds {
  private helper: Promise<BrowserPage> | null = null;
  private readonly recordings = new Map<string, Recording>();
  private lastId = 0;
  /** Only one page at a time may bear the title. */
  private last: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly pipe: BrowserPipe,
    private readonly captureTitle: string,
  ) {}

  /**
   * Lasts wherever the page goes, until the returned function is called. The page must still be blank:
   * one that has a script could learn the title, keep it, and be recorded in place of later ones.
   * A recording that doesn't begin holds up the others for `longestStartMs`.
   */
  async record(
    page: BrowserPage,
    listener: SoundListener,
    longestStartMs: number,
  ): Promise<() => void> {
    const id = String(++this.lastId);
    const stop = () => {
      this.recordings.delete(id);
      this.helper?.then(helper => helper.evaluate(`stopRecording('${id}')`)).catch(() => {});
    };
    const beginning = this.last.then(() => within(longestStartMs, this.begin(page, id)));
    this.last = beginning
      .catch(stop)
      .then(() => within(longestStartMs, setTitle(page, '')).catch(() => {}));
    await this.last;
    await beginning;
    this.recordings.set(id, { listener });
    return stop;
  }

  private async begin(page: BrowserPage, id: string) {
    if (!this.helper) {
      this.helper = this.openHelper();
      this.helper.catch(() => {
        this.helper = null;
      });
    }
    const [helper] = await Promise.all([this.helper, setTitle(page, this.captureTitle)]);
    // The browser would look for ever for a page that closes meanwhile.
    const closed = page.closed.then(how => Promise.reject(new Error(how)));
    await Promise.race([helper.evaluate(`record('${id}')`, true), closed]);
  }

  private async openHelper(): Promise<BrowserPage> {
    const { targetId } = await this.pipe.send('Target.createTarget', { url: 'about:blank' });
    const helper = await this.pipe.attach(targetId);
    helper.closed.then(() => {
      this.helper = null;
      const lost = [...this.recordings.values()];
      this.recordings.clear();
      for (const { listener } of lost) listener.onLost();
    });
    helper.on('Inspector.targetCrashed', () => {
      this.pipe.send('Target.closeTarget', { targetId }).catch(() => {});
    });
    helper.on('Fetch.requestPaused', ({ requestId }) => {
      const headers = [{ name: 'content-type', value: 'text/html' }];
      const answer = { requestId, responseCode: 200, responseHeaders: headers, body: capturePage };
      helper.send('Fetch.fulfillRequest', answer).catch(() => {});
    });
    helper.on('Runtime.bindingCalled', ({ payload }) => this.receive(payload));
    await helper.send('Inspector.enable');
    await helper.send('Page.enable');
    await helper.send('Runtime.enable');
    await helper.send('Runtime.addBinding', { name: 'deliver' });
    await helper.send('Fetch.enable', { patterns: [{ urlPattern: `${captureAddress}*` }] });
    const loaded = new Promise(resolve => helper.on('Page.loadEventFired', resolve));
    await helper.send('Page.navigate', { url: captureAddress });
    await Promise.race([loaded, helper.closed]);
    await helper.evaluate(`{ ${script} }`, true);
    return helper;
  }

  private receive(payload: string) {
    const [id, rate, time, base64] = payload.split(' ');
    const recording = this.recordings.get(id);
    if (!recording) return;
    if (recording.resampler?.rate !== Number(rate))
      recording.resampler = new Resampler(Number(rate));
    // The samples must begin at a multiple of their size.
    const samples = new Float32Array(new Uint8Array(Buffer.from(base64, 'base64')).buffer);
    recording.listener.onSamples(recording.resampler.convert(samples), toEngineTime(Number(time)));
  }
}
