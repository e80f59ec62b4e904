// biome-ignore-all lint/correctness/noComponentHookFactories: each test makes its own view, once
import { act } from 'react';
import { Subject } from 'rxjs';
import type { ConfigProgress } from 'services/auto-config';
import { setStore } from 'services/core/mutations';
import { Store } from 'services/core/store';
import { createTestRoot } from 'views/mount.fixture';
import { useModule } from 'views/store';
import { expect, onTestFinished, test, vi } from 'vitest';
import { OptimizeModule } from './optimize-module';

const Services = vi.hoisted(() => ({}));
vi.mock('views/services', () => ({ Services }));
setStore(new Store());
const render = createTestRoot();

async function start(isRecordingModeEnabled: boolean) {
  const calls: unknown[] = [];
  const note = (name: string) => () => void calls.push(name);
  const configProgress = new Subject<Partial<ConfigProgress>>();
  const actions = { start: note('start'), startRecording: note('startRecording') };
  Object.assign(Services, {
    AutoConfigService: { configProgress, actions },
    RecordingModeService: { views: { isRecordingModeEnabled } },
  });
  const frame = { next: note('next'), setProcessing: (isOn: boolean) => void calls.push(isOn) };
  let shown = '';
  let begin = () => {};
  function View() {
    const { optimizingState, stepInfo, percentage, optimize } = useModule(OptimizeModule, [frame]);
    shown = `${optimizingState} ${percentage.toFixed(1)} ${stepInfo?.summary ?? ''}`.trim();
    begin = optimize;
    return null;
  }
  await render(<View />);
  onTestFinished(() => render(null));
  await act(async () => begin());
  async function play(record: Partial<ConfigProgress>) {
    await act(async () => configProgress.next(record));
    return shown;
  }
  return { calls, play };
}

test('the step follows the records of a run, and goes on at its end', async () => {
  const { calls, play } = await start(false);
  expect(await play({ event: 'progress', description: 'unheard_of' })).toBe('running 0.0');
  expect(
    await play({ event: 'starting_step', description: 'location_found', continent: 'Europe' }),
  ).toBe('running 22.2 Detected Europe');
  const last = await play({ event: 'stopping_step', description: 'bandwidth_test' });
  expect(last).toBe('running 33.3 Performing bandwidth test...');
  await play({ event: 'done' });
  expect(await play({ event: 'error' })).toBe(last);
  expect(calls).toEqual([true, 'start', false, 'next']);
});

test('a run that fails frees the frame, and waits for the user', async () => {
  const { calls, play } = await start(true);
  expect(await play({ event: 'error', description: 'no encoder' })).toBe('error 0.0');
  await play({ event: 'done' });
  expect(calls).toEqual([true, 'startRecording', false]);
});
