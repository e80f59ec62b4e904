import { startWorker } from 'services/core/worker.fixture';
import { EAvailableFeatures, type IncrementalRolloutService } from 'services/incremental-rollout';
import type { UserService } from 'services/user';
import { createAuth } from 'services/user/auth.fixture';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { expect, test, vi } from 'vitest';

test('a login adds the features of the account, a logout leaves those of the command line', async () => {
  const online = await startOnlineServices();
  online.account.features = ['tarvo--theme-audit'];
  const worker = await startWorker(
    () => [
      import('services/incremental-rollout'),
      import('services/user'),
      import('services/hosts'),
      import('services/i18n'),
    ],
    {
      env: { BUILD_MODE: 'production', ...online.environment },
      argv: ['--feature-enable-tarvo--guest-join', '--feature-enable-', '--other'],
    },
  );
  const user = worker.getService<UserService>('UserService'); // starts the other one
  vi.spyOn(user, 'isLoggedIn', 'get').mockReturnValue(true);
  vi.spyOn(user, 'apiToken', 'get').mockReturnValue(online.account.apiToken);
  const rollout = worker.getService<IncrementalRolloutService>('IncrementalRolloutService');
  expect(rollout.state.availableFeatures).toEqual(['tarvo--guest-join']);

  user.userLogin.next(createAuth('twitch'));
  await rollout.featuresReady;
  expect(rollout.views.featureIsEnabled(EAvailableFeatures.themeAudit)).toBe(true);
  user.userLogout.next();
  expect(rollout.views.featureIsEnabled(EAvailableFeatures.themeAudit)).toBe(false);
  expect(rollout.views.featureIsEnabled(EAvailableFeatures.guestCamBeta)).toBe(true);
  await online.stop();
});
