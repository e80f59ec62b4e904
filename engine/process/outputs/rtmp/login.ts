import { createHash, randomBytes } from 'node:crypto';

export interface Credentials {
  username: string;
  password: string;
}

const digest = (...texts: string[]) => createHash('md5').update(texts.join('')).digest('base64');

/**
 * What to add to the application's name so that a server that asks for a login lets us in. It first
 * says that it wants one, then sends a challenge. Null when the refusal is about something else.
 */
export function answerLogin(refusal: string, { username, password }: Credentials): string | null {
  if (!refusal.includes('authmod=adobe')) return null;
  const query = refusal.slice(refusal.lastIndexOf('?') + 1);
  const fields = new Map(
    query.split('&').map(field => {
      const equals = field.indexOf('=');
      return [field.slice(0, equals), field.slice(equals + 1).trim()];
    }),
  );
  const name = `authmod=adobe&user=${username}`;
  const reason = fields.get('reason');
  if (reason === undefined) return name;
  if (reason !== 'needauth') return null;

  const opaque = fields.get('opaque');
  const asked = opaque || fields.get('challenge') || '';
  const own = randomBytes(4).toString('hex');
  const response = digest(digest(username, fields.get('salt') ?? '', password), asked, own);
  const echo = opaque ? `&opaque=${opaque}` : '';
  return `${name}&challenge=${own}&response=${response}${echo}`;
}
