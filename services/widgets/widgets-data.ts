/*
 * Defines the kinds of widgets and, for each, its names, the address of its page and the size and
 * place that a new one gets. The enum ties it together: definitions are looked up by its number,
 * and the API paths of goals are derived from its names. `place` makes a placement, and `define`
 * joins it with the names and a function for the address. Host and token come in only when `url`
 * is called.
 */
import { schemeOf } from 'services/hosts/addresses';
import { AnchorPoint, AnchorPositions } from 'util/scalable-rectangle';

/** Collections hold the numbers, which never change. The names are those of the settings windows. */
export enum WidgetType {
  AlertBox = 0,
  /**
   * The names of the goals count beyond the code: `getGoalRow` makes API paths and event names
   * from them, so a renamed goal would use other addresses and wait for other events.
   */
  DonationGoal = 1,
  FollowerGoal = 2,
  SubscriberGoal = 3,
  BitGoal = 4,
  DonationTicker = 5,
  ChatBox = 6,
  EventList = 7,
  TipJar = 8,
  ViewerCount = 9,
  StreamBoss = 10,
  Credits = 11,
  SpinWheel = 12,
  SponsorBanner = 13,
  MediaShare = 14,
  SubGoal = 15,
  StarsGoal = 16,
  SupporterGoal = 17,
  CharityGoal = 18,
  Poll = 19,
  EmoteWall = 20,
  ChatHighlight = 21,
  /**
   * The small c matters, as the goal events become 'newSuperchatGoal' and 'superchatGoalEnd'.
   */
  SuperchatGoal = 22,
  GameWidget = 23,
  /**
   * A new kind takes a number that no other has had. It needs a definition below and, unless it is
   * a goal, a row in the API table.
   */
  CustomWidget = 24,
}

export type WidgetName = keyof typeof WidgetType;

/**
 * A numeric enum holds both its names and its numbers as keys. The check for a number keeps out
 * the text 'TipJar', which `in` alone would accept; 8 passes, while 25 and 1.5 don't.
 */
export const isWidgetType = (value: unknown): value is WidgetType =>
  typeof value === 'number' && value in WidgetType;

/** The size of a new widget's page, and the part of the canvas's size at which its anchor lies. */
export interface WidgetPlacement {
  width: number;
  height: number;
  x: number;
  y: number;
  anchor: AnchorPoint;
}

export interface WidgetDefinition extends WidgetPlacement {
  /**
   * Not always the enum's name in words: DonationGoal has 'Tip Goal' and TipJar 'The Jar'.
   */
  name: string;
  /** What the widget API calls the kind. */
  humanType: string;
  url(host: string, token: string): string;
}

/**
 * Nothing is put between host and path, so the path must begin with a slash.
 */
export const addressOn = (host: string, path: string) => schemeOf(host) + host + path;

/** Against the edge or the corner of the canvas that the anchor names. */
export const place = (width: number, height: number, anchor: AnchorPoint): WidgetPlacement => ({
  width,
  height,
  ...AnchorPositions[anchor],
  anchor,
});

const define = (
  name: string,
  humanType: string,
  path: string,
  placement: WidgetPlacement,
): WidgetDefinition => ({
  name,
  humanType,
  // The token is simply appended, so each path has to end where the token belongs: after a slash,
  // as in '/widgets/poll/', or after '?token='.
  url: (host, token) => addressOn(host, path + token),
  ...placement,
});

/**
 * The record type makes the compiler ask for an entry for each kind. Write `humanType` out in
 * full, as no one spelling rule covers it: 'emote-wall' has a hyphen and 'chat_box' an underscore.
 * The follower and subscriber goals share their page and `humanType`, so only the key tells them
 * apart for certain.
 */
