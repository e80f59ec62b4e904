import { isRecord } from 'util/records';

/** A copy in which each text that a member of one of these names holds, at any depth, is replaced. */
export function mapSecrets<T>(
  value: T,
  fields: readonly string[],
  replace: (secret: string) => string,
): T {
  if (Array.isArray(value)) return value.map(part => mapSecrets(part, fields, replace)) as T;
  if (!isRecord(value)) return value;
  const members = Object.entries(value).map(([name, part]) => {
    const isSecret = typeof part === 'string' && part !== '' && fields.includes(name);
    return [name, isSecret ? replace(part) : mapSecrets(part, fields, replace)];
  });
  return Object.fromEntries(members);
}

export function listSecrets(value: unknown, fields: readonly string[]): string[] {
  const secrets: string[] = [];
  mapSecrets(value, fields, secret => {
    secrets.push(secret);
    return secret;
  });
  return secrets;
}
