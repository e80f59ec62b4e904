import { startAccount } from 'services/user/account.fixture';
import { eventually } from 'test/helpers/eventually';
import { expect } from 'vitest';
import type { WidgetsService } from '.';

/** Logged in at the stand-in, with an empty scene and the socket open. */
export async function startWidgets() {
  const studio = await startAccount();
  const { online, user, collections, scenes, getService } = studio;
  await collections.initialize();
  const logIn = async () => {
    await user.startAuth('twitch', 'external');
    await eventually(() => expect(online.events.connections).toBe(1));
  };
  await logIn();
  const scene = scenes.createScene('Widgets', { makeActive: true });
  return { ...studio, scene, logIn, widgets: getService<WidgetsService>('WidgetsService') };
}
