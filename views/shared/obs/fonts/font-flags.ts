export const boldFlag = 1;
export const italicFlag = 2;
