/*
 * Works out the API addresses and socket event names of one kind of widget for a given host and
 * token. The kind's row in the table supplies the irregular parts, and a kind without a row gets
 * them from its enum name. `getWidgetApi` joins these with the page address from the widget
 * definitions. Nothing is stored or requested here, so another host or token needs another call.
 */
import { addressOn, WidgetDefinitions, WidgetType } from './widgets-data';

/** Where a kind's page and its settings are, for one user. */
export interface WidgetApiSettings {
  type: WidgetType;
  url: string;
  previewUrl: string;
  dataFetchUrl: string;
  settingsSaveUrl: string;
  /** The type of the socket's event that brings new settings. */
  settingsUpdateEvent: string;
  customCodeAllowed: boolean;
  customFieldsAllowed: boolean;
  /** With them the editor has a test menu. */
  testers?: string[];
  hasTestButtons?: boolean;
  /**
   * The three goal fields are there for goals and for the stream boss.
   */
  goalUrl?: string;
  goalCreateEvent?: string;
  goalResetEvent?: string;
}

interface ApiRow {
  /** Below "/api/v5/tarvo/widget/". */
  path: string;
  /** Without "SettingsUpdate". */
  event: string;
  /**
   * Goes on the fetch address only. The save address stays bare, since `post` in the settings
   * service appends further paths to it.
   */
  query?: string;
  /** The preview makes up something to show. */
  simulates?: boolean;
  /**
   * Turns off custom code and custom fields together.
   */
  withoutCode?: boolean;
  testers?: string[];
  /** The events of a goal that begins and ends. The goal lies at the path, and the settings below it. */
  goalEvents?: [created: string, reset: string];
}

const testers = ['Follow', 'Subscription', 'Donation', 'Bits'];

/**
 * Path and event needn't match: media share lies at 'media' but listens for
 * 'mediaSharingSettingsUpdate'.
 */
const rows: Partial<Record<WidgetType, ApiRow>> = {
  [WidgetType.AlertBox]: {
    path: 'alertbox',
    query: '?include_linked_integrations_only=true&primary_only=false',
    event: 'filteredAlertBox',
    testers: [...testers, 'Share', 'Support', 'Stars', 'Like'],
  },
  [WidgetType.ChatBox]: { path: 'chatbox', event: 'chatBox', simulates: true },
  [WidgetType.ChatHighlight]: { path: 'chat-highlight', event: 'chatHighlight', withoutCode: true },
  [WidgetType.Credits]: { path: 'credits', event: 'credits' },
  [WidgetType.CustomWidget]: { path: 'customwidget', event: 'customWidget' },
  [WidgetType.DonationTicker]: { path: 'ticker', event: 'donationTicker', simulates: true },
  [WidgetType.EmoteWall]: {
    path: 'emote-wall',
    event: 'emoteWall',
    simulates: true,
    withoutCode: true,
  },
  [WidgetType.EventList]: { path: 'eventlist', event: 'eventList', simulates: true, testers },
  [WidgetType.GameWidget]: {
    path: 'game-widget',
    event: 'gameWidget',
    simulates: true,
    withoutCode: true,
  },
  [WidgetType.MediaShare]: { path: 'media', event: 'mediaSharing', withoutCode: true, testers },
  [WidgetType.Poll]: { path: 'polls', event: 'poll', simulates: true },
  [WidgetType.SpinWheel]: { path: 'wheel', event: 'Wheel' },
  [WidgetType.SponsorBanner]: { path: 'sponsorbanner', event: 'sponsorBanner' },
  [WidgetType.StreamBoss]: {
    path: 'streamboss',
    event: 'streamboss',
    testers,
    goalEvents: ['newStreamboss', 'streambossEnd'],
  },
  [WidgetType.TipJar]: {
    path: 'tipjar',
    event: 'tipJar',
    simulates: true,
    withoutCode: true,
    testers,
  },
  [WidgetType.ViewerCount]: { path: 'viewercount', event: 'viewerCount', simulates: true },
};

/** Every kind without a row is a goal. */
function getGoalRow(type: WidgetType): ApiRow {
  // A numeric enum also maps numbers back to names. BitGoal gives the path 'bitgoal', the event
  // 'bitGoal' and the goal events 'newBitGoal' and 'bitGoalEnd'.
  const name = WidgetType[type];
  const event = name[0].toLowerCase() + name.slice(1);
  return { path: name.toLowerCase(), event, goalEvents: [`new${name}`, `${event}End`] };
}

export function getWidgetApi(type: WidgetType, host: string, token: string): WidgetApiSettings {
  const {
    path,
    query = '',
    event,
    simulates,
    withoutCode,
    testers,
    goalEvents,
  } = rows[type] ?? getGoalRow(type);
  const url = WidgetDefinitions[type].url(host, token);
  const address = addressOn(host, `/api/v5/tarvo/widget/${path}`);
  // For BitGoal the goal itself lies at 'bitgoal' and its settings at 'bitgoal/settings'.
  const settingsSaveUrl = goalEvents ? `${address}/settings` : address;
  // The donation ticker's page already has a query, '?token=', so its preview adds '&simulate=1';
  // the chat box's path has none, so it gets '?simulate=1'. Without testers or goal events their
  // keys are absent, not undefined.
  return {
    type,
    url,
    previewUrl: simulates ? `${url}${url.includes('?') ? '&' : '?'}simulate=1` : url,
    dataFetchUrl: settingsSaveUrl + query,
    settingsSaveUrl,
    settingsUpdateEvent: `${event}SettingsUpdate`,
    customCodeAllowed: !withoutCode,
    customFieldsAllowed: !withoutCode,
    ...(testers && { testers }),
    ...(goalEvents && {
      goalUrl: address,
      goalCreateEvent: goalEvents[0],
      goalResetEvent: goalEvents[1],
    }),
  };
}
