/** What ffmpeg reads: a file or an address on the network, never anything else it could open. */
export interface MediaInput {
  /** For the log. */
  name: string;
  /** Arguments before and with `-i`. */
  arguments: string[];
  /** It can't be stopped and taken up again. */
  isLive: boolean;
}

const addresses = /^(https?|rtmps?|rtsps?|rtp|srt|udp|tcp):\/\//i;

export function mediaInput({ file, address }: { file?: string; address?: string }) {
  if (file) {
    return { name: file, arguments: ['-i', `file:${file}`], isLive: false } satisfies MediaInput;
  }
  if (address && addresses.test(address)) {
    return { name: address, arguments: ['-i', address], isLive: true } satisfies MediaInput;
  }
  return null;
}
