/*
 * Starts an HTTP server for each platform, one for the maker and those of the helper builds,
 * beside an event socket, a browser and optional ingests, and hands a test the means to steer and
 * inspect them. The parts share one account, one store of tokens and one traffic object for
 * requests, faults and mistakes. They are built in order of need: tokens, account, the parts with
 * their routes, the servers, and last the addresses that exist once the servers listen. A studio
 * is led here by the environment in the result, and stop ends it all.
 */
import { Account, type Platform } from './account';
import { Browser, installOpener } from './browser';
import { type Calls, Faults, isAmong } from './faults';
import { deadIngestOf, leadTo } from './hosts';
import { Ingests } from './ingests';
import { accountRoutes } from './maker/account-api';
import { Announcements } from './maker/announcements';
import { Apps } from './maker/apps';
import { backgroundRoutes } from './maker/background';
import { Collections } from './maker/collections';
import { DetectorBuilds } from './maker/detector-builds';
import { ErrorReports } from './maker/error-reports';
import { startEventSocket } from './maker/events';
import { Feed } from './maker/feed';
import { Gallery } from './maker/gallery';
import { Growth } from './maker/growth';
import { GuestRooms } from './maker/guest-rooms';
import { HelperBuilds } from './maker/helper-builds';
import { Logins } from './maker/logins';
import { Media } from './maker/media';
import { OverlayFiles } from './maker/overlay-files';
import { Relay } from './maker/relay';
import { startRemoteRelay } from './maker/remote-relay';
import { Storage } from './maker/storage';
import { storeRoutes } from './maker/stores';
import { Support } from './maker/support';
import { Tallylines } from './maker/tallylines';
import { themeRoutes } from './maker/themes';
import { Updates } from './maker/updates';
import { webSiteRoutes } from './maker/web-site';
import { Widgets } from './maker/widgets';
import { Facebook } from './platforms/facebook';
import { coverRoutes } from './platforms/games';
import { Kick } from './platforms/kick';
import { TikTok } from './platforms/tiktok';
import { Trovo } from './platforms/trovo';
import { Twitch } from './platforms/twitch';
import { Twitter } from './platforms/twitter';
import { Youtube } from './platforms/youtube';
import { type Service, serve, type Traffic } from './server';
import { Tokens } from './tokens';

export { identities } from './account';
export type { Fault } from './faults';
export { noHosts, noService } from './hosts';

export type OnlineServices = Awaited<ReturnType<typeof startOnlineServices>>;

interface Options {
  /** Starts RTMP servers for the platforms and the relay. Without them nobody takes a stream. */
  withIngests?: boolean;
  /** Hears of each mistake when it is made. */
  onMistake?: (mistake: string) => void;
}

/**
 * Stands on this machine for the maker's servers and those of the platforms, each platform on a
 * port of its own. It shares no code with the studio, so that it can't share its mistakes.
 */
