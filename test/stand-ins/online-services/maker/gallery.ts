/*
 * Keeps the files a user uploads and serves them beside a small stock that is made once, when the
 * module loads. An upload goes through `readUploads`, which checks it and reads it into memory,
 * and then into the store inherited from `AccountStore`. The list gives out addresses made of id
 * and name; the two routes outside `authorized` answer these and the stock's through `deliver`.
 */
import { demand, Refusal, Reply } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';
import { AccountStore } from './account-store';

interface GalleryFile {
  name: string;
  type: string;
  bytes: Buffer;
}

const maxFileSize = 5 * 1024 ** 2;

/** A tenth of a second, as a WAV file. */
function makeBeep() {
  const [rate, length] = [8000, 800];
  // Silence is 128 in unsigned 8-bit sound, so the samples swing between 88 and 168; their
  // fractions are cut off.
  const samples = Buffer.from(Array.from({ length }, (_, at) => 128 + 40 * Math.sin(at / 2)));
  const numbers = (...values: number[]) => Buffer.from(new Uint32Array(values).buffer);
  // Pairs of 16-bit fields share a number, the lower half first: 0x1_0001 is PCM with 1 channel,
  // 0x8_0001 is 1 byte a sample with 8 bits. So the bytes a second equal the rate.
  const format = numbers(16, 0x1_0001, rate, rate, 0x8_0001);
  // The first size counts what follows it: 36 bytes of headers and 800 samples make 836.
  const parts = ['RIFF', numbers(36 + length), 'WAVEfmt ', format, 'data', numbers(length)];
  return Buffer.concat([...parts.map(part => Buffer.from(part)), samples]);
}

const drawDisc = (colour: string) =>
  Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="120" height="120"><circle cx="60" cy="60" r="50" fill="${colour}"/></svg>`,
  );

const stock: GalleryFile[] = [
  { name: 'beep.wav', type: 'audio/wav', bytes: makeBeep() },
  { name: 'sun.svg', type: 'image/svg+xml', bytes: drawDisc('gold') },
  { name: 'moon.svg', type: 'image/svg+xml', bytes: drawDisc('silver') },
];

/**
 * `type` is the first part of a media type and is handed back as such: `audio` finds `audio/wav`,
 * but the answer says `audio`.
 */
const listStock = (origin: string, type: string) =>
  stock
    .filter(file => file.type.startsWith(type))
    .map(({ name, bytes }) => {
      const href = `${origin}/stock-files/${name}`;
      return { href, filename: name, type, size: bytes.length, isStock: true };
    });

function deliver(file: GalleryFile | undefined) {
  if (!file) throw new Refusal(404, 'There is no such file');
  return new Reply(200, { 'content-type': file.type }, file.bytes);
}

async function readUploads(request: ReceivedRequest): Promise<GalleryFile[]> {
  request.fields('multipart', 'uploads[]');
  const parts = (await request.readForm()).getAll('uploads[]');
  return Promise.all(
    parts.map(async part => {
      // A plain text field arrives as a string, which fails here like a file with an empty name.
      demand(part instanceof File && part.name, 'files with names');
      if (part.size > maxFileSize) throw new Refusal(413, 'The file is too large');
      return { name: part.name, type: part.type, bytes: Buffer.from(await part.arrayBuffer()) };
    }),
  );
}

/** The pictures and sounds of widgets: the user's uploads, and a stock for everybody. */
export class Gallery extends AccountStore<GalleryFile> {
  readonly routes: Routes = {
    ...this.authorized({
      'GET /api/v5/tarvo/uploads': ({ origin }) =>
        this.all.map(({ id, name, bytes }) => ({
          href: `${origin}/gallery-files/${id}/${encodeURIComponent(name)}`,
          size: bytes.length,
        })),
      'POST /api/v5/tarvo/uploads': async request => {
        // All files are read and checked before the first is added, so a refused one keeps out the
        // whole request.
        for (const file of await readUploads(request)) this.add(file);
        return { success: true };
      },
      'DELETE /api/v5/tarvo/uploads/gallery-files/:id/:name': (_, id, name) => {
        // The id finds the file, but the name must agree as well before anything is removed.
        demand(this.get(id).name === name, 'the path of the file');
        this.remove(id);
        return { success: true };
      },
      'GET /api/v5/tarvo/widget/alertbox/stock-media': request => {
        request.parameter('alerts_panels');
        const { origin } = request;
        return { audios: listStock(origin, 'audio'), images: listStock(origin, 'image') };
      },
      'GET /api/v5/tarvo/user/filelimits': () => ({
        body: {
          max_allowed_upload_usage: 20 * maxFileSize,
          max_allowed_upload_fize_size: maxFileSize,
        },
      }),
    }),
    'GET /gallery-files/:id/:name': (_, id) => deliver(this.get(id)),
    'GET /stock-files/:name': (_, name) => deliver(stock.find(file => file.name === name)),
  };
}
