/*
 * Keeps the events of the user's channels along with the filters, the mute flag and the safe mode,
 * and serves them to a studio. A new event takes two ways: into the history, which later requests
 * read, and over the event socket to the studios that are connected. Muting, pausing and the safe
 * mode are announced on that socket too, while filters and read flags change silently.
 */
import type { Account } from '../account';
import { demand } from '../replies';
import type { Routes } from '../server';
import type { EventSocket } from './events';

const api = '/api/v5/tarvo';
const done = { success: true };

type Fields = Record<string, unknown>;

/**
 * Makes flags of names parted by spaces: `follow bits` gives `{ follow: true, bits: true }`.
 */
const allOn = (keys: string) => Object.fromEntries(keys.split(' ').map(key => [key, true]));

/** What has happened on the user's channels, the queue of alerts and the safe mode. */
export class Feed {
  /**
   * The keys matter as well as the values: they are the names that a request for new filters is
   * read with.
   */
  filters: Fields = {
    ...allOn('donation merch follow bits raid subscriber membership_level_1 superchat'),
    ...allOn('subscription subscription_tier_1 subscription_tier_2 subscription_tier_3 primesub'),
    ...allOn('gifted_sub resub resub_tier_1 resub_tier_2 resub_tier_3 resub_prime'),
    filter_subscription_minimum_enabled: false,
    filter_subscription_minimum_months: 3,
  };
  safeMode = {
    active: false,
    ends_at: null as number | null,
    data: {
      ...allOn('clear_chat clear_queued_alerts clear_recent_events disable_chat_alerts'),
      ...allOn('disable_follower_alerts emote_only follower_only sub_only'),
      enable_timer: false,
      time_in_minutes: 60,
    } as Fields,
  };
  muted = false;
  mediaShare = false;
  /** By the keys that studios make of events. */
  readonly readFlags: Record<string, boolean> = {};
  private readonly history: Fields[] = [];

  constructor(
    private readonly account: Account,
    private readonly events: EventSocket,
  ) {}

  /** It has happened earlier: no studio is told. */
  remember(type: string, fields: Fields, minutesAgo = 0, platform = 'twitch_account') {
    // Cutting the ISO text after 19 characters drops the milliseconds and the zone mark, so the
    // time is UTC without saying so.
    const time = new Date(Date.now() - minutesAgo * 60_000).toISOString();
    this.history.push({
      ...fields,
      type,
      platform,
      created_at: time.slice(0, 19).replace('T', ' '),
    });
  }

  /**
   * Stores before it sends, so a studio that asks for the history on hearing of the event finds it
   * there.
   */
  happen(type: string, fields: Fields, platform = 'twitch_account') {
    this.remember(type, fields, 0, platform);
    this.events.send({ type, for: platform, message: [fields] });
  }

  rememberExamples() {
    const tip = {
      amount: '5',
      formatted_amount: '$5.00',
      message: 'Good luck with the last boss!',
    };
    this.remember('donation', { name: 'Robin', ...tip }, 2, 'quillmarch');
    this.remember('follow', { name: 'Mika' }, 9);
    this.remember('bits', { name: 'Noor', amount: 250 }, 30);
    this.remember('subscription', { name: 'Sam', gifter: 'Kim', sub_plan: '1000' }, 180);
    // 60 * 24 * 40 is 57,600 minutes, so this raid is 40 days old.
    this.remember('raid', { name: 'Jules', raiders: 42 }, 60 * 24 * 40);
  }

  /**
   * Each read builds a new table, but the handlers look at the fields when they are called, so an
   * older table also sees later changes.
   */
  get routes(): Routes {
    return this.account.guard({
      [`GET ${api}/widget/config`]: ({ query: { widget } }) => {
        if (widget === 'recent_events')
          return { eventsPanelMuted: this.muted, settings: this.filters };
        demand(widget === 'media-sharing', 'a widget that has a configuration');
        return { settings: { advanced_settings: { enabled: this.mediaShare } } };
      },
      [`GET ${api}/recentevents/:token`]: ({ query }, token) => {
        // The widget's token in the path is checked in addition to what the guard asks for.
        this.account.tokens.check(token, 'widget');
        demand(query.types !== undefined, 'the parameter types');
        // Each type that was asked for gets a list, even if nothing of it has happened:
        // `follow,raid` with one follow gives one event and an empty list. Events stand in the
        // order in which they were remembered, not by their times.
        const listOf = (type: string) => [type, this.history.filter(event => event.type === type)];
        return { data: Object.fromEntries(query.types.split(',').map(listOf)) };
      },
      [`POST ${api}/readreceipts`]: request => {
        // The keys come as one text: `a|##|b` asks for two flags, and one that was never set is
        // false.
        const keys = request.fields('json', 'hashValues').hashValues.split('|##|');
        return Object.fromEntries(keys.map(key => [key, this.readFlags[key] ?? false]));
      },
      [`POST ${api}/widget/readalert`]: request => {
        const { eventHash, read } = request.fields<Fields>('json', 'eventHash', 'read');
        this.readFlags[String(eventHash)] = read === true;
        return done;
      },
      [`POST ${api}/widget/repeatalert`]: request => {
        const { data, type, token } = request.fields('json', 'data.type', 'type', 'token');
        this.account.tokens.check(token, 'widget');
        // A repeated alert goes to the socket alone and not into the history. `Object` turns
        // missing data into an empty object, and `repeat` stands last so that the data can't
        // override it.
        return this.announce(type, [{ ...Object(data), repeat: true }]);
      },
      [`POST ${api}/widget/recentevents`]: request => {
        this.filters = request.fields<Fields>('json', ...Object.keys(this.filters));
        return done;
      },
      [`POST ${api}/widget/recentevents/eventspanel`]: request => {
        this.muted = request.fields<Fields>('json', 'muted').muted === true;
        return this.announce('eventsPanelSettingsUpdate', { muted: this.muted });
      },
      // Unlike pausing, skipping is not announced.
      [`POST ${api}/alerts/skip`]: () => done,
      [`POST ${api}/alerts/pause_queue`]: () => this.announce('pauseQueue'),
      [`POST ${api}/alerts/unpause_queue`]: () => this.announce('unpauseQueue'),
      [`GET ${api}/safemode`]: () => ({ safe_mode_settings: this.safeMode }),
      [`POST ${api}/safemode`]: request => {
        const data = request.fields<Fields>('json', ...Object.keys(this.safeMode.data));
        // With the timer on, 60 minutes put the end 3,600,000 ms from now. No timer runs here:
        // `active` stays true until the mode is switched off.
        const ends_at = data.enable_timer
          ? Date.now() + Number(data.time_in_minutes) * 60_000
          : null;
        this.safeMode = { active: true, ends_at, data };
        return this.announce('safeModeEnabled', { ...data, ends_at });
      },
      [`DELETE ${api}/safemode`]: () => {
        // The chosen settings stay in `data`, so a studio still gets them after the mode has
        // ended.
        this.safeMode = { ...this.safeMode, active: false, ends_at: null };
        return this.announce('safeModeDisabled');
      },
    });
  }

  /**
   * Returns the answer of success, so that a handler can announce and reply in one step.
   */
  private announce(type: string, message: object = {}) {
    this.events.send({ type, message });
    return done;
  }
}
