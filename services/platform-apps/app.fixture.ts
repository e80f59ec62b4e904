import type { AppManifest, LoadedApp } from './records';

export const createApp = (id: string, manifest: Partial<AppManifest> = {}): LoadedApp => ({
  id,
  manifest: { name: id, version: '1', permissions: [], sources: [], pages: [], ...manifest },
  unpacked: false,
  beta: false,
  appUrl: `https://cdn.example/${id}`,
  appToken: `token-of-${id}`,
  poppedOutSlots: [],
  enabled: true,
  highlyPrivileged: false,
});
