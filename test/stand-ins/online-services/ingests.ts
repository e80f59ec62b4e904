import { type ChildProcess, spawn } from 'node:child_process';
import { stat } from 'node:fs/promises';
import { createServer } from 'node:http';
import { sleep } from 'util/time';
import { RtmpServer } from '../rtmp-server';
import { listen } from './server';
import type { Tokens } from './tokens';

const ingestNames = [
  ...(['twitch', 'youtube', 'facebook', 'trovo', 'tiktok', 'kick', 'twitter'] as const),
  ...(['instagram', 'custom', 'relay'] as const),
];

type IngestName = (typeof ingestNames)[number];

/** More than the headers of a stream. */
const leastBytes = 20_000;

/**
 * An RTMP server for each platform, which admits only keys that were handed out for it and records
 * what comes. What comes to the relay goes on to its targets.
 */
export class Ingests {
  /** Every attempt to publish, in order. */
  readonly streams: { ingest: IngestName; key: string; isAdmitted: boolean }[] = [];
  /** The whole addresses to which the relay sends a stream with that key. */
  findRelayTargets = (_key: string): string[] => [];

  private server!: RtmpServer;
  private gate!: Awaited<ReturnType<typeof listen>>;
  private forwarders: { key: string; process: ChildProcess }[] = [];
  private isStopped = false;

  private constructor(private tokens: Tokens) {}

  static async start(tokens: Tokens) {
    const ingests = new Ingests(tokens);
    ingests.gate = await listen(
      createServer(async (request, response) => {
        const form = new URLSearchParams(Buffer.concat(await request.toArray()).toString());
        const [ingest, key] = [form.get('app') as IngestName, form.get('name') ?? ''];
        const isAdmitted = ingests.admit(ingest, key);
        response.writeHead(isAdmitted ? 200 : 403).end();
        if (isAdmitted && ingest === 'relay') ingests.forward(key);
      }),
    );
    const gate = `http://${ingests.gate.host}/`;
    ingests.server = await RtmpServer.start({ applications: ingestNames, gate });
    return ingests;
  }

  /** Where the recordings lie. */
  get folder() {
    return this.server.folder;
  }

  /** Of a name that begins with that of an ingest, as "youtubeBackupIngest" does. */
  addressOf(name: string) {
    const ingest = ingestNames.find(ingest => name.startsWith(ingest)) ?? 'custom';
    return `rtmp://127.0.0.1:${this.server.port}/${ingest}`;
  }

  /** What a user copies from a site into a form of the studio. */
  handOut(ingest: 'instagram' | 'custom' | 'tiktok') {
    return { server: this.addressOf(ingest), key: this.tokens.issue(`${ingest}-key`) };
  }

  /** The file of the newest stream that came there, once it holds pictures. It may still grow. */
  async recording(ingest: IngestName, key?: string): Promise<string> {
    for (const end = Date.now() + 40_000; Date.now() < end; await sleep(100)) {
      const stream = this.streams.findLast(
        one => one.isAdmitted && one.ingest === ingest && (!key || one.key === key),
      );
      const file = stream && (await this.server.recordings(stream.key)).at(-1);
      if (file && (await stat(file)).size > leastBytes) return file;
    }
    const seen = this.streams.map(one => `${one.ingest}${one.isAdmitted ? '' : ' (refused)'}`);
    throw new Error(`Nothing was recorded for ${ingest}. Streams came to: ${seen.join(', ')}`);
  }

  async stop() {
    this.isStopped = true;
    for (const { process } of this.forwarders) process.kill('SIGKILL');
    await Promise.all([this.server.close(), this.gate.stop()]);
  }

  private admit(ingest: IngestName, key: string) {
    const isAdmitted = this.tokens.isOfKind(key, `${ingest}-key`) && !this.tokens.isExpired(key);
    this.streams.push({ ingest, key, isAdmitted });
    return isAdmitted;
  }

  private forward(key: string) {
    for (const earlier of this.forwarders) if (earlier.key === key) earlier.process.kill('SIGKILL');
    for (const target of this.findRelayTargets(key)) this.startForwarder(key, target);
  }

  /** It may ask for the stream before the server has heard that it is admitted. */
  private startForwarder(key: string, target: string, tries = 20) {
    const input = ['-analyzeduration', '500000', '-i', `${this.addressOf('relay')}/${key}`];
    const args = ['-nostdin', '-v', 'error', ...input, '-c', 'copy', '-f', 'flv', target];
    const process = spawn('ffmpeg', args, { stdio: ['ignore', 'ignore', 'pipe'] });
    this.forwarders.push({ key, process });
    let complaints = '';
    process.stderr.on('data', text => (complaints += text));
    process.on('close', () => {
      const wasEarly = complaints.includes('No such stream') && !process.killed;
      if (wasEarly && tries > 1 && !this.isStopped) this.startForwarder(key, target, tries - 1);
    });
  }
}
