const units = ['', 'KB', 'MB', 'GB', 'TB'];

/** As short as it gets: "500", "1.5KB", "1GB". */
export function formatBytes(bytes: number | undefined, decimals = 1) {
  if (!bytes) return '0KB';
  const unit = Math.max(
    0,
    units.findLastIndex((_, power) => bytes >= 1024 ** power),
  );
  return `${Number((bytes / 1024 ** unit).toFixed(decimals))}${units[unit]}`;
}
