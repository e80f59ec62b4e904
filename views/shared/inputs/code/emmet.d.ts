// The package has types, but its "exports" don't lead to them.
declare module 'emmet' {
  type Kind = 'markup' | 'stylesheet';

  export function extract(
    line: string,
    position: number,
    options: { type: Kind },
  ): { abbreviation: string; start: number; end: number } | undefined;

  export default function expand(
    abbreviation: string,
    config: { type: Kind; options: object },
  ): string;
}
