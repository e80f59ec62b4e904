/*
 * Turns followers and templates into the texts that a studio shows. The settings hold a template
 * for each text, and the list of followers holds the session. Nothing filled in is stored: `texts`
 * is computed whenever it is read, so it fits the settings and followers of that moment. Whatever
 * changes one of them here calls `announce` afterwards, which sends all the texts to the studios.
 */
import type { Account } from '../account';
import { demand } from '../replies';
import type { Routes } from '../server';
import type { EventSocket } from './events';

const path = '/api/v5/tarvo/tallylines';

type Settings = Record<string, Record<string, unknown>>;

/**
 * Both a list of the platforms that have statistics and the source of their trains: the keys name
 * the settings, the values are labels.
 */
const trainsOf: Record<string, Record<string, string>> = {
  twitch: { train_twitch_follows: 'Follow Train', train_twitch_bits: 'Bits Train' },
  youtube: { train_youtube_subscribers: 'Subscriber Train' },
  facebook: { train_facebook_follows: 'Follow Train' },
  trovo: { train_trovo_follows: 'Follow Train' },
};

/** What the service calls the two statistics of those who follow. */
const namesOf = (platform: string) =>
  platform === 'youtube'
    ? { latest: 'most_recent_youtube_subscriber', list: 'session_youtube_subscribers' }
    : { latest: 'most_recent_follower', list: 'session_followers' };

function createSettings(): Settings {
  const settings: Settings = { all_time_top_donator: { format: '{name}: {amount}' } };
  // These two platforms cover both pairs of names, as the others share those of twitch.
  for (const { latest, list } of ['twitch', 'youtube'].map(namesOf)) {
    settings[latest] = { format: '{name}' };
    settings[list] = { format: '{list}', item_format: '{name}', item_separator: ', ', limit: 10 };
  }
  // The tip train belongs to no platform, so it is added by hand here and in `describeStatistics`.
  for (const train of ['train_tips', ...Object.values(trainsOf).flatMap(Object.keys)]) {
    const showing = { show_clock: 'active', show_count: 'active', show_latest: 'active' };
    settings[train] = { duration: '300', ...showing };
  }
  return settings;
}

function describeStatistics(platform: string) {
  demand(platform in trainsOf, 'a platform that has statistics');
  // Also on YouTube, where texts and settings have others.
  const { latest, list } = namesOf('twitch');
  // The separator offered below is a backslash and an n, two characters, not a line feed.
  const offering = (...tokens: string[]) => ({ tokens });
  const trains = Object.entries({ train_tips: 'Tip Train', ...trainsOf[platform] });
  return {
    tips: {
      label: 'Tips',
      files: [
        {
          name: 'all_time_top_donator',
          label: 'All-Time Top Tipper',
          settings: { format: offering('{name}', '{amount}') },
        },
      ],
    },
    followers: {
      label: 'Followers',
      files: [
        { name: latest, label: 'Most Recent Follower', settings: { format: offering('{name}') } },
        {
          name: list,
          label: 'Session Followers',
          settings: {
            format: offering('{list}'),
            item_format: offering('{name}'),
            item_separator: offering('\\n'),
          },
        },
      ],
    },
    trains_combos: { label: 'Trains', files: trains.map(([name, label]) => ({ name, label })) },
  };
}

/** Writes the statistics of a channel as texts, and tells studios when they change. */
export class Tallylines {
  settings = createSettings();
  /**
   * The newest comes first. All platforms share this one list.
   */
  private followers: string[] = [];

  constructor(
    private readonly account: Account,
    private readonly events: EventSocket,
  ) {}

  get routes(): Routes {
    return this.account.guard({
      [`GET ${path}/files`]: () => ({ data: this.texts }),
      [`GET ${path}/settings`]: () => this.settings,
      [`GET ${path}/app-settings/:platform`]: (_, platform) => describeStatistics(platform),
      [`POST ${path}/settings`]: request => {
        // The sent settings replace the old ones as a whole, so the names of all the present ones
        // are passed as the fields to expect.
        this.settings = request.fields<Settings>('json', ...Object.keys(this.settings));
        return this.announce();
      },
      [`GET ${path}/restart-session`]: () => {
        this.followers = [];
        return this.announce();
      },
    });
  }

  /**
   * Adds the follower before announcing, as the texts are read from the list. The platform only
   * decides for which account the event is.
   */
  follow(name: string, platform = 'twitch') {
    this.followers.unshift(name);
    this.events.send({ type: 'follow', for: `${platform}_account`, message: [{ name }] });
    this.announce();
  }

  private announce() {
    this.events.send({ type: 'tallylines', message: { data: this.texts } });
    return { success: true };
  }

  private get texts() {
    // `{name}: {amount}` becomes `Bob: $25`, and a token without a value stays as it is. As the
    // replacement is a function, the dollar sign in a value has no special meaning.
    const fill = (template: unknown, values: Record<string, string>) =>
      String(template).replace(/\{(\w+)\}/g, (token, name) => values[name] ?? token);
    const { settings, followers } = this;
    const texts: Record<string, string> = {
      all_time_top_donator: fill(settings.all_time_top_donator.format, {
        name: 'Bob',
        amount: '$25',
      }),
    };
    for (const { latest, list } of ['twitch', 'youtube'].map(namesOf)) {
      const { format, item_format, item_separator, limit } = settings[list];
      // The limit may come back as text, hence the conversion. With Eve following after Ann, the
      // default settings give `Eve, Ann`.
      const items = followers.slice(0, Number(limit)).map(name => fill(item_format, { name }));
      texts[list] = fill(format, { list: items.join(String(item_separator)) });
      // Without followers the text is empty, rather than a template with its token left in.
      texts[latest] = followers[0] ? fill(settings[latest].format, { name: followers[0] }) : '';
    }
    return texts;
  }
}
