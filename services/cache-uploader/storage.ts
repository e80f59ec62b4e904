import { getSupportStorage, schemeOf } from 'services/hosts/addresses';
import { hideInLog } from 'services/secrets/hide-in-log';
import { importStorageClient } from 'util/heavy-libraries';
import { sendRequest } from 'util/requests';

/** Silence ends a request much sooner. This ends what trickles, and the repeats of a large upload. */
const longestUpload = 10 * 60_000;

/** Gives what puts an archive into the support's bucket. Throws when there is none. */
export function openStorage() {
  const region = getSupportStorage('supportRegion');
  const bucket = getSupportStorage('supportBucket');
  const accessKeyId = getSupportStorage('supportKeyId');
  const secretAccessKey = getSupportStorage('supportSecret');
  if (!region || !bucket || !accessKeyId || !secretAccessKey) {
    throw new Error('The storage for support archives is not set in TARVO_HOSTS');
  }
  hideInLog(secretAccessKey);
  const host = getSupportStorage('supportHost') || `s3.${region}.amazonaws.com`;

  return async (key: string, archive: Buffer) => {
    const { S3mini } = await importStorageClient();
    const signal = AbortSignal.timeout(longestUpload);
    const client = new S3mini({
      endpoint: `${schemeOf(host)}${host}/${bucket}`,
      region,
      accessKeyId,
      secretAccessKey,
      fetch: (address, init) => sendRequest(address, { ...init, signal }),
    });
    const { headers } = await client.putAnyObject(key, archive, 'application/zip');
    // The login page of a public network says "OK" too.
    if (!headers.get('etag')) throw new Error(`${host} has not confirmed the archive`);
  };
}
