/** Bits a second, and by how much the picture is made smaller. */
type Layer = [maxBitrate: number, scaleResolutionDownBy: number];

/** For pictures higher than `above`; the lowest layer comes first. */
type Table = { above: number; layers: Layer[] }[];

// biome-ignore format: a table
export const cameraLayers: Table = [
  { above: 720, layers: [[256_000, 4], [1_200_000, 2], [2_400_000, 1]] },
  { above: 480, layers: [[256_000, 4], [512_000, 2], [1_500_000, 1]] },
  { above: 360, layers: [[300_000, 2], [600_000, 1], [600_000, 1]] },
  { above: 0, layers: [[200_000, 2], [500_000, 1], [500_000, 1]] },
];

export const screenshareLayers: Table = [
  { above: 720, layers: [[2_600_000, 1]] },
  { above: 480, layers: [[2_000_000, 1]] },
  { above: 360, layers: [[1_500_000, 2]] },
  { above: 0, layers: [[1_000_000, 3]] },
];

/** A source that nothing has shown yet has no size. It is hardly one of the smallest. */
const usualHeight = 720;

export function encodingsFor(table: Table, height: number) {
  const { layers } = table.find(({ above }) => (height > 0 ? height : usualHeight) > above)!;
  return layers.map(([maxBitrate, scaleResolutionDownBy]) => ({
    maxBitrate,
    scaleResolutionDownBy,
  }));
}
