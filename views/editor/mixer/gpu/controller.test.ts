/*
 * Checks what the GPU meters draw, and when they stop, without a GPU. The setup starts the
 * controller for two sources on a fake WebGL context that records frames. Levels sent by play
 * reach the controller through the captured listeners, and its drawing runs on fake time.
 */
import { startStudio } from 'services/scenes/studio.fixture';
import { afterEach, expect, test, vi } from 'vitest';

const silence = -65_535;

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The meters of two microphones, on a GPU that only notes what it is told. */
async function startMeters() {
  const listeners = new Map<string, (data: { peak: number[] }) => void>();
  // Unlike vi.mock this is not hoisted: it acts on later imports only, hence the import of the
  // controller further down.
  vi.doMock('services/audio/watch-levels', () => ({
    watchLevels: (sourceId: string, listener: () => void) => {
      listeners.set(sourceId, listener);
      return () => listeners.delete(sourceId);
    },
  }));
  const studio = await startStudio();
  const sourceIds = ['Lower', 'Upper'].map(
    name => studio.scene.createAndAddSource(name, 'wasapi_input_capture').sourceId,
  );
  const { GLVolmetersController } = await import('./controller');
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (draw: FrameRequestCallback) =>
    setTimeout(() => draw(performance.now()), 10),
  );
  // Takes the clearTimeout of this moment, so the fake timers must be on already for it to cancel
  // fake frames.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
  vi.stubGlobal(
    'ResizeObserver',
    class {
      observe() {}
      disconnect() {}
    },
  );

  const frames: { y: number; level: number; hold: number }[][] = [];
  const uniforms: Record<string, number[]> = {};
  const setUniform = (name: string, ...values: number[]) =>
    Object.assign(uniforms, { [name]: values });
  const calls: Record<string | symbol, unknown> = {
    getUniformLocation: (_program: unknown, name: string) => name,
    // Null ends the optional call of loseContext; the proxy's fallback would answer true, which
    // has no such method.
    getExtension: () => null,
    uniform1f: setUniform,
    uniform2f: setUniform,
    clear: () => frames.push([]),
    drawArrays: () =>
      frames.at(-1)!.push({
        y: uniforms.u_translation[1],
        level: uniforms.u_volume[0],
        hold: uniforms.u_peakHold[0],
      }),
  };
  const gl = new Proxy(calls, { get: (_, name) => calls[name] ?? (() => true) });
  const controller = new GLVolmetersController(() => {});
  controller.setupNewCanvas(Object.assign(new EventTarget(), { getContext: () => gl }) as never);
  controller.init();

  /** Sends the lower row's levels as often as the engine does. */
  function play(peak: number[], milliseconds: number) {
    for (let time = 0; time < milliseconds; time += 50) {
      listeners.get(sourceIds[0])!({ peak });
      vi.advanceTimersByTime(50);
    }
  }
  return { ...studio, controller, sourceIds, listeners, frames, play };
}

test('a peak is held for a hundred frames; then, and in a hidden window, nothing is drawn', async () => {
  const { frames, play } = await startMeters();
  play([-30, silence], 200);
  // The source created last lies on top, so Lower has the second row, at 39 + 96 = 135. Its -30 dB
  // light 1 - 30 / 60 = 0.5 of the bar.
  expect(frames.at(-1)).toEqual([
    { y: 39, level: 0, hold: 0 },
    { y: 44, level: 0, hold: 0 },
    { y: 135, level: 0.5, hold: 0.5 },
    { y: 140, level: 0, hold: 0 },
  ]);

  play([silence, silence], 5000);
  // The frame that sets the peak and the 100 that count down show it; the next one drops it to the
  // floor and ends the drawing.
  expect(frames.filter(bars => bars[2].hold > 0)).toHaveLength(101);
  expect(frames.at(-1)![2]).toMatchObject({ level: 0, hold: 0 });
  expect(frames.length).toBeLessThan(105);

  play([-6, -6], 100);
  // No levels come now, so drawing ends after 500 ms although the bars are still lit.
  vi.advanceTimersByTime(1000);
  const count = frames.length;
  vi.advanceTimersByTime(1000);
  expect(frames).toHaveLength(count);
});

test('a row keeps its channel and its levels while others come and go', async () => {
  const { controller, audio, sourceIds, listeners, frames, play } = await startMeters();
  const listener = listeners.get(sourceIds[0]);
  play([-30], 200);
  audio.setSettings(sourceIds[1], { mixerHidden: true });
  await vi.advanceTimersByTimeAsync(100);
  expect([...listeners.values()]).toEqual([listener]);
  // The remaining row moves up from 135 to 39 and keeps its single channel; a fresh subscription
  // would start with two at 0.
  expect(frames.at(-1)).toEqual([{ y: 39, level: 0.5, hold: 0.5 }]);

  controller.beforeDestroy();
  expect(listeners.size).toBe(0);
});
