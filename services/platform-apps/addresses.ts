import type { LoadedApp } from './records';

/** Of the folder that holds the app's files, without a slash at its end. */
export function getBaseUrl({ unpacked, devPort, manifest, appUrl = '' }: LoadedApp): string {
  if (!unpacked) return appUrl.replace(/\/+$/, '');
  const buildPath = manifest.buildPath?.replace(/^[/ ]+|[/ ]+$/g, '');
  return [`http://localhost:${devPort}`, buildPath].filter(Boolean).join('/');
}

export const getAssetUrl = (app: LoadedApp, asset: string) =>
  [getBaseUrl(app), asset.replace(/^\/+/, '')].filter(Boolean).join('/');

export const getPageUrl = (app: LoadedApp, page: string) =>
  `${getAssetUrl(app, page)}?app_token=${encodeURIComponent(app.appToken)}`;
