import { describeFailure } from 'util/requests';

const prefix = '[Guest Cam]';

/** Of TURN servers and of ICE. */
const secretMembers = new Set(['credential', 'password', 'username', 'usernameFragment']);

function describe(part: unknown): string {
  if (part instanceof Error || part instanceof Response) return describeFailure(part);
  if (typeof part !== 'object') return String(part);
  return JSON.stringify(part, (name, value) => (secretMembers.has(name) ? undefined : value));
}

export const log = (...parts: unknown[]) => console.log(prefix, ...parts.map(describe));

export const logError = (...parts: unknown[]) => console.error(prefix, ...parts.map(describe));
