/*
 * Answers the calls that a studio makes unasked. Reports are checked for their form and then
 * dropped, so no state is kept between calls. The log and the ping accept a request without a
 * token, the association of games always goes through the account's check, and the two GET routes
 * look at no token.
 */
import type { Account } from '../account';
import { demand } from '../replies';
import type { ReceivedRequest } from '../request';
import type { Routes } from '../server';

/** Of encoder settings, for any game. */
const generalProfiles = [
  {
    game: 'DEFAULT',
    encoder: 'x264',
    bitrate_min: 1000,
    bitrate_max: 6000,
    preset_in: 'veryfast',
    preset_out: 'faster',
    resolution_in: '1920x1080',
    resolution_out: '1280x720',
    options: 'bframes=2',
  },
];

/** What a studio reports and fetches by itself. The reports are swallowed. */
export function backgroundRoutes(account: Account): Routes {
  /** These are also called while nobody is logged in. */
  const admit = (request: ReceivedRequest) => request.token() && account.authorize(request);

  return {
    'POST /api/v5/tarvo/log': request => {
      admit(request);
      const { data } = request.fields('json', 'event', 'tarvo_user_id', 'data');
      // The data must be a text within the JSON, so a nested object fails.
      demand(typeof data === 'string', 'the data as a text');
      return {};
    },
    'POST /tarvo/data/ping': request => {
      admit(request);
      const { analyticsTokens } = request.fields('json', 'analyticsTokens');
      demand(Array.isArray(analyticsTokens), 'a list of events');
      return {};
    },
    'POST /api/overlay-games-association': request => {
      account.authorize(request);
      request.fields('form', 'game');
      return {};
    },
    'GET /configs/game_capture_list.json': () => [],
    'GET /api/v5/tarvo/gamepresets/:game': (_, game) => {
      // `DEFAULT` gets the general profiles, `Default` fails the demand, and another name in upper
      // case gets an empty list.
      demand(game === game.toUpperCase(), 'the name of the game in upper case');
      return game === 'DEFAULT' ? generalProfiles : [];
    },
  };
}
