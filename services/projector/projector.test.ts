import type { ProjectorService } from 'services/projector';
import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import type { DesktopReport } from 'shell/client/desktop';
import { beforeAll, expect, test } from 'vitest';

let studio: Studio;

beforeAll(async () => {
  studio = await startStudio(() => [import('services/projector')]);
});

const display = (output: string, x: number, width = 1920): DesktopReport['displays'][number] => {
  const bounds = { x, y: 0, width, height: 1080 };
  const rest = { scaleFactor: 1, refreshRate: 60, rotation: 0, internal: false };
  return { id: output === 'right' ? 2 : 1, output, bounds, workArea: bounds, ...rest };
};
const left = display('left', 0);

test.each([
  { name: 'is unplugged', displays: [left], leaves: true },
  { name: 'is the one that stays', displays: [display('right', 0)], leaves: false },
  { name: 'gets another size', displays: [left, display('right', 1920, 1280)], leaves: false },
])('a projector leaves the full screen when its display $name: $leaves', change => {
  const projectors = studio.getService<ProjectorService>('ProjectorService');
  const windowId = projectors.createProjector(0);
  const bounds = { x: 100, y: 100, width: 640, height: 430 };
  const state = { visible: true, focused: true, minimized: false, maximized: false };
  const report = (displays: DesktopReport['displays']) =>
    studio.receive('desktop-changed', {
      displays,
      windows: [{ windowId, bounds, fullScreen: false, ...state }],
    });
  report([left, display('right', 1920)]);
  projectors.enterFullScreen(windowId, 2);
  studio.sent.length = 0;
  report(change.displays);
  const orders = [
    ['desktop-order', windowId, 'setFullScreen', [false]],
    ['desktop-order', windowId, 'placeByHand', [bounds]],
  ];
  expect(studio.sent.filter(([, window]) => window === windowId)).toEqual(
    change.leaves ? orders : [],
  );
});
