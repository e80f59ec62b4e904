import { storage } from 'services/core/storage';
import { getPlatformService } from 'services/platforms';
import { platformList } from 'services/platforms/platform-names';
import { isSameUser } from './records';

/** Titles, privacy and the like, by platform. */
interface SettingsOfUser {
  accounts: string[];
  settings: Record<string, object>;
}

const storedName = 'PlatformSettingsOfUsers';

const readAll = () => (storage.getRecord(storedName)?.users ?? []) as SettingsOfUser[];
const storeAll = (users: SettingsOfUser[]) =>
  storage.setItem(storedName, JSON.stringify({ users }));

/** Nobody publishes under the title and with the privacy of the user before, who finds them again. */
export function putSettingsAway(accounts: string[]) {
  const settings = platformList.map(name => [name, getPlatformService(name).exchangeSettings()]);
  const others = readAll().filter(user => !isSameUser(user.accounts, accounts));
  storeAll([...others, { accounts, settings: Object.fromEntries(settings) }]);
}

export function bringSettingsBack(accounts: string[]) {
  const users = readAll();
  const own = users.find(user => isSameUser(user.accounts, accounts));
  if (!own) return;
  for (const name of platformList) getPlatformService(name).exchangeSettings(own.settings[name]);
  storeAll(users.filter(user => user !== own));
}