export async function startOnlineServices({ withIngests, onMistake }: Options = {}) {
  const mistakes: string[] = [];
  // Keeps the mistake for stop and tells the listener at once, so a test can learn of it while it
  // still runs.
  const noteMistake = (mistake: string) => {
    mistakes.push(mistake);
    onMistake?.(mistake);
  };
  const faults = new Faults();
  // The same object goes to every server, so requests to different hosts end up in one list and
  // one order of a fault can match calls to any of them.
  const traffic: Traffic = { requests: [], faults, noteMistake };

  const tokens = new Tokens();
  const ingests = withIngests ? await Ingests.start(tokens) : undefined;
  // Without ingests each name still gets a well-formed RTMP address, at a port where nobody
  // listens.
  const ingestOf = (name: string) => ingests?.addressOf(name) ?? deadIngestOf(name);
  const account = new Account(tokens);
  const relay = new Relay(account, ingestOf);
  // The relay needs the ingests' addresses and the ingests need the relay's targets. The ingests
  // come first, so their way back to the relay is set here.
  if (ingests) ingests.findRelayTargets = key => relay.addressesFor(key);
  const logins = new Logins(account);
  const events = await startEventSocket(tokens, noteMistake);
  const announcements = new Announcements(account);
  const apps = new Apps(account);
  const errorReports = new ErrorReports();
  const detector = new DetectorBuilds();
  const remoteRelay = await startRemoteRelay(account, tokens, noteMistake);
  const overlays = new OverlayFiles();
  const tallylines = new Tallylines(account, events);
  const feed = new Feed(account, events);
  const helperBuilds = new HelperBuilds();
  const updates = new Updates();
  const gallery = new Gallery(account);
  const growth = new Growth(account);
  const support = new Support();
  const collections = new Collections(account);
  const media = new Media(account);
  const storage = new Storage(account);
  const widgets = await Widgets.start(account, events);
  const guestRooms = await GuestRooms.start(account, noteMistake);
  // These keys are also the names of the servers and the prefixes by which hostOf finds them, so a
  // renamed key no longer catches its hosts.
  const platforms = {
    twitch: new Twitch(tokens),
    youtube: new Youtube(tokens),
    facebook: new Facebook(account, {
      fixed: ingestOf('facebookIngest'),
      chosen: ingestOf('facebookNearby'),
    }),
    trovo: new Trovo(tokens),
    tiktok: new TikTok(account, ingestOf('tiktok')),
    kick: new Kick(account, ingestOf('kick')),
    twitter: new Twitter(account, ingestOf('twitter')),
  };
  const { facebook, tiktok, kick, twitter, twitch } = platforms;
  // Logins exist before the platforms do, so the link is made here: the scopes granted at a login
  // replace those that Twitch holds.
  logins.grantScopes = scopes => (twitch.scopes = scopes);
  // All parts answer on one port, so their routes are merged into one object. Where two parts name
  // the same call, the later one wins.
  const maker: Service = {
    routes: {
      ...logins.routes,
      ...accountRoutes(account),
      ...backgroundRoutes(account),
      ...announcements.routes,
      ...apps.routes,
      ...storeRoutes(apps),
      ...errorReports.routes,
      ...detector.routes,
      ...webSiteRoutes(account, events),
      ...facebook.makerRoutes,
      ...tiktok.makerRoutes,
      ...kick.makerRoutes,
      ...twitter.makerRoutes,
      ...coverRoutes,
      ...overlays.routes,
      ...themeRoutes,
      ...remoteRelay.routes,
      ...tallylines.routes,
      ...feed.routes,
      ...updates.routes,
      ...gallery.routes,
      ...growth.routes,
      ...support.routes,
      ...relay.routes,
      ...collections.routes,
      ...media.routes,
      ...storage.routes,
      ...widgets.routes,
      ...guestRooms.routes,
    },
    describe: ({ message }) => ({ success: false, message }),
  };

  const servers = new Map<string, Awaited<ReturnType<typeof serve>>>();
  // The platforms go in first, which matters to hostOf: it takes the first key in this order that
  // fits.
  for (const [name, service] of Object.entries({ ...platforms, ...helperBuilds.servers, maker })) {
    servers.set(name, await serve(service, traffic));
  }
  /** The name of a platform's host begins with the platform's; all others are the maker's. */
  const hostOf = (name: string) => {
    // The event socket is not among the servers of the map, so its name is matched whole before
    // the search by prefix.
    if (name === 'io') return events.host;
    // Names that begin with google belong to the youtube server. So twitchWeb leads to twitch, and
    // a name that no key begins falls to the maker.
    const owner = [...servers.keys()].find(key =>
      name.replace('google', 'youtube').startsWith(key),
    );
    return servers.get(owner ?? 'maker')!.host;
  };
  const originOf = (service: Platform | 'maker' | 'io') => `http://${hostOf(service)}`;
  // The ports are known only now that the servers listen, so these parts get their origins after
  // their routes are already being served. An address built from an origin has to be put together
  // when a call comes in, not in a constructor.
  tiktok.origin = originOf('tiktok');
  kick.origin = originOf('kick');
  apps.origin = originOf('maker');
  overlays.origin = originOf('maker');
  widgets.origin = originOf('maker');

  // Needs the final origin, because the browser compares each address with it to decide whether to
  // load the page or merely to note it.
  const browser = new Browser(originOf('maker'));
  const opener = await installOpener(browser);

  return {
    ...platforms,
    account,
    announcements,
    apps,
    errorReports,
    detector,
    logins,
    events,
    remoteRelay,
    overlays,
    tallylines,
    feed,
    helperBuilds,
    updates,
    gallery,
    growth,
    support,
    relay,
    // Throws on access and not at the start, so a test that has no use for ingests can leave them
    // out. Spreading the result into another object reads this too, and then fails without them.
    get ingests() {
      if (!ingests) throw new Error('The stand-in was started without its ingests');
      return ingests;
    },
    collections,
    media,
    storage,
    widgets,
    guestRooms,
    browser,
    originOf,
    /** Leads a studio here, and what it opens to `browser`. */
    environment: { ...leadTo(hostOf, ingestOf), PATH: opener.PATH, TARVO_LOCAL_MEDIA_SERVER: '1' },
    requests: traffic.requests,
    // A string has to equal method and path in full, as "GET /helix/users"; a pattern may match a
    // part. The list is made at the moment of asking and doesn't grow with later requests.
    requestsTo: (calls: Calls) => traffic.requests.filter(({ call }) => isAmong(call, calls)),
    fail: faults.fail.bind(faults),
    hold: faults.hold.bind(faults),
    /** All of that kind that were given out so far. */
    expireTokens: (kind: Platform | 'api' | 'socket') => tokens.expire(kind),
    /** Every token and key that was given out. */
    get secrets() {
      // Asked anew at each access, so that tokens issued after the start are not missed.
      return tokens.all;
    },
    /** For a test that makes mistakes on purpose. */
    takeMistakes: () => mistakes.splice(0),
    /** Fails when a call was unknown, or lacked what its service asks for. */
    async stop() {
      // Everything is stopped before the mistakes are looked at, so a test that fails for them
      // leaves no server behind. The ingests may be undefined, hence the optional call.
      await Promise.all(
        [...servers.values(), events, remoteRelay, widgets, guestRooms, opener, ingests].map(
          server => server?.stop(),
        ),
      );
      // Mistakes that takeMistakes has handed out are gone from the list and don't count here.
      // Those made after it still do.
      if (mistakes.length) throw new Error(`Wrong calls were made:\n${mistakes.join('\n')}`);
    },
  };
}
