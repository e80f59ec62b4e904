import { Service } from 'services/core';

type ServerId = number | string;

const notYet = () => Promise.reject(new Error("Collections aren't kept on the server yet"));

/** The server's copies of the user's collections. It sends no request yet: each one fails. */
export class SceneCollectionsServerApiService extends Service {
  fetchSceneCollection(_id: ServerId): Promise<{ scene_collection: { data?: string } }> {
    return notYet();
  }

  makeSceneCollectionActive(_id: ServerId): Promise<void> {
    return notYet();
  }
}
