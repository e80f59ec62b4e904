import { createPiece, headerBytes } from '../track-format';

/** About a second. More would be of no use to anybody. */
const mostWaitingSoundBytes = 400_000;

/** Hands a received track to the engine until it ends. */
export function sendToEngine(track: MediaStreamTrack, path: string) {
  const socket = new WebSocket(`ws://${location.host}${path}`);
  const player = new Audio();
  const isSound = track.kind === 'audio';
  if (isSound) {
    // Received sound is only decoded while an element plays it.
    player.muted = true;
    player.srcObject = new MediaStream([track]);
    player.play().catch(() => {});
  }
  let picture: ArrayBuffer | undefined;
  const write = async (frame: VideoFrame | AudioData) => {
    try {
      if (socket.readyState !== WebSocket.OPEN) return;
      if (frame instanceof AudioData) {
        if (socket.bufferedAmount < mostWaitingSoundBytes) socket.send(packSound(frame));
      } else if (socket.bufferedAmount < frame.codedWidth * frame.codedHeight * 2) {
        // A late picture is left out, never queued.
        picture = await packPicture(frame, picture);
        socket.send(picture);
      }
    } finally {
      frame.close();
    }
  };
  const { readable } = new MediaStreamTrackProcessor<VideoFrame | AudioData>({
    track,
    maxBufferSize: isSound ? 50 : 2,
  });
  readable
    .pipeTo(new WritableStream({ write }))
    .catch(error => console.error(`A track of a guest has failed: ${error}`))
    .finally(() => {
      player.srcObject = null;
      socket.close();
    });
}

async function packPicture(frame: VideoFrame, spare?: ArrayBuffer) {
  const { width, height } = frame.visibleRect!;
  const isBt601 = frame.colorSpace.matrix !== 'bt709';
  const piece = createPiece({ length: frame.allocationSize(), width, height, isBt601 }, spare);
  const planes = new Uint8Array(piece, headerBytes);
  await frame.copyTo(planes);
  // A graphics card decodes into this form.
  if (frame.format === 'NV12') separateColours(planes.subarray(width * height));
  else if (frame.format !== 'I420') throw new Error(`Pictures in ${frame.format} can't be shown`);
  return piece;
}

function separateColours(colours: Uint8Array) {
  const pairs = colours.slice();
  const count = colours.length / 2;
  for (let index = 0; index < count; index++) {
    colours[index] = pairs[2 * index];
    colours[count + index] = pairs[2 * index + 1];
  }
}

/** It is heard when the browser has made it, also when this page was busy until now. */
export function packSound(sound: AudioData) {
  const count = sound.numberOfFrames;
  const epochMs = Date.now() - performance.now() + sound.timestamp / 1000;
  const piece = createPiece({ length: count * 8, epochMs });
  const stereo = new Float32Array(piece, headerBytes);
  const side = new Float32Array(count);
  for (const channel of [0, 1]) {
    const planeIndex = Math.min(channel, sound.numberOfChannels - 1);
    sound.copyTo(side, { planeIndex, format: 'f32-planar' });
    for (let at = 0; at < count; at++) stereo[2 * at + channel] = side[at];
  }
  return piece;
}
