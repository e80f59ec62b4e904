/**
 * Sorts a copy and takes the upper middle: [4, 1, 3, 2] gives 3.
 */
export const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1];
