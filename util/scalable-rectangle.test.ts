import { describe, expect, test } from 'vitest';
import { itemCorners } from './item-geometry';
import { Rect } from './rect';
import { AnchorPoint, CenteringAxis, ScalableRectangle } from './scalable-rectangle';

const canvas = { x: 0, y: 0, width: 1920, height: 1080 };
const crop = { top: 10, right: 20, bottom: 30, left: 40 };
const source = { x: 300, y: 200, width: 200, height: 100 };

const orientations = [
  { name: 'upright', scaleX: 2, scaleY: 3, rotation: 0 },
  { name: 'mirrored', scaleX: -2, scaleY: 3, rotation: 0 },
  { name: 'a quarter turn', scaleX: 2, scaleY: 3, rotation: 90 },
  { name: 'three quarter turns, mirrored', scaleX: 2, scaleY: -3, rotation: 270 },
  { name: 'tilted', scaleX: -2, scaleY: 3, rotation: 100 },
];

/** What the engine draws of it. */
function covered(rectangle: ScalableRectangle) {
  const corners = itemCorners(rectangle, rectangle);
  const xs = corners.map(({ x }) => x);
  const ys = corners.map(({ y }) => y);
  const [x, y] = [Math.min(...xs), Math.min(...ys)];
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y };
}

const near = (area: object) =>
  Object.fromEntries(Object.entries(area).map(([key, value]) => [key, expect.closeTo(value, 6)]));

describe.each(orientations)('$name', ({ scaleX, scaleY, rotation }) => {
  const create = () => new ScalableRectangle({ ...source, scaleX, scaleY, rotation, crop });

  test('the normalised form is the covered area, and the way back leads to the same item', () => {
    const rectangle = create();
    const area = covered(rectangle);
    rectangle.normalized(() => {
      const { x, y, scaledWidth: width, scaledHeight: height } = rectangle;
      expect({ x, y, width, height }).toEqual(near(area));
      expect(Math.min(rectangle.scaleX, rectangle.scaleY)).toBeGreaterThan(0);
    });
    expect(rectangle).toMatchObject({
      ...create(),
      x: expect.closeTo(300, 9),
      y: expect.closeTo(200, 9),
    });
  });

  test('an anchor stays while the size changes around it', () => {
    const rectangle = create();
    const { x, y, width, height } = covered(rectangle);
    rectangle.withAnchor(AnchorPoint.SouthEast, () => {
      rectangle.scaleX *= 2;
      rectangle.scaleY *= 2;
    });
    expect(covered(rectangle)).toEqual(
      near({ x: x - width, y: y - height, width: width * 2, height: height * 2 }),
    );
  });

  test('what is cropped as seen is cropped there', () => {
    const rectangle = create();
    const { x, y, height } = covered(rectangle);
    rectangle.withAnchor(AnchorPoint.NorthWest, () => {
      rectangle.crop.right += 10;
    });
    const after = covered(rectangle);
    expect(after).toMatchObject(near({ x, y }));
    if (rotation % 90 === 0) expect(after.height).toBeCloseTo(height);
  });

  test('flips within its area, fits and centres', () => {
    const rectangle = create();
    const area = covered(rectangle);
    const [first] = itemCorners(rectangle, rectangle);
    rectangle.flipX();
    expect(covered(rectangle)).toEqual(near(area));
    if (rotation % 90 === 0) {
      const [flipped] = itemCorners(rectangle, rectangle);
      expect(flipped).toEqual(near({ x: 2 * area.x + area.width - first.x, y: first.y }));
    }

    rectangle.fitTo(canvas);
    const fitted = covered(rectangle);
    expect(Math.abs(rectangle.scaleX)).toBeCloseTo(Math.abs(rectangle.scaleY));
    expect(Math.max(fitted.width / 1920, fitted.height / 1080)).toBeCloseTo(1);
    expect(fitted.x + fitted.width / 2).toBeCloseTo(960);
    expect(fitted.y + fitted.height / 2).toBeCloseTo(540);

    rectangle.stretchAcross(canvas);
    if (rotation % 90 === 0) expect(covered(rectangle)).toEqual(near(canvas));
    else expect(covered(rectangle).height).toBeLessThanOrEqual(1080.001);

    rectangle.y = 7;
    const { y } = covered(rectangle);
    rectangle.centerOn({ ...canvas, x: 100 }, CenteringAxis.X);
    expect(covered(rectangle).y).toBeCloseTo(y);
    expect(covered(rectangle).x + covered(rectangle).width / 2).toBeCloseTo(1060);
  });
});

test('a source without a size yet keeps its scale', () => {
  const rectangle = new ScalableRectangle({ x: 5, y: 5, width: 0, height: 0, scaleX: 3 });
  rectangle.fitTo(canvas);
  rectangle.stretchAcross(canvas);
  expect(rectangle).toMatchObject({ x: 5, y: 5, scaleX: 3, scaleY: 1 });
  expect(
    new Rect({ x: 5, y: 5, width: 0, height: 10 }).getOriginFromOffset({ x: 9, y: 10 }),
  ).toEqual({ x: 0, y: 0.5 });
});
