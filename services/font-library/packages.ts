import { readdir } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import type { FontStyle } from './catalogue';

export interface PackagedStyle extends FontStyle {
  family: string;
  /** Where the package keeps the file. */
  source: string;
}

const regular = '400Regular';

/** "600SemiBold_Italic" is "Semi Bold Italic". */
const nameOfStyle = (folder: string) =>
  folder
    .replace(/^\d+(Regular_)?/, '')
    .replace('_', '')
    .replaceAll(/\B(?=[A-Z])/g, ' ');

/** A package has a folder for each style. The regular one comes first, the others by weight. */
export async function readStyles(family: string): Promise<PackagedStyle[]> {
  const name = `@expo-google-fonts/${family.toLowerCase().replaceAll(' ', '-')}`;
  const root = dirname(createRequire(import.meta.url).resolve(`${name}/package.json`));
  const others = (await readdir(root)).filter(entry => /^\d00/.test(entry) && entry !== regular);
  return [regular, ...others.sort()].map(folder => {
    const file = `${family.replaceAll(' ', '')}_${folder}.ttf`;
    return { family, name: nameOfStyle(folder), file, source: join(root, folder, file) };
  });
}
