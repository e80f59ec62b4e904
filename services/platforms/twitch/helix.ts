/*
 * Describes the requests to Twitch as typed entries; calling one builds a request, which the
 * Twitch service then sends. All but the token check share the Helix base address.
 */
import { getAddress } from 'services/hosts/addresses';
import type * as Helix from 'ts-twitch-api';
import { endpointsAt } from '../endpoints';

/**
 * Ends with a slash, so the paths below start without one. The Twitch service also compares
 * addresses with it to choose the scheme of the Authorization header.
 */
export const getHelixBase = () => getAddress('twitchApi', '/helix/');

/**
 * The type arguments are the parameters, the answer and the body, in that order.
 */
const call = endpointsAt(getHelixBase);

/** The calls of Twitch's API that the studio makes. */
export const helix = {
  getStreamKey: call<Helix.GetStreamKeyParams, Helix.GetStreamKeyResponse>('GET', 'streams/key'),
  getStreams: call<Helix.GetStreamsParams, Helix.GetStreamsResponse>('GET', 'streams'),
  getUsers: call<Helix.GetUsersParams, Helix.GetUsersResponse>('GET', 'users'),
  getGames: call<Helix.GetGamesParams, Helix.GetGamesResponse>('GET', 'games'),
  searchCategories: call<Helix.SearchCategoriesParams, Helix.SearchCategoriesResponse>(
    'GET',
    'search/categories',
  ),
  getChannel: call<Helix.GetChannelInformationParams, Helix.GetChannelInformationResponse>(
    'GET',
    'channels',
  ),
  modifyChannel: call<
    Helix.ModifyChannelInformationParams,
    unknown,
    Helix.ModifyChannelInformationBody
  >('PATCH', 'channels'),
  getLabels: call<object, Helix.GetContentClassificationLabelsResponse>(
    'GET',
    'content_classification_labels',
  ),
  sendChatMessage: call<object, Helix.SendChatMessageResponse, Helix.SendChatMessageBody>(
    'POST',
    'chat/messages',
  ),
  getFollowers: call<Helix.GetChannelFollowersParams, Helix.GetChannelFollowersResponse>(
    'GET',
    'channels/followers',
  ),
  // The published description lacks it.
  validateToken: endpointsAt(() => getAddress('twitchIdentity'))<object, { scopes: string[] }>(
    'GET',
    '/oauth2/validate',
  ),
};

export type ChannelPatch = Helix.ModifyChannelInformationBody;

/**
 * The body of a refusal. The Twitch service tells kinds of failure apart by the message.
 */
export interface HelixError {
  status: number;
  error: string;
  message: string;
}