export const WidgetDefinitions: Record<WidgetType, WidgetDefinition> = {
  [WidgetType.AlertBox]: define(
    'Alert Box',
    'alert_box',
    '/alert-box/v3/',
    place(800, 600, AnchorPoint.North),
  ),
  [WidgetType.DonationGoal]: define(
    'Tip Goal',
    'donation_goal',
    '/widgets/donation-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.FollowerGoal]: define(
    'Follower Goal',
    'follower_goal',
    '/widgets/follower-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.SubscriberGoal]: define(
    'Subscriber Goal',
    'follower_goal',
    '/widgets/follower-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.BitGoal]: define(
    'Bit Goal',
    'bit_goal',
    '/widgets/bit-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.DonationTicker]: define(
    'Donation Ticker',
    'donation_ticker',
    '/widgets/donation-ticker?token=',
    place(600, 200, AnchorPoint.SouthEast),
  ),
  [WidgetType.ChatBox]: define(
    'Chat Box',
    'chat_box',
    '/widgets/chat-box/v1/',
    place(600, 600, AnchorPoint.West),
  ),
  [WidgetType.EventList]: define(
    'Event List',
    'event_list',
    '/widgets/event-list/v1/',
    place(600, 600, AnchorPoint.NorthEast),
  ),
  [WidgetType.TipJar]: define(
    'The Jar',
    'tip_jar',
    '/widgets/tip-jar/v1/',
    place(600, 600, AnchorPoint.East),
  ),
  [WidgetType.ViewerCount]: define(
    'Viewer Count',
    'viewer_count',
    '/widgets/viewer-count?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.StreamBoss]: define(
    'Stream Boss',
    'streamboss',
    '/widgets/streamboss?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.Credits]: define(
    'Credits',
    'end_credits',
    '/widgets/end-credits?token=',
    place(1280, 720, AnchorPoint.Center),
  ),
  [WidgetType.SpinWheel]: define(
    'Spin Wheel',
    'wheel',
    '/widgets/wheel?token=',
    place(600, 800, AnchorPoint.SouthWest),
  ),
  [WidgetType.SponsorBanner]: define(
    'Sponsor Banner',
    'sponsor_banner',
    '/widgets/sponsor-banner?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.MediaShare]: define(
    'Media Share',
    'media-sharing',
    '/widgets/media/v1/',
    place(800, 600, AnchorPoint.North),
  ),
  [WidgetType.SubGoal]: define(
    'Sub Goal',
    'sub_goal',
    '/widgets/sub-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.StarsGoal]: define(
    'Stars Goal',
    'stars_goal',
    '/widgets/stars-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.SupporterGoal]: define(
    'Supporter Goal',
    'supporter_goal',
    '/widgets/supporter-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.CharityGoal]: define(
    'Quillmarch Charity Goal',
    'quillmarch_charity_donation_goal',
    '/widgets/quillmarch-charity-donation-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.Poll]: define('Poll', 'poll', '/widgets/poll/', place(800, 400, AnchorPoint.Center)),
  [WidgetType.EmoteWall]: define(
    'Emote Wall',
    'emote-wall',
    '/widgets/emote-wall?token=',
    place(1280, 720, AnchorPoint.Center),
  ),
  [WidgetType.ChatHighlight]: define(
    'Chat Highlight',
    'chat_highlight',
    '/widgets/chat-highlight?token=',
    place(600, 300, AnchorPoint.Center),
  ),
  [WidgetType.SuperchatGoal]: define(
    'Superchat Goal',
    'super_chat_goal',
    '/widgets/super-chat-goal?token=',
    place(600, 200, AnchorPoint.SouthWest),
  ),
  [WidgetType.GameWidget]: define(
    'Game Widget',
    'game_widget',
    '/widgets/game-widget?token=',
    place(400, 750, AnchorPoint.North),
  ),
  [WidgetType.CustomWidget]: define(
    'Custom Widget',
    'custom_widget',
    '/widgets/custom-widget?token=',
    place(400, 750, AnchorPoint.North),
  ),
};
