/** The arguments of a call as JSON can hold them. JSON turns an absent one into null, which no default fills. */
export interface SentArguments {
  args: unknown[];
  /** The positions of the absent ones, where others follow them. */
  absent?: number[];
}

export function packArguments(given: unknown[]): SentArguments {
  if (!given.includes(undefined)) return { args: given };
  const args = given.slice(0, given.findLastIndex(argument => argument !== undefined) + 1);
  const absent = [...args.keys()].filter(position => args[position] === undefined);
  return absent.length > 0 ? { args, absent } : { args };
}

export function unpackArguments({ args = [], absent }: Partial<SentArguments>): unknown[] {
  if (!absent) return args;
  const positions = new Set(absent);
  return args.map((argument, position) => (positions.has(position) ? undefined : argument));
}
