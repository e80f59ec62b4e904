/** Of a PNG in base64, whose first bytes tell it. */
export function sizeOfPng(base64: string) {
  const header = Buffer.from(base64.slice(0, 32), 'base64');
  return { width: header.readUInt32BE(16), height: header.readUInt32BE(20) };
}
