/** Plain JavaScript, as the start uses it before anything is built. */
export const quoteForShell = argument => `'${argument.replaceAll("'", `'\\''`)}'`;
