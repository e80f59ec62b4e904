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

/** What others call followers are subscribers there, and their subscribers are sponsors. */
const youtubeNames = new Map([
  ['most_recent_follower', 'most_recent_youtube_subscriber'],
  ['session_followers', 'session_youtube_subscribers'],
  ['session_follower_count', 'session_youtube_subscriber_count'],
  ['session_most_recent_follower', 'session_most_recent_youtube_subscriber'],
  ['total_subscriber_count', 'total_youtube_sponsor_count'],
  ['most_recent_subscriber', 'most_recent_youtube_sponsor'],
  ['session_subscribers', 'session_youtube_sponsors'],
  ['session_subscriber_count', 'session_youtube_sponsor_count'],
  ['session_most_recent_subscriber', 'session_most_recent_youtube_sponsor'],
]);

export const toYouTubeName = (statname: string) => youtubeNames.get(statname) ?? statname;
