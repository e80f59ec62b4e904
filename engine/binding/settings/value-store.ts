import { userFiles } from '../user-files';

export type SettingValue = string | number | boolean;

export interface StoredFile {
  name: string;
  /** Which settings lie in this file; the first file that owns a key holds it. */
  owns(key: string): boolean;
  parse(text: string): Record<string, unknown>;
  format(settings: Record<string, SettingValue>): string;
}

/** Settings by name, written to their files at each change. */
export class ValueStore {
  private readonly values = new Map<string, SettingValue>();
  private readonly known = new Set<string>();

  constructor(private readonly files: readonly StoredFile[]) {}

  /** Files can come from elsewhere: only settings that a form has are taken from them. */
  learn(keys: Iterable<string>) {
    for (const key of keys) this.known.add(key);
  }

  read(key: string): SettingValue | undefined {
    return this.values.get(key);
  }

  write(settings: Iterable<[string, SettingValue]>) {
    const touched = new Set<StoredFile>();
    for (const [key, value] of settings) {
      if (this.values.get(key) === value) continue;
      this.values.set(key, value);
      touched.add(this.fileOf(key));
    }
    for (const file of touched) {
      const own = [...this.values].filter(([key]) => this.fileOf(key) === file).sort();
      userFiles.write(file.name, file.format(Object.fromEntries(own)));
    }
  }

  /** A file that is missing or damaged leaves the defaults. */
  load() {
    this.values.clear();
    for (const file of this.files) {
      const settings = userFiles.read(file.name, file.parse) ?? {};
      for (const [key, value] of Object.entries(settings))
        if (this.known.has(key) && isValue(value)) this.values.set(key, value);
    }
  }

  private fileOf(key: string): StoredFile {
    return this.files.find(file => file.owns(key))!;
  }
}

const isValue = (value: unknown): value is SettingValue =>
  ['string', 'number', 'boolean'].includes(typeof value);

const toJson = (record: unknown) => `${JSON.stringify(record, null, 2)}\n`;

/**
 * Lines "name=value" under headings. All values are texts; the forms know what they stand for. One with line
 * ends, as the name of a folder can have, is JSON in a line "name:=value".
 */
export const iniFile = (name: string, owns: StoredFile['owns']): StoredFile => ({
  name,
  owns,
  parse: text =>
    Object.fromEntries(
      text
        .split(/\r?\n/)
        .map(line => /^([^=;#[]+?)(:?)=(.*)$/s.exec(line))
        .filter(match => match !== null)
        .map(([, key, isJson, value]) => [key.trim(), isJson ? readJson(value) : value]),
    ),
  format: settings => {
    const lines = Object.entries(settings).map(([key, value]) =>
      /[\r\n]/.test(`${value}`) ? `${key}:=${JSON.stringify(value)}` : `${key}=${value}`,
    );
    return ['[Settings]', ...lines, ''].join('\n');
  },
});

/** A line that was damaged takes no others with it. */
function readJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** One record; `rename` takes the names that the same settings have in other files of this name. */
export const jsonFile = (
  name: string,
  owns: StoredFile['owns'],
  rename = (key: string) => key,
): StoredFile => ({
  name,
  owns,
  parse: text => {
    const record: Record<string, unknown> = JSON.parse(text);
    return Object.fromEntries(Object.entries(record).map(([key, value]) => [rename(key), value]));
  },
  format: toJson,
});

/** A record in the member `settings`, where the support tools look for the key to remove it. */
export const serviceFile = (name: string, owns: StoredFile['owns']): StoredFile => ({
  name,
  owns,
  parse: text => JSON.parse(text).settings ?? {},
  format: settings => toJson({ settings }),
});
