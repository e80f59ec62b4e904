import { createHash, randomBytes, timingSafeEqual } from 'node:crypto';

export const createToken = () => [...randomBytes(20)].map(byte => byte.toString(16)).join('');

const digest = (text: string) => createHash('sha256').update(text).digest();

/** Takes the same time however much of it is right. */
export const isToken = (given: unknown, token: string) =>
  token !== '' && typeof given === 'string' && timingSafeEqual(digest(given), digest(token));
