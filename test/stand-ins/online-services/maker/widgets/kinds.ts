/*
 * Lists the kinds of widgets, and thereby decides which routes, events and configuration names
 * exist for them. The helpers build the entries, and those for goals derive nearly everything from
 * one word. Where a studio saves settings in another shape than it reads them, the entry has a
 * function that converts the body before it is stored. One such function turns chosen positive
 * numbers from seconds into milliseconds: a message_hide_delay of 5 becomes 5000, while 0 and -1
 * stay.
 */
import type { Settings } from './first-settings';

/**
 * The presence of goalEvents does more than name two events: it gives the kind calls for its goal
 * and moves its settings to another path.
 */
export interface Kind {
  /**
   * The heading of the page, unless a goal brings its own title or the name of a boss.
   */
  title: string;
  /** The route of its page. Without ":token" the token is a parameter. */
  page: string;
  /** Without "SettingsUpdate". */
  event: string;
  /** Names its static configuration. */
  humanType: string;
  /** Of a kind that has a goal. */
  goalEvents?: [created: string, ended: string];
  /** Makes of a save what is stored. */
  read?(body: Settings): Settings;
}

/**
 * A page that starts with a slash is kept as it is, any other goes below /widgets/: "wheel"
 * becomes /widgets/wheel.
 */
const kind = (
  title: string,
  page: string,
  event: string,
  humanType: string,
  more?: Partial<Kind>,
): Kind => ({
  title,
  page: page.startsWith('/') ? page : `/widgets/${page}`,
  event,
  humanType,
  ...more,
});

/**
 * "Bit" gives the page /widgets/bit-goal, the event bitGoal, the humanType bit_goal and the goal
 * events newBitGoal and bitGoalEnd. A page given explicitly changes the humanType too, but not the
 * events: "Superchat" has super_chat_goal and superchatGoal.
 */
const goal = (name: string, page = `${name.toLowerCase()}-goal`) => {
  const event = `${name.toLowerCase()}Goal`;
  return kind(`${name} goal`, page, event, page.replaceAll('-', '_'), {
    goalEvents: [`new${name}Goal`, `${event}End`],
  });
};

/** These keys are saved in seconds and served in milliseconds. -1 is "without an end". */
const inSeconds = (keys: RegExp) => (body: Settings) =>
  Object.fromEntries(
    Object.entries(body).map(([key, value]) => [
      key,
      keys.test(key) && typeof value === 'number' && value > 0 ? value * 1000 : value,
    ]),
  );

/**
 * The body wraps its settings in one more object, without which this throws. Two of them move into
 * advanced_settings, the others stay at the top level.
 */
function readMedia(body: Settings) {
  const { buffer_time, security, ...settings } = body.settings as Settings;
  return { ...settings, advanced_settings: { buffer_time, security } };
}

/**
 * Both lists are served as JSON text. A save has to bring both: a missing one becomes undefined
 * and replaces the stored text when the settings are merged.
 */
const readWheel = ({ categories, sections, ...settings }: Settings) => ({
  ...settings,
  categories: JSON.stringify(categories),
  sections: JSON.stringify(sections),
});

/** By the path in the API. */
export const kinds: Record<string, Kind> = {
  alertbox: kind('Alert box', '/alert-box/v3/:token', 'filteredAlertBox', 'alert_box', {
    read: inSeconds(
      /^(alert|moderation|interrupt_mode)_delay$|_(alert_duration|text_delay|max_gif_duration)$/,
    ),
  }),
  chatbox: kind('Chat box', 'chat-box/v1/:token', 'chatBox', 'chat_box', {
    read: inSeconds(/^message_(hide|show)_delay$/),
  }),
  'chat-highlight': kind('Chat highlight', 'chat-highlight', 'chatHighlight', 'chat_highlight'),
  credits: kind('Credits', 'end-credits', 'credits', 'end_credits'),
  customwidget: kind('Custom widget', 'custom-widget', 'customWidget', 'custom_widget'),
  'emote-wall': kind('Emote wall', 'emote-wall', 'emoteWall', 'emote-wall'),
  eventlist: kind('Event list', 'event-list/v1/:token', 'eventList', 'event_list'),
  'game-widget': kind('Game', 'game-widget', 'gameWidget', 'game_widget'),
  media: kind('Media share', 'media/v1/:token', 'mediaSharing', 'media-sharing', {
    read: readMedia,
  }),
  polls: kind('Poll', 'poll/:token', 'poll', 'poll'),
  sponsorbanner: kind('Sponsor banner', 'sponsor-banner', 'sponsorBanner', 'sponsor_banner'),
  streamboss: kind('Stream boss', 'streamboss', 'streamboss', 'streamboss', {
    goalEvents: ['newStreamboss', 'streambossEnd'],
  }),
  ticker: kind('Tip ticker', 'donation-ticker', 'donationTicker', 'donation_ticker'),
  tipjar: kind('Tip jar', 'tip-jar/v1/:token', 'tipJar', 'tip_jar'),
  viewercount: kind('Viewer count', 'viewer-count', 'viewerCount', 'viewer_count'),
  wheel: kind('Spin wheel', 'wheel', 'Wheel', 'wheel', { read: readWheel }),
  bitgoal: goal('Bit'),
  charitygoal: goal('Charity', 'quillmarch-charity-donation-goal'),
  donationgoal: goal('Donation'),
  starsgoal: goal('Stars'),
  subgoal: goal('Sub'),
  superchatgoal: goal('Superchat', 'super-chat-goal'),
  supportergoal: goal('Supporter'),
  // The page that these two share shows the last of them.
  subscribergoal: goal('Subscriber', 'follower-goal'),
  followergoal: goal('Follower'),
};
