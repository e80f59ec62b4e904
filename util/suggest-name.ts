/** The name itself when it is free, else the first free one with a number: "Scene (1)", "Scene (2)"... */
export function suggestName(name: string, isTaken: (name: string) => boolean): string {
  let suggestion = name;
  while (isTaken(suggestion)) {
    const numbered = /^(.*)\((\d+)\)$/s.exec(suggestion);
    suggestion = numbered ? `${numbered[1]}(${BigInt(numbered[2]) + 1n})` : `${suggestion} (1)`;
  }
  return suggestion;
}
