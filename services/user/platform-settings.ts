import { storage } from 'services/core/storage';
import { getPlatformService } from 'services/platforms';
import { platformList } from 'services/platforms/platform-names';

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
  // A channel belongs to its last user. What another one has kept stays with the other accounts.
  const others = readAll()
    .map(user => ({ ...user, accounts: user.accounts.filter(one => !accounts.includes(one)) }))
    .filter(user => user.accounts.length > 0);
  storeAll([...others, { accounts, settings: Object.fromEntries(settings) }]);
}

/** With `known`, only what these accounts of the user haven't brought back yet. */
export function bringSettingsBack(accounts: string[], known: string[] = []) {
  const users = readAll();
  const find = (accounts: string[]) =>
    accounts.map(one => users.find(user => user.accounts.includes(one))).find(Boolean);
  const own = find(accounts);
  if (!own || own === find(known)) return;
  for (const name of platformList) getPlatformService(name).exchangeSettings(own.settings[name]);
}
