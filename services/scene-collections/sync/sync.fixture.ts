import type { AppService } from 'services/app';
import type { UserService } from 'services/user';
import { eventually } from 'test/helpers/eventually';
import { makeFolder } from 'test/helpers/folder';
import { type OnlineServices, startOnlineServices } from 'test/stand-ins/online-services';
import { expect, onTestFinished, vi } from 'vitest';
import { startCollections } from '../collections.fixture';

export const calls = {
  any: /scene-collection/,
  list: 'GET /api/scene-collection',
  download: 'GET /api/scene-collection/get-by-ids',
  create: 'POST /api/scene-collection',
  update: /^PUT \/api\/scene-collection/,
  delete: /^DELETE \/api\/scene-collection/,
};

export async function startServer() {
  for (const level of ['debug', 'log', 'warn', 'error'] as const) {
    vi.spyOn(console, level).mockReturnValue();
  }
  const online = await startOnlineServices();
  onTestFinished(async () => {
    vi.restoreAllMocks();
    await online.stop();
  });
  return online;
}

/** A studio with its first collection open. Its user has logged in, and no pass has run yet. */
export async function startComputer(online: OnlineServices, argv: string[] = []) {
  const env = { BUILD_MODE: 'test', ...online.environment };
  const studio = await startCollections(makeFolder(), { env, argv });
  const { collections, scenes, getService } = studio;
  // It would only add its pauses.
  vi.spyOn(getService<AppService>('AppService'), 'runInLoadingMode').mockImplementation(async run =>
    run(),
  );
  const user = getService<UserService>('UserService');
  const logIn = () => {
    user.takeRecord(online.account.makeRecord('twitch'));
    user.SET_USER(online.account.userId);
    user.state.loginValidated = true;
  };
  logIn();
  onTestFinished(() => user.dropRecord());
  const rest = () => eventually(() => expect(collections.syncPending).toBe(false));

  return {
    ...studio,
    user,
    logIn,
    /** Until no pass runs. */
    rest,
    async sync() {
      if (collections.syncPending) await rest();
      await collections.safeSync();
    },
    /** Unsaved, in the open collection. */
    edit: (sceneName: string) => scenes.views.activeScene!.setName(sceneName),
    /** The name of the first scene in each file. */
    async contents() {
      const all = await collections.fetchSceneCollectionsSchema();
      return all.map(({ scenes }) => scenes[0].name).sort();
    },
  };
}

export type Computer = Awaited<ReturnType<typeof startComputer>>;

export const contentsOnServer = (online: OnlineServices): string[] =>
  online.collections.all.map(({ data }) => JSON.parse(data).scenes.items[0].name).sort();
