import { connect, type Socket } from 'node:net';

/** What is called on the user's own bus, with texts as its arguments. */
interface Call {
  destination: string;
  path: string;
  member: string;
  args?: string[];
}

const methodCall = 1;
const fields = { path: 1, interface: 2, member: 3, destination: 6, signature: 8 };

const number = (value: number) => {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32LE(value);
  return bytes;
};
const text = (value: string) =>
  Buffer.concat([number(Buffer.byteLength(value)), Buffer.from(`${value}\0`)]);
const signature = (value: string) => Buffer.from(`${String.fromCharCode(value.length)}${value}\0`);
const field = (code: number, type: string, value: Buffer) =>
  Buffer.concat([Buffer.from([code]), signature(type), value]);

/** Each part begins at a multiple of `size`. */
const joinAligned = (parts: Buffer[], size: number) =>
  parts.reduce((all, part) => {
    const gap = (size - (all.length % size)) % size;
    return Buffer.concat([all, Buffer.alloc(gap), part]);
  }, Buffer.alloc(0));

function write({ destination, path, member, args = [] }: Call, serial: number): Buffer {
  const body = joinAligned(args.map(text), 4);
  const header = joinAligned(
    [
      field(fields.path, 'o', text(path)),
      field(fields.interface, 's', text(destination)),
      field(fields.member, 's', text(member)),
      field(fields.destination, 's', text(destination)),
      field(fields.signature, 'g', signature('s'.repeat(args.length))),
    ],
    8,
  );
  const start = [Buffer.from(['l'.charCodeAt(0), methodCall, 0, 1]), number(body.length)];
  const head = Buffer.concat([...start, number(serial), number(header.length), header]);
  return joinAligned([head, body], 8);
}

function addressOf({ DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR }: NodeJS.ProcessEnv) {
  const usual = XDG_RUNTIME_DIR ? `unix:path=${XDG_RUNTIME_DIR}/bus` : '';
  const address = DBUS_SESSION_BUS_ADDRESS ?? usual;
  const [, kind, path] = /unix:(path|abstract)=([^,;]+)/.exec(address) ?? [];
  return path && (kind === 'abstract' ? '\0' : '') + decodeURIComponent(path);
}

/**
 * Makes a call that holds for as long as the caller stays on the bus, and whose answer tells
 * nothing. Returns what leaves the bus. Nothing happens where there is none.
 */
export function callWhileConnected(call: Call, environment = process.env): () => void {
  const path = addressOf(environment);
  if (!path) return () => {};
  const socket: Socket = connect(path);
  socket.on('error', () => {});
  const user = Buffer.from(String(process.getuid?.())).toString('hex');
  socket.write(`\0AUTH EXTERNAL ${user}\r\n`);
  socket.once('data', () => {
    const bus = 'org.freedesktop.DBus';
    const greeting = { destination: bus, path: '/org/freedesktop/DBus', member: 'Hello' };
    socket.write(Buffer.concat([Buffer.from('BEGIN\r\n'), write(greeting, 1), write(call, 2)]));
    socket.resume();
  });
  return () => socket.destroy();
}
