import { mkdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { Service } from 'services/core';
import { getStartRecord } from 'shell/client/ipc';
import { Mutex } from 'util/mutex';
import { replaceFile } from 'util/replace-file';
import { type FontFamily, type FontStyle, libraryFamilies } from './catalogue';
import { type PackagedStyle, readStyles } from './packages';

/** What a font file says of itself. */
interface FontFileInfo {
  family: string;
  bold: boolean;
  italic: boolean;
}

/** Fonts for text sources: those that come with the studio, and those of the system. */
export class FontLibraryService extends Service {
  private styles?: PackagedStyle[];
  /** Several sources may ask for the same file at once. */
  private copying = new Mutex();

  async getManifest(): Promise<{ families: FontFamily[] }> {
    const all = await this.getStyles();
    const families = libraryFamilies.map(family => ({
      name: family,
      styles: all
        .filter(style => style.family === family)
        .map(({ name, file }) => ({ name, file })),
    }));
    return { families };
  }

  async findFamily(name: string): Promise<FontFamily> {
    const family = (await this.getManifest()).families.find(family => family.name === name);
    if (!family) throw new Error(`The font library has no family "${name}"`);
    return family;
  }

  async findStyle(family: string, name: string): Promise<FontStyle> {
    const style = (await this.findFamily(family)).styles.find(style => style.name === name);
    if (!style) throw new Error(`The font family "${family}" has no style "${name}"`);
    return style;
  }

  /** For a path that `downloadFont` gave, here or on another computer. */
  async lookupFontInfo(path: string): Promise<{ family: string; style: string }> {
    const { family, name } = await this.findFile(path.split(/[\\/]/).at(-1)!);
    return { family, style: name };
  }

  /** Gives the path of the file in the user's data folder, which outlasts updates of the studio. */
  async downloadFont(file: string): Promise<string> {
    const { source } = await this.findFile(file);
    const folder = join(getStartRecord().paths.userData, 'Fonts');
    const path = join(folder, file);
    await this.copying.do(async () => {
      if (await stat(path).catch(() => null)) return;
      await mkdir(folder, { recursive: true });
      await replaceFile(path, await readFile(source));
    });
    return path;
  }

  /** Null for a file that is no font. */
  async readFontFile(path: string): Promise<FontFileInfo | null> {
    const { create } = await import('fontkit');
    try {
      const file = create(await readFile(path));
      const font = 'fonts' in file ? file.fonts[0] : file;
      const { bold, italic } = font['OS/2'].fsSelection;
      return font.familyName ? { family: font.familyName, bold, italic } : null;
    } catch (error) {
      console.warn(`The font file ${path} cannot be read:`, error);
      return null;
    }
  }

  /** The installed families, as the library that draws the texts knows them. */
  async getSystemFonts(): Promise<string[]> {
    const { GlobalFonts } = await import('@napi-rs/canvas');
    const names = new Set(GlobalFonts.families.map(({ family }) => family).filter(Boolean));
    return [...names].sort((a, b) => a.localeCompare(b));
  }

  /** A name comes from collection files too; only the library's own are ever made into paths. */
  private async findFile(file: string) {
    const style = (await this.getStyles()).find(style => style.file === file);
    if (!style) throw new Error(`The font library has no file "${file}"`);
    return style;
  }

  private async getStyles() {
    this.styles ??= (await Promise.all(libraryFamilies.map(readStyles))).flat();
    return this.styles;
  }
}
