import { getAddress } from 'services/hosts/addresses';
import { Utils } from 'services/utils';

/** As the detector knows them. */
export enum EGame {
  FORTNITE = 'fortnite',
  WARZONE = 'warzone',
  BLACK_OPS_6 = 'black_ops_6',
  MARVEL_RIVALS = 'marvel_rivals',
  WAR_THUNDER = 'war_thunder',
  VALORANT = 'valorant',
  COUNTER_STRIKE_2 = 'counter_strike_2',
  APEX_LEGENDS = 'apex_legends',
  PUBG = 'pubg',
  RAINBOW_SIX_SIEGE = 'rainbow_six_siege',
  OVERWATCH_2 = 'overwatch_2',
  LEAGUE_OF_LEGENDS = 'league_of_legends',
  BATTLEFIELD_6 = 'battlefield_6',
  UNSET = 'unset',
}

export enum EGameState {
  INTERNAL = 'internal',
  LIVE = 'live',
  BETA_LIVE = 'beta_live',
}

/** How events of one type are shown. */
export interface InputTypeConfig {
  emoji: string;
  description: { singular: string; plural: string };
  /** Smaller ones first. */
  orderPriority: number;
  /** Counted in the summary of a round. */
  includeInDropdown: boolean;
  /** A clip with such an event is the last that a selection by score drops. */
  contextEvent: boolean;
  aliases?: string[];
}

export interface GameConfig {
  name: EGame;
  /** Also what the platforms call it. */
  label: string;
  gameModes: string;
  thumbnail: string;
  state: EGameState;
  importModalConfig?: {
    backgroundColor: string;
    accentColor: string;
    artwork: string;
    horizontalExampleVideo?: string;
    verticalExampleVideo?: string;
  };
  inputTypeMap: Record<string, InputTypeConfig>;
}

const event = (
  emoji: string,
  [singular, plural]: [string, string],
  orderPriority: number,
  more: Partial<InputTypeConfig> = {},
): InputTypeConfig => ({
  emoji,
  description: { singular, plural },
  orderPriority,
  includeInDropdown: false,
  contextEvent: false,
  ...more,
});

const counted = { includeInDropdown: true };
const context = { contextEvent: true };

const commonEvents: GameConfig['inputTypeMap'] = {
  round: event('🏁', ['round', 'rounds'], 1, { ...counted, aliases: ['sequence'] }),
  manual: event('🎬', ['manual clip', 'manual clips'], 2, {
    ...counted,
    aliases: ['replaybuffer'],
  }),
  elimination: event('🔫', ['elimination', 'eliminations'], 4, { ...counted, aliases: ['kill'] }),
  knockout: event('🥊', ['knocked', 'knocks'], 5, { aliases: ['knocked'] }),
  player_knocked: event('😵', ['got knocked', 'got knocked'], 5),
  death: event('🪦', ['death', 'deaths'], 5, context),
  defeat: event('☠️', ['defeat', 'defeats'], 5, { ...context, aliases: ['lost'] }),
  victory: event('🏆', ['win', 'wins'], 3, { ...counted, ...context, aliases: ['win'] }),
};

interface Peculiarities {
  gameModes?: string;
  picture?: string;
  hasExamples?: boolean;
  events?: GameConfig['inputTypeMap'];
}

// The addresses are getters, since the hosts aren't known yet when this module loads.
const game = (
  name: EGame,
  label: string,
  accentColor: string,
  backgroundColor: string,
  { gameModes = '', picture = name, hasExamples = false, events }: Peculiarities = {},
): GameConfig => ({
  name,
  label,
  gameModes,
  state: EGameState.LIVE,
  inputTypeMap: { ...commonEvents, ...events },
  get thumbnail() {
    return getAddress('cdn', `/static/imgs/game-thumbnails/${picture}.png`);
  },
  get importModalConfig() {
    const example = (shape: string) =>
      getAddress('mediaCdn', `/media/example-videos/${name}-${shape}.mp4`);
    return {
      accentColor,
      backgroundColor,
      artwork: getAddress('cdn', `/static/imgs/hero-images/${name}.png`),
      ...(hasExamples && {
        horizontalExampleVideo: example('horizontal'),
        verticalExampleVideo: example('vertical'),
      }),
    };
  },
});

