interface Size {
  width: number;
  height: number;
}

/**
 * Where a display shows its picture: as large as fits between its margins, centred, on whole pixels.
 * The engine draws by it and the studio turns mouse positions into canvas positions by it.
 */
export function fitPicture(
  display: Size,
  padding: number,
  picture: Size,
): Size & { x: number; y: number } {
  const scale = Math.min(
    Math.max(0, display.width - 2 * padding) / picture.width,
    Math.max(0, display.height - 2 * padding) / picture.height,
  );
  if (!(scale > 0) || !Number.isFinite(scale)) return { x: 0, y: 0, width: 0, height: 0 };

  const width = Math.max(1, Math.round(picture.width * scale));
  const height = Math.max(1, Math.round(picture.height * scale));
  return {
    x: Math.floor((display.width - width) / 2),
    y: Math.floor((display.height - height) / 2),
    width,
    height,
  };
}
