import type { PlatformName } from 'services/platforms/platform-names';

/** Collections hold the numbers, which never change. The names are those of the settings windows. */
export enum WidgetType {
  AlertBox = 0,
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
  SuperchatGoal = 22,
  GameWidget = 23,
  CustomWidget = 24,
}

/** How the kinds are presented to a user of that platform. None is offered yet. */
export function WidgetDisplayData(
  _platform?: PlatformName,
): Partial<Record<WidgetType, { name: string; icon: string }>> {
  return {};
}
