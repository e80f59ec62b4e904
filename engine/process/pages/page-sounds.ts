import type { BrowserPage, BrowserPipe } from 'util/browser-pipe';
import { within } from 'util/time';

/** A page that hangs must not hold up the others for longer. */
const longestStartMs = 5000;
/** Nobody serves this address: requests to it are answered here. Only such origins may record. */
const captureAddress = 'http://localhost/';
const capturePage = Buffer.from('<title>Sound</title>').toString('base64');

/**
 * Runs in the helper page. Each recorded page has a node that hands on its samples, 1,024 at a time
 * and already at the engine's rate; silence isn't sent.
 */
const script = `
  const tap = \`registerProcessor('tap', class extends AudioWorkletProcessor {
    samples = new Float32Array(2048);
    length = 0;
    process([input]) {
      if (input.length === 0) return true;
      const [left, right = left] = input;
      for (let index = 0; index < left.length; index++) {
        this.samples[this.length++] = left[index];
        this.samples[this.length++] = right[index];
      }
      if (this.length === this.samples.length) {
        if (this.samples.some(sample => sample !== 0)) this.port.postMessage(this.samples);
        this.length = 0;
      }
      return true;
    }
  })\`;
  const module = URL.createObjectURL(new Blob([tap], { type: 'text/javascript' }));
  const frames = new Map();
  globalThis.record = async id => {
    // Everything of a recording lives in a frame of its own, and ends with it.
    const frame = document.body.appendChild(document.createElement('iframe'));
    frames.set(id, frame);
    const { navigator, AudioContext, AudioWorkletNode, MediaStream } = frame.contentWindow;
    const stream = await navigator.mediaDevices.getDisplayMedia({
      video: true,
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
    const context = new AudioContext({ sampleRate: 48000 });
    await context.audioWorklet.addModule(module);
    await context.resume();
    const node = new AudioWorkletNode(context, 'tap');
    node.port.onmessage = ({ data }) => {
      const bytes = new Uint8Array(data.buffer);
      let text = '';
      for (let at = 0; at < bytes.length; at += 8192) {
        text += String.fromCharCode(...bytes.subarray(at, at + 8192));
      }
      deliver(id + ' ' + btoa(text));
    };
    context.createMediaStreamSource(new MediaStream([track])).connect(node);
  };
  globalThis.stopRecording = id => {
    frames.get(id)?.remove();
    frames.delete(id);
  };
`;

/** Records what web pages play, through one helper page. */
export class PageSounds {
  private helper: Promise<BrowserPage> | null = null;
  private readonly listeners = new Map<string, (samples: Float32Array) => void>();
  private lastId = 0;
  /** Only one page at a time may bear the title. */
  private last: Promise<unknown> = Promise.resolve();

  constructor(
    private readonly pipe: BrowserPipe,
    private readonly captureTitle: string,
  ) {}

  /** Gives interleaved stereo at 48 kHz, until the returned function is called. */
  async record(page: BrowserPage, onSamples: (samples: Float32Array) => void): Promise<() => void> {
    if (!this.helper) {
      this.helper = this.openHelper();
      this.helper.catch(() => {
        this.helper = null;
      });
    }
    const helper = await this.helper;
    const id = String(++this.lastId);
    const stop = () => {
      this.listeners.delete(id);
      helper.evaluate(`stopRecording('${id}')`).catch(() => {});
    };
    this.listeners.set(id, onSamples);
    const recording = this.last.then(() => within(longestStartMs, this.begin(helper, page, id)));
    this.last = recording.catch(stop);
    await recording;
    return stop;
  }

  private async begin(helper: BrowserPage, page: BrowserPage, id: string) {
    const title = JSON.stringify(this.captureTitle);
    const before = await page.evaluate<string>(
      `(() => { const { title } = document; document.title = ${title}; return title; })()`,
    );
    try {
      if (!this.listeners.has(id)) return;
      // The browser would look for ever for a page that closes meanwhile.
      const closed = page.closed.then(how => Promise.reject(new Error(how)));
      await Promise.race([helper.evaluate(`record('${id}')`, true), closed]);
    } finally {
      const script = `if (document.title === ${title}) document.title = ${JSON.stringify(before)}; 0`;
      await page.evaluate(script).catch(() => {});
    }
  }

  private async openHelper(): Promise<BrowserPage> {
    const { targetId } = await this.pipe.send('Target.createTarget', { url: 'about:blank' });
    const helper = await this.pipe.attach(targetId);
    helper.closed.then(() => {
      this.helper = null;
    });
    helper.on('Fetch.requestPaused', ({ requestId }) => {
      const headers = [{ name: 'content-type', value: 'text/html' }];
      const answer = { requestId, responseCode: 200, responseHeaders: headers, body: capturePage };
      helper.send('Fetch.fulfillRequest', answer).catch(() => {});
    });
    helper.on('Runtime.bindingCalled', ({ payload }) => this.receive(payload));
    await helper.send('Page.enable');
    await helper.send('Runtime.enable');
    await helper.send('Runtime.addBinding', { name: 'deliver' });
    await helper.send('Fetch.enable', { patterns: [{ urlPattern: `${captureAddress}*` }] });
    const loaded = new Promise(resolve => helper.on('Page.loadEventFired', resolve));
    await helper.send('Page.navigate', { url: captureAddress });
    await loaded;
    await helper.evaluate(`{ ${script} }`, true);
    return helper;
  }

  private receive(payload: string) {
    const space = payload.indexOf(' ');
    const listener = this.listeners.get(payload.slice(0, space));
    if (!listener) return;
    const bytes = Buffer.from(payload.slice(space + 1), 'base64');
    // The samples must begin at a multiple of their size.
    listener(new Float32Array(new Uint8Array(bytes).buffer));
  }
}
