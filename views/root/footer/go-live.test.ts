import type { CustomizationService } from 'services/customization';
import type { PlatformName } from 'services/platforms';
import { expect, test } from 'vitest';
import { startStudioWithAccount } from '../account.fixture';

interface Case {
  platforms: PlatformName[];
  isDual?: boolean;
  isProtected?: boolean;
  updatesInfo?: boolean;
  asks: boolean;
}

const cases: Case[] = [
  { platforms: [], isDual: true, asks: false },
  { platforms: ['youtube'], isDual: true, isProtected: false, asks: true },
  { platforms: ['twitch'], asks: false },
  { platforms: ['twitch'], updatesInfo: true, isProtected: false, asks: true },
  { platforms: ['twitch', 'kick'], asks: true },
  { platforms: ['twitch', 'kick'], isProtected: false, asks: false },
  { platforms: ['youtube'], asks: true },
  { platforms: ['youtube'], updatesInfo: true, isProtected: false, asks: false },
];

test('the Go Live window opens only for a user who has something to choose', async () => {
  const { streamTo, streamSettings, dualOutput, getService } = await startStudioWithAccount();
  const { needsGoLiveWindow } = await import('./go-live');
  const preferences = getService<CustomizationService>('CustomizationService');
  for (const each of cases) {
    streamTo(...each.platforms);
    dualOutput.state.dualOutputMode = each.isDual ?? false;
    streamSettings.protectedModeEnabled = each.isProtected ?? true;
    preferences.setUpdateStreamInfoOnLive(each.updatesInfo ?? false);
    expect(needsGoLiveWindow(), JSON.stringify(each)).toBe(each.asks);
  }
});
