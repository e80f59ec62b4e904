import type { Area } from '../rect';
import { reply, type XServer } from './x-server';

/** A part of the desktop with a name of its own: mostly one output with what is plugged into it. */
export interface Monitor extends Area {
  name: number;
  outputs: number[];
}

const getMonitors = 42;

/** The library lacks this request. Rejects on a server that doesn't know it either. */
export async function listMonitors(server: XServer): Promise<Monitor[]> {
  const { majorOpcode } = await server.extension('randr');
  const { client, root } = server;
  const request = Buffer.alloc(12);
  request.writeUInt8(majorOpcode, 0);
  request.writeUInt8(getMonitors, 1);
  request.writeUInt16LE(request.length / 4, 2);
  request.writeUInt32LE(root, 4);
  // Only those that are switched on.
  request.writeUInt8(1, 8);
  return reply(done => {
    client.seq_num++;
    client.pack_stream.put(request);
    client.replies[client.seq_num] = [readMonitors, done];
    client.pack_stream.submit(true);
  });
}

/** `answer` begins behind the header that all replies have. */
function readMonitors(answer: Buffer): Monitor[] {
  const monitors: Monitor[] = [];
  let at = 24;
  for (let count = answer.readUInt32LE(4); count > 0; count--) {
    const outputs = Array.from({ length: answer.readUInt16LE(at + 6) }, (_, index) =>
      answer.readUInt32LE(at + 24 + index * 4),
    );
    monitors.push({
      name: answer.readUInt32LE(at),
      x: answer.readInt16LE(at + 8),
      y: answer.readInt16LE(at + 10),
      width: answer.readUInt16LE(at + 12),
      height: answer.readUInt16LE(at + 14),
      outputs,
    });
    at += 24 + outputs.length * 4;
  }
  return monitors;
}
