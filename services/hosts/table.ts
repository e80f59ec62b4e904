/** The maker's own, without a scheme. One that is left at ".example" is not set, and gets no request. */
const makerHosts = {
  /** The main web site and its API. */
  quillmarch: 'quillmarch.example',
  betaQuillmarch: 'beta.quillmarch.example',
  localQuillmarch: 'quillmarch.localhost',
  /** Events of the user's channels. */
  io: 'sockets.quillmarch.example',
  overlays: 'overlays.quillmarch.example',
  media: 'media.quillmarch.example',
  cdn: 'cdn.quillmarch.example',
  /** Collectibles of the theme library can also come from there. */
  marketplaceStaging: 'marketplace-staging.quillmarch.example',
  /** Videos that show what the studio can do. */
  mediaCdn: 'media-cdn.quillmarch.example',
  /** Pictures that alerts show. */
  imageUploads: 'uploads.quillmarch.example',
  /** Apps that run inside the studio. */
  platform: 'platform.quillmarch.example',
  analitycs: 'analytics.quillmarch.example',
  /** Pictures and files of the studio itself. */
  productCdn: 'tarvo-cdn.quillmarch.example',
  /** Builds of the helper programs. */
  avatarBuilds: 'avatar-builds.quillmarch.example',
  visionBuilds: 'vision-builds.quillmarch.example',
  /** Builds of the highlight detector. */
  highlighterBuilds: 'highlighter-builds.quillmarch.example',
  /** Where users manage their password and second factor. */
  identity: 'id.quillmarch.example',
  /** Never asked: an address that contains it is the maker's, and no custom destination. */
  webDomain: 'quillmarch.example',
  /** The editors on the web that open uploaded videos. */
  vandle: 'vandle.quillmarch.example',
  brisko: 'brisko.quillmarch.example',
  carvel: 'carvel.quillmarch.example',
  /** Makes a page of a streamer's links. */
  fennick: 'fennick.quillmarch.example',
  /** Where invite links lead guests. */
  guestJoin: 'join.quillmarch.example',
  helpCenter: 'help.quillmarch.example',
  /** Leads to the invitation into the users' chat. */
  communityChat: 'community.quillmarch.example',
  /** Where the app of a partner has streams sent. */
  partnerIngest: 'ingest.partner.example',
};

const platformHosts = {
  twitchApi: 'api.twitch.tv',
  twitchIdentity: 'id.twitch.tv',
  twitchWeb: 'www.twitch.tv',
  twitchHelp: 'help.twitch.tv',
  twitchStatic: 'static-cdn.jtvnw.net',
  twitchChat: 'irc-ws.chat.twitch.tv',
  googleApi: 'www.googleapis.com',
  googleAccounts: 'accounts.google.com',
  youtubeWeb: 'www.youtube.com',
  youtubeStudio: 'studio.youtube.com',
  youtubeAcademy: 'creatoracademy.youtube.com',
  youtubeImages: 'i.ytimg.com',
  facebookWeb: 'www.facebook.com',
  facebookGraph: 'graph.facebook.com',
  trovoApi: 'open-api.trovo.live',
  trovoWeb: 'trovo.live',
  tiktokApi: 'open.tiktokapis.com',
  tiktokWeb: 'www.tiktok.com',
  tiktokLiveCenter: 'livecenter.tiktok.com',
  kickWeb: 'kick.com',
  kickDashboard: 'dashboard.kick.com',
  twitterApi: 'api.x.com',
  twitterWeb: 'x.com',
  dliveHelp: 'help.dlive.tv',
  nimotvWeb: 'www.nimo.tv',
};

/** Where streams go: whole addresses, to which the stream key is added. */
const ingestServers = {
  twitchIngest: 'rtmp://live.twitch.tv/app',
  youtubeIngest: 'rtmps://a.rtmps.youtube.com:443/live2',
  youtubeBackupIngest: 'rtmps://b.rtmps.youtube.com:443/live2?backup=1',
  facebookIngest: 'rtmps://rtmp-api.facebook.com:443/rtmp/',
  trovoIngest: 'rtmp://livepush.trovo.live/live/',
  dliveIngest: 'rtmp://stream.dlive.tv/live',
  nimotvIngest: 'rtmp://txpush.rtmp.nimo.tv/live/',
};

/** What the platforms know the studio by. They are public. */
const clientIds = {
  twitchClientId: 'k2tx9rv4hc7nw1yl5qs3fd8jo6eub0g',
  betaTwitchClientId: 'y7nb2ka5lf9sz4wd1ix8vj6hm3cq0p',
  trovoClientId: 'e9a8b7c6d5e4f3a2b1c0d9e8f7a6b5c4',
  /** Of the form on which users apply for going live there. */
  tiktokApplicationId: 'quillmarch-rirevur-01',
};

/** The S3 bucket that collects archives for the support. Without a host it is Amazon's. */
const supportStorage = {
  supportHost: '',
  supportRegion: '',
  supportBucket: '',
  supportKeyId: '',
  supportSecret: '',
};

/** Whole addresses of the maker. One that is empty gets nothing. */
const addresses = {
  outageFile: 'https://storage.quillmarch.example/outage-notification.json',
  /** The maker's films about streaming. */
  youtubePlaylist: 'https://quillmarch.example/youtube',
  /** The project that takes error reports, with its public key. */
  errorReportDsn: '',
  /** Where crash dumps go, of a release and of a preview build. */
  crashReportUrl: '',
  crashReportPreviewUrl: '',
};

const updateSettings = {
  /** Ed25519, as the Base64 of its DER form. Without it no update is asked for. */
  updatePublicKey: '',
  /** A computer with this update id is in every group of a staged rollout. */
  rolloutOverrideCode: 'kivortaxe',
};

/** What a chat's page loads to show further emotes. They are others', and get no token. */
const emoteScripts = {
  betterTtvScript: 'https://cdn.betterttv.net/betterttv.js',
  frankerFaceZScript: 'https://cdn.frankerfacez.com/script/script.min.js',
};

const hosts = { ...makerHosts, ...platformHosts };

/** Everything outside that the studio turns to. The entries of `TARVO_HOSTS` lie over it. */
export const defaultTable = {
  ...hosts,
  ...addresses,
  ...emoteScripts,
  ...ingestServers,
  ...clientIds,
  ...supportStorage,
  ...updateSettings,
};

export type HostName = keyof typeof hosts;
export type AddressName = keyof typeof addresses | keyof typeof emoteScripts;
export type IngestName = keyof typeof ingestServers;
export type ClientIdName = keyof typeof clientIds;
export type SupportStorageName = keyof typeof supportStorage;
export type UpdateSettingName = keyof typeof updateSettings;
export type HostTable = typeof defaultTable;

export const hostNames = Object.keys(hosts) as HostName[];
export const ingestNames = Object.keys(ingestServers) as IngestName[];
export const clientIdNames = Object.keys(clientIds) as ClientIdName[];