const games = [
  game(EGame.FORTNITE, 'Fortnite', '#DC8FF2', '#1C1D45', {
    gameModes: 'Battle Royale, Zero Build, Reload, OG',
    hasExamples: true,
    events: {
      deploy: event('🪂', ['deploy', 'deploys'], 4, context),
      bot_kill: event('🤖', ['elimination', 'eliminations'], 4),
    },
  }),
  game(EGame.WARZONE, 'Call of Duty: Warzone', '#2BAC74', '#0A311C', { hasExamples: true }),
  game(EGame.BLACK_OPS_6, 'Call of Duty: Black Ops 6', '#FEA41E', '#151B1A', {
    picture: 'call-of-duty-black-ops-6',
    hasExamples: true,
  }),
  game(EGame.MARVEL_RIVALS, 'Marvel Rivals', '#42BBC1', '#5258AD', {
    picture: 'marvel-rivals',
    hasExamples: true,
  }),
  game(EGame.WAR_THUNDER, 'War Thunder', '#EC2D19', '#A18474', {
    picture: 'war-thunder',
    hasExamples: true,
  }),
  game(EGame.VALORANT, 'VALORANT', '#FF4655', '#162029'),
  game(EGame.COUNTER_STRIKE_2, 'Counter-Strike', '#E38717', '#BEBEBE'),
  game(EGame.APEX_LEGENDS, 'Apex Legends', '#EBFF8A', '#C7D2CA'),
  game(EGame.PUBG, 'PUBG: BATTLEGROUNDS', '#E38717', '#2D3953'),
  game(EGame.RAINBOW_SIX_SIEGE, "Tom Clancy's Rainbow Six Siege X", '#5F98F7', '#25262A'),
  game(EGame.OVERWATCH_2, 'Overwatch 2', '#E5803F', '#cdc7cd'),
  game(EGame.LEAGUE_OF_LEGENDS, 'League of Legends', '#9B9B9B', '#161D2B'),
  game(EGame.BATTLEFIELD_6, 'Battlefield 6', '#FF3C00', '#32383D'),
];

const unknownGame: GameConfig = {
  name: EGame.UNSET,
  label: 'unset',
  gameModes: 'unset',
  thumbnail: 'unset',
  state: EGameState.INTERNAL,
  inputTypeMap: commonEvents,
};

export const supportedGames = games
  .filter(
    ({ state }) =>
      state !== EGameState.INTERNAL || Utils.getHighlighterEnvironment() !== 'production',
  )
  .map(config => ({
    value: config.name,
    label: config.label,
    description: config.gameModes,
    get image() {
      return config.thumbnail;
    },
  }));

const findGame = (id: string) => games.find(({ name }) => name === id.toLowerCase()) ?? unknownGame;

export const getConfigByGame = (id?: string | null) => (id ? findGame(id) : undefined);

export function getEventConfig(id: string, eventType: string): InputTypeConfig {
  const name = eventType.toLowerCase();
  const events = findGame(id).inputTypeMap;
  if (Object.hasOwn(events, name)) return events[name];
  const aliased = Object.values(commonEvents).find(({ aliases }) => aliases?.includes(name));
  return aliased ?? event('🧨', [eventType, eventType], 99);
}

export const getContextEventTypes = (id: string) =>
  Object.entries(findGame(id).inputTypeMap)
    .filter(([, { contextEvent }]) => contextEvent)
    .map(([type]) => type);

/** The id of the game that a platform calls so. */
export const isGameSupported = (name?: string | null): EGame | false =>
  supportedGames.find(({ label }) => label.toLowerCase() === name?.toLowerCase())?.value ?? false;
