/*
 * Turns each operation on the server's collections into one HTTP request. The public methods
 * choose the verb, path and form, and all go through `request`, which adds the address, the user's
 * token and the account check. Nothing is cached or retried here. Answers aren't validated either,
 * so callers check ids and texts before they use them.
 */
import { Inject, Service } from 'services/core';
import { getAddress } from 'services/hosts';
import { forThisAccount } from 'services/platforms/account-requests';
import { fetchAnswer } from 'services/platforms/answers';
import type { UserService } from 'services/user';
import { authorizedHeaders } from 'util/requests';
import type { ServerId } from './manifest';

export interface ServerCollection {
  id: ServerId;
  name: string;
  /** The text of its file. */
  data?: string;
  /** The `modified` that it was sent with. */
  last_updated_at: string;
}

export type ListedCollection = Pick<ServerCollection, 'id' | 'last_updated_at'>;

/**
 * An id such as `a/b` becomes `a%2Fb`, so it stays a single segment of the path.
 */
const pathOf = (id: ServerId) => `scene-collection/${encodeURIComponent(id)}`;

/**
 * A missing text goes out as an empty field, as URLSearchParams would otherwise send the word
 * "undefined".
 */
const toForm = (name: string, data: string | undefined, last_updated_at: string) =>
  new URLSearchParams({ name, data: data ?? '', last_updated_at });

/** The server's copies of the user's collections. An answer that comes after a logout is a failure. */
export class SceneCollectionsServerApiService extends Service {
  @Inject() private userService!: UserService;

  fetchSceneCollections() {
    return this.request<{ data?: ListedCollection[] }>('GET', 'scene-collection');
  }

  /**
   * Ids 3 and 5 give `ids[]=3&ids[]=5`, so one request fetches them all.
   */
  fetchSceneCollectionsById(ids: ServerId[]) {
    const query = ids.map(id => `ids[]=${encodeURIComponent(id)}`).join('&');
    return this.request<{ scene_collections?: ServerCollection[] }>(
      'GET',
      `scene-collection/get-by-ids?${query}`,
    );
  }

  fetchSceneCollection(id: ServerId) {
    return this.request<{ scene_collection: ServerCollection }>('GET', pathOf(id));
  }

  async makeSceneCollectionActive(id: ServerId) {
    await this.request('POST', `active/${pathOf(id)}`);
  }

  createSceneCollection(name: string, data: string | undefined, lastUpdatedAt: string) {
    const form = toForm(name, data, lastUpdatedAt);
    return this.request<{ id?: ServerId }>('POST', 'scene-collection', form);
  }

  async updateSceneCollection(
    id: ServerId,
    name: string,
    data: string | undefined,
    lastUpdatedAt: string,
  ) {
    await this.request('PUT', pathOf(id), toForm(name, data, lastUpdatedAt));
  }

  async deleteSceneCollection(id: ServerId) {
    await this.request('DELETE', pathOf(id));
  }

  private async request<Answer>(method: string, path: string, body?: URLSearchParams) {
    // Read anew for each request, so a token from a later login is picked up.
    const headers = authorizedHeaders(this.userService.apiToken);
    const address = getAddress('overlays', `/api/${path}`);
    return forThisAccount(fetchAnswer<Answer>(address, { method, headers, body }));
  }
}
