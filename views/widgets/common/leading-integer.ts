/** 32 for "32px". What begins with no digits stays as it is. */
export function toLeadingInteger(value: unknown): unknown {
  const integer = Number.parseInt(String(value), 10);
  return Number.isNaN(integer) ? value : integer;
}
