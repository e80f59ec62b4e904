/** Bytes of a planar 4:2:0 picture; odd sizes have half a column or row more in the colours. */
export const planarLength = (width: number, height: number) =>
  width * height + 2 * Math.ceil(width / 2) * Math.ceil(height / 2);
