export function humanFileSize(bytes: number, decimal: boolean): string {
  const threshold = decimal ? 1000 : 1024;
  if (Math.abs(bytes) < threshold) return `${bytes} B`;
  const units = [...'KMGTPEZY'].map(letter => letter + (decimal ? 'B' : 'iB'));
  if (decimal) units[0] = 'kB';
  let size = bytes / threshold;
  let unit = 0;
  while (Math.abs(size) >= threshold && unit < units.length - 1) {
    size /= threshold;
    unit++;
  }
  return `${size.toFixed(1)} ${units[unit]}`;
}
