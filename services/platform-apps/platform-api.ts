import { getAddress } from 'services/hosts';
import { authorizedHeaders, isUrl, jfetch } from 'util/requests';
import { checkManifest } from './manifest';
import type { AppManifest } from './records';

/** An installed app, as the maker's platform lists it. */
export interface PlatformRecord {
  id_hash: string;
  manifest: AppManifest;
  is_beta: boolean;
  cdn_url: string;
  app_token: string;
  icon?: string;
  delisted?: boolean;
}

export const askPlatform = async <T>(path: string, apiToken: string | undefined) =>
  jfetch<T>(getAddress('platform', `/api/v1/sdk/${path}`), {
    headers: authorizedHeaders(apiToken),
  });

/** The log says why one isn't. */
export function isUsable(record: PlatformRecord): boolean {
  try {
    // It has no release yet.
    if (record.is_beta && !record.manifest) return false;
    if (typeof record.id_hash !== 'string') throw new Error('It has no id');
    checkManifest(record.manifest);
    if (isUrl(record.cdn_url) && URL.canParse(record.cdn_url)) return true;
    throw new Error('It has no address');
  } catch (fault) {
    console.warn(`The app ${record?.id_hash} is not loaded. ${(fault as Error).message}`);
    return false;
  }
}
