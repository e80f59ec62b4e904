import { createPublicKey, verify } from 'node:crypto';
import { getUpdateSetting } from 'services/hosts/addresses';
import { fetchInTime } from './check-request';

/** A JSON file as it was published, and its Ed25519 signature. */
export interface SignedDocument {
  bytes: Buffer;
  signature: Buffer;
}

/** Without it nothing could be checked, so nothing is asked for. */
export const hasPublicKey = () => Boolean(getUpdateSetting('updatePublicKey'));

/** A refused status rejects with the Response. */
export async function fetchSigned(address: string): Promise<SignedDocument> {
  const answers = await Promise.allSettled([address, `${address}.sig`].map(fetchInTime));
  const [bytes, signature] = answers.map(answer => {
    if (answer.status === 'rejected') throw answer.reason;
    return answer.value;
  });
  return { bytes, signature };
}

/** Throws unless the installation's key has signed it. */
export function openSigned<Content>({ bytes, signature }: SignedDocument): Content {
  const key = Buffer.from(getUpdateSetting('updatePublicKey'), 'base64');
  const publicKey = createPublicKey({ key, format: 'der', type: 'spki' });
  if (!verify(null, bytes, publicKey, signature)) throw new Error('The signature is wrong');
  return JSON.parse(bytes.toString());
}
