/*
 * Takes in videos by resumable upload and keeps them in memory. The first request is checked for
 * its token, query and fields, and gets an address with a session in it. Each later request finds
 * its Upload by that session, and must continue exactly where the stored bytes end. Both the
 * chunks and the questions about progress are answered from the count of those bytes.
 */
import { demand, json, Reply } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';
import type { Tokens } from '../tokens';
import { checkTexts } from './youtube-limits';

/** Every chunk but the last is a multiple of this. */
const chunkUnit = 256 * 1024;

interface Upload {
  video: gapi.client.youtube.Video;
  type: string;
  size: number;
  /** What has arrived so far. */
  bytes: Buffer;
}

/** YouTube's resumable upload: one request announces the video, the next ones bring its chunks. */
export class YoutubeUploads {
  private bySession = new Map<string, Upload>();

  constructor(private tokens: Tokens) {}

  /** Also the unfinished ones, oldest first. */
  get uploads() {
    return [...this.bySession.values()];
  }

  readonly routes: Routes = {
    'POST /upload/youtube/v3/videos': request => this.begin(request),
    'PUT /upload/youtube/v3/videos': request => this.addChunk(request),
  };

  private begin(request: ReceivedRequest) {
    this.tokens.check(request.token(), 'youtube');
    demand(request.query.uploadType === 'resumable', 'uploadType=resumable');
    demand(request.query.part === 'snippet,status', 'part=snippet,status');
    const required = ['snippet.title', 'status.privacyStatus'];
    const sent = request.fields<gapi.client.youtube.Video>('json', ...required);
    checkTexts(sent.snippet);
    // A missing header gives NaN, which is no integer, so the demand below covers that case too.
    const size = Number(request.headers['x-upload-content-length']);
    const type = request.headers['x-upload-content-type'];
    demand(Number.isInteger(size) && typeof type === 'string', 'the length and type of the video');

    // The address is all that the chunks need, so it is a secret.
    const session = this.tokens.issue('youtube-upload');
    // Sessions are not removed from the map, so its size gives a fresh number for each upload.
    const video = { ...sent, id: `upload-${this.bySession.size + 1}` };
    this.bySession.set(session, { video, type, size, bytes: Buffer.alloc(0) });
    const location = `${request.origin}/upload/youtube/v3/videos?upload_id=${session}`;
    return new Reply(200, { location });
  }

  private addChunk(request: ReceivedRequest) {
    const upload = this.bySession.get(request.parameter('upload_id'));
    demand(upload, 'the address of an upload');
    const { bytes, headers } = request;
    // With "*" in place of a range, the studio asks how far the upload has come. This has to be
    // answered before the checks below, which expect a chunk.
    if (headers['content-range'] === `bytes */${upload.size}`) return answerOf(upload);
    const end = upload.bytes.length + bytes.length;
    // A video of 300000 bytes can come as "bytes 0-262143/300000" and then "bytes
    // 262144-299999/300000". The second chunk has 37856 bytes, no multiple of the unit, but passes
    // because it reaches the full size.
    const range = `bytes ${upload.bytes.length}-${end - 1}/${upload.size}`;
    demand(headers['content-range'] === range, `the range "${range}"`);
    demand(headers['content-type'] === upload.type, 'the type that was announced');
    demand(bytes.length > 0 && end <= upload.size, 'bytes within the announced length');
    demand(end === upload.size || bytes.length % chunkUnit === 0, 'a multiple of 256 KiB');
    upload.bytes = Buffer.concat([upload.bytes, bytes]);
    return answerOf(upload);
  }
}

function answerOf({ video, size, bytes: { length } }: Upload) {
  if (length === size) return json(video);
  // 308 means that more is to come. The range names the last byte that is held, so it is left out
  // while there is none.
  return new Reply(308, length > 0 ? { range: `bytes=0-${length - 1}` } : {});
}
