import { expect, test } from 'vitest';
import { parseEntry } from './desktop-entries';
import { isGame } from './games';

const entries = Object.entries({
  'org.example.Chess.desktop': 'Exec=chess-start --board\nCategories=Game;BoardGame;',
  'karts.desktop': 'StartupWMClass=KartRace\nCategories=Game;',
  'mines.desktop': 'Exec="/opt/my games/sweeper" %U\nCategories=Game;',
  'shortcut.desktop': 'Exec=browser --app=puzzle\nCategories=Game;',
  'browser.desktop': 'Name=Browser\n[Desktop Action play]\nCategories=Game;',
  'shop.desktop': 'Categories=Network;FileTransfer;Game;',
}).map(([file, text]) => parseEntry(file, `[Desktop Entry]\n${text}\n`));

test.each([
  ['Chess', {}, true],
  ['KartRace', {}, true],
  ['Sweeper', {}, true],
  ['Unknown', {}, false],
  ['Unknown', { isFullScreen: true }, true],
  ['Unknown', { isSteamGame: true }, true],
  ['Browser', { isFullScreen: true }, false],
  ['Shop', {}, false],
  ['tarvo', { isFullScreen: true, isSteamGame: true }, false],
])('%s %o is a game: %s', (windowClass, more, expected) => {
  const window = { number: 1, process: 1, windowClass, instance: '', title: '' };
  const state = { isFullScreen: false, isSteamGame: false, ...more };
  expect(isGame({ ...window, ...state }, entries)).toBe(expected);
});
