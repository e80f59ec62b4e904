import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import type { SealingKey } from './key-ring';

const cipherName = 'aes-256-gcm';
const nonceBytes = 12;
const tagBytes = 16;

/** The id of the key, then nonce, tag and the enciphered text. */
const sealedForm = /sealed:([0-9a-f]{16}):([\w-]+)/g;

export const createKey = (): SealingKey => ({
  id: randomBytes(8).toString('hex'),
  bytes: randomBytes(32),
});

/** Of all that is sealed in a text. */
export const findKeyIds = (text: string) => [...text.matchAll(sealedForm)].map(([, id]) => id);

export const isSealed = (text: string) => text.search(sealedForm) === 0;

export function seal(secret: string, key: SealingKey): string {
  const nonce = randomBytes(nonceBytes);
  const cipher = createCipheriv(cipherName, key.bytes, nonce);
  const body = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
  const whole = Buffer.concat([nonce, cipher.getAuthTag(), body]);
  return `sealed:${key.id}:${whole.toString('base64url')}`;
}

/** Nothing when its key is not among them, or when it has been changed. */
export function unseal(sealed: string, keys: SealingKey[]): string | undefined {
  const [, id, text] = sealed.split(':');
  const key = keys.find(candidate => candidate.id === id);
  if (!key) return undefined;
  const whole = Buffer.from(text, 'base64url');
  try {
    const nonce = whole.subarray(0, nonceBytes);
    const decipher = createDecipheriv(cipherName, key.bytes, nonce, { authTagLength: tagBytes });
    decipher.setAuthTag(whole.subarray(nonceBytes, nonceBytes + tagBytes));
    const body = whole.subarray(nonceBytes + tagBytes);
    return Buffer.concat([decipher.update(body), decipher.final()]).toString();
  } catch {
    return undefined;
  }
}
