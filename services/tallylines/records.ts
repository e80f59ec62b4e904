export type Showing = 'always' | 'active';

/** How the service formats one statistic, or how a train runs. Other keys go back as they came. */
export interface TallylineSettings {
  format?: string;
  item_format?: string;
  item_separator?: string;
  limit?: number | string | null;
  /** Of a train, in seconds. */
  duration?: number | string | null;
  show_clock?: Showing;
  show_count?: Showing;
  show_latest?: Showing;
  include_resubs?: boolean;
  [other: string]: unknown;
}

export type TemplateKey = 'format' | 'item_format' | 'item_separator';

export interface TallylineDefinition {
  /** Its key in the output, and the `statname` of a source. */
  name: string;
  label: string;
  settings?: Partial<Record<TemplateKey, { tokens?: string[] }>> & {
    /** The name of its settings, where it shares them with others. */
    settingsStat?: string;
    /** Those of them that concern it. */
    settingsWhitelist?: string[];
  };
}

export interface TallylineCategory {
  label: string;
  files: TallylineDefinition[];
}

export type TallylineDefinitions = Record<string, TallylineCategory>;

/** The text of each statistic. */
export type TallylineOutput = Record<string, string>;

export const escapeNewline = (text: string) => text.replaceAll('\n', '\\n');

export const unescapeNewline = (text: string) => text.replaceAll('\\n', '\n');
