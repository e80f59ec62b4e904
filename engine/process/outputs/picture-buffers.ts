/**
 * Copies of pictures on their way into an encoder. Taking each one from the heap would make the
 * collector run all the time, so buffers that have been written are used again.
 */
export class PictureBuffers {
  private free: Buffer[] = [];

  constructor(private size: number) {}

  copy(picture: Uint8Array): Buffer {
    const buffer = this.free.pop() ?? Buffer.allocUnsafeSlow(this.size);
    buffer.set(picture);
    return buffer;
  }

  giveBack(buffer: Buffer) {
    // many wait only while the encoder starts
    if (this.free.length < 4) this.free.push(buffer);
  }
}
