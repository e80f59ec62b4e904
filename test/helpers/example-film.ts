import { expect } from 'vitest';
import { inspectFilm, readPicture } from './film';

/** The file plays, and shows the example scene at a third of its size. Gives its length. */
export async function expectExampleScene(path: string) {
  const film = await inspectFilm(path);
  expect(film, path).toMatchObject({ codecs: ['h264', 'aac'], size: [640, 360] });
  const colorAt = await readPicture(path, 0.5);
  const isNear = (x: number, y: number, color: number[]) =>
    colorAt(x, y).every((value, channel) => Math.abs(value - color[channel]) < 12);
  expect(isNear(130, 130, [42, 70, 112]), `the background in ${path}`).toBe(true);
  expect(isNear(340, 312, [22, 41, 62]), `the card in ${path}`).toBe(true);
  return film.length;
}
