import { replyMemory } from './reply-memory';

/** The thread that holds a page's socket. It answers the page with null once the socket stands. */
self.onmessage = ({ data }: MessageEvent<{ address: string; memory: SharedArrayBuffer }>) => {
  const reply = replyMemory(data.memory);
  const socket = new WebSocket(data.address);
  socket.binaryType = 'arraybuffer';
  socket.onopen = () => {
    self.onmessage = ({ data }: MessageEvent<string>) => socket.send(data);
    self.postMessage(null);
  };
  socket.onmessage = ({ data }: MessageEvent<string | ArrayBuffer>) => {
    if (typeof data === 'string') self.postMessage(data);
    else reply.write(data);
  };
};
