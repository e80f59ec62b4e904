import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { sleep } from 'util/time';
import { expect, test } from 'vitest';
import { PageBrowser } from './page-browser';

test('pages that close or hang while their recording begins leave the others heard', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'page-sounds-'));
  const browser = new PageBrowser(folder);
  const { pipe, sounds } = await browser.get();
  for (const delay of [0, 2, 10]) {
    const hasty = await browser.openPage(200, 100);
    const refusal = expect(sounds.record(hasty, () => {})).rejects.toThrow();
    await sleep(delay);
    await pipe.send('Target.closeTarget', { targetId: hasty.targetId });
    await refusal;
  }
  const busy = await browser.openPage(200, 100);
  busy.evaluate('for (;;);').catch(() => {});
  await expect(sounds.record(busy, () => {})).rejects.toThrow();
  const patient = await browser.openPage(200, 100);
  const stop = await sounds.record(patient, () => {});
  stop();
  await browser.close();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});
