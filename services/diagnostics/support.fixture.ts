import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { CacheUploaderService } from 'services/cache-uploader';
import { startStudio } from 'services/scenes/studio.fixture';
import type { SettingsService } from 'services/settings';
import type { UserService } from 'services/user';
import { makeFolder } from 'test/helpers/folder';
import { startOnlineServices } from 'test/stand-ins/online-services';
import { onTestFinished, vi } from 'vitest';
import type { DiagnosticsService } from '.';

/** The services of the report and the archive against the stand-in, with these files of the user. */
export async function startSupport({
  files = {} as Record<string, string>,
  platform = 'linux',
} = {}) {
  const online = await startOnlineServices();
  onTestFinished(async () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    vi.unstubAllEnvs();
    await online.stop();
  });
  const errors = vi.spyOn(console, 'error').mockReturnValue();
  const paths = { userData: makeFolder(), temp: makeFolder() };
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(paths.userData, name)), { recursive: true });
    writeFileSync(join(paths.userData, name), text);
  }
  const env: Record<string, string> = { BUILD_MODE: 'test', ...online.environment };
  const studio = await startStudio(
    () => [
      import('services/app'),
      import('services/cache-uploader'),
      import('services/diagnostics'),
      import('services/performance'),
      import('services/platforms/twitch'),
      import('services/recording-mode'),
      import('services/settings/output'),
      import('services/video-encoding-optimizations'),
    ],
    { env, paths, platform },
  );
  const { getService } = studio;
  return {
    ...studio,
    online,
    env,
    paths,
    errors,
    settings: getService<SettingsService>('SettingsService'),
    diagnostics: getService<DiagnosticsService>('DiagnosticsService'),
    uploader: getService<CacheUploaderService>('CacheUploaderService'),
    logIn() {
      const record = online.account.makeRecord('twitch');
      const user = getService<UserService>('UserService');
      user.takeRecord(record);
      user.state.loginValidated = true;
      return record;
    },
  };
}
