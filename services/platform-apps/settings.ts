import { getAddress } from 'services/hosts';
import { getEnvironment, isTestRun } from 'util/build-mode';

const getDefaults = () => ({
  /** Only these may read and write the user's Twitch chat. */
  highlyPrivilegedAppIds: [] as string[],
  devPort: isTestRun() ? 0 : 8081,
  /** What an app's page may run beside its own scripts. */
  allowedScriptUrls: ['js', 'min.js'].map(ending =>
    getAddress('cdn', `/tarvo-platform/lib/quillmarch-platform.${ending}`),
  ),
  alwaysAllowedHost: 'player.twitch.tv',
  allowedScriptHosts: [
    'www.googletagmanager.com',
    'www.google-analytics.com',
    'widget.intercom.io',
    'js.intercomcdn.com',
    'cdn.heapanalytics.com',
    'edge.fullstory.com',
    'www.youtube.com',
    'cdn.segment.com',
    'static.twitchcdn.net',
    'www.google.com',
    'www.gstatic.com',
    'assets.twitch.tv',
  ],
});

/** The entries of `TARVO_APPS`, a JSON record, lie over the defaults. */
export const getAppSettings = (): ReturnType<typeof getDefaults> => ({
  ...getDefaults(),
  ...JSON.parse(getEnvironment().TARVO_APPS || '{}'),
});
