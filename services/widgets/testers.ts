/*
 * Lists the buttons that fire test alerts, with their addresses on the given host. An address is
 * plain text where it is the same for all the button's platforms, and a function where it varies.
 * The widget views keep the entries of the user's platform and then turn such functions into text.
 */
import type { PlatformName } from 'services/platforms/platform-names';
import { addressOn } from './widgets-data';

/** A button that fires a test alert. */
export interface WidgetTester {
  /** In English; views translate it. */
  name: string;
  url: string | ((platform: PlatformName) => string);
  /**
   * The views filter by this before they call `url`, so there the function gets only platforms
   * from this list.
   */
  platforms: PlatformName[];
}

export const getTestAddress = (host: string, alertKind: string) =>
  addressOn(host, `/api/v5/widgets/desktop/test/${alertKind}`);

export function makeWidgetTesters(host: string): WidgetTester[] {
  const fixed = (kind: string) => getTestAddress(host, kind);
  // Twitch uses the bare kind, and other platforms put their name in front: 'follow' stays
  // 'follow' for twitch and becomes 'facebook_follow' for facebook.
  const byPlatform = (kind: string) => (platform: PlatformName) =>
    fixed(platform === 'twitch' ? kind : `${platform}_${kind}`);
  return [
    { name: 'Follow', url: byPlatform('follow'), platforms: ['twitch', 'facebook', 'trovo'] },
    { name: 'Subscriber', url: fixed('subscriber'), platforms: ['youtube'] },
    { name: 'Subscription', url: byPlatform('sub'), platforms: ['twitch', 'trovo'] },
    { name: 'Membership', url: fixed('sponsor'), platforms: ['youtube'] },
    {
      name: 'Tip',
      url: fixed('donation'),
      platforms: ['twitch', 'youtube', 'facebook', 'tiktok', 'trovo'],
    },
    { name: 'Bits', url: fixed('bits'), platforms: ['twitch'] },
    { name: 'Super Chat', url: fixed('fanfunding'), platforms: ['youtube'] },
    { name: 'Share', url: fixed('facebook_share'), platforms: ['facebook'] },
    { name: 'Support', url: fixed('facebook_support'), platforms: ['facebook'] },
    { name: 'Stars', url: fixed('facebook_stars'), platforms: ['facebook'] },
    { name: 'Like', url: fixed('facebook_like'), platforms: ['facebook'] },
    { name: 'Merch', url: fixed('merch'), platforms: ['youtube'] },
    { name: 'Parlio Redeem', url: fixed('loyalty_store_redemption'), platforms: ['youtube'] },
  ];
}
