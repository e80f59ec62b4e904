import { storage } from 'services/core/storage';
import { isSealed } from 'services/secrets/sealing';
import { vault } from 'services/secrets/vault';

const unpackedKey = 'PlatformAppsUnpacked';
const disabledKey = 'PlatformAppsDisabled';

export const secretAppFields = ['appToken'];

/** The unpacked app that the next login loads. */
export const storedUnpackedApp = {
  read() {
    const { appPath, appToken } = vault.read(unpackedKey, secretAppFields) ?? {};
    if (typeof appPath !== 'string' || typeof appToken !== 'string') return undefined;
    return isSealed(appToken) ? undefined : { appPath, appToken };
  },
  write: (appPath: string, appToken: string) =>
    vault.write(unpackedKey, { appToken, appPath }, secretAppFields),
  remove: () => vault.remove(unpackedKey),
};

/** The ids of the apps that the user has disabled. */
export const storedDisabledApps = {
  read(): string[] {
    try {
      return [...JSON.parse(storage.getItem(disabledKey) ?? '[]')];
    } catch {
      return [];
    }
  },
  set(appId: string, isDisabled: boolean) {
    const others = this.read().filter(id => id !== appId);
    storage.setItem(disabledKey, JSON.stringify(isDisabled ? [...others, appId] : others));
  },
  remove: () => storage.removeItem(disabledKey),
};
