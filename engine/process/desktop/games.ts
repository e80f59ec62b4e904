import { type ListedWindow, ownWindowClass } from 'util/desktop/windows';
import type { DesktopEntry } from './desktop-entries';

/** A shop for games has their category too. It is always open first, and would be kept in their place. */
const isEntryOfGame = ({ categories }: DesktopEntry) =>
  categories.includes('Game') &&
  !categories.some(category => category === 'FileTransfer' || category === 'PackageManager');

export function isGame(window: ListedWindow, entries: DesktopEntry[]): boolean {
  const names = [window.windowClass, window.instance].map(name => name.toLowerCase());
  if (names.includes(ownWindowClass)) return false;
  if (window.isSteamGame) return true;
  const own = entries.filter(entry => entry.names.some(name => names.includes(name)));
  return own.length > 0 ? own.some(isEntryOfGame) : window.isFullScreen;
}
