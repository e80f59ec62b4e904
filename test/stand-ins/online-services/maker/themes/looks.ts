/*
 * Holds the six looks as data, each with a function that paints its landscape. Those functions
 * share a few helpers that draw discs, stars and rows of hills on a canvas of the size given here.
 * They expect the sky to be painted already and cover it from back to front, so the order of their
 * calls decides what hides what. The irregular places and sizes come from a pure function of a
 * number, hence a look gives the same shapes each time.
 */
import type { SKRSContext2D as Context } from '@napi-rs/canvas';

export const size = { width: 1280, height: 720 };
const { width, height } = size;

export interface Look {
  id: number;
  name: string;
  /** The name of its archive. */
  file: string;
  /** At the top and at the bottom. */
  sky: [string, string];
  /**
   * Also colours the bar below a title, so it matters even to a look whose draw ignores it.
   */
  accent: string;
  /** What lies over the sky. It leaves the top left corner free, where tests look. */
  draw(context: Context, accent: string): void;
}

function disc(context: Context, x: number, y: number, radius: number, fill: string) {
  context.fillStyle = fill;
  context.beginPath();
  context.arc(x, y, radius, 0, 2 * Math.PI);
  context.fill();
}

/** Fills what lies below a line. */
function land(context: Context, fill: string, heightAt: (x: number) => number) {
  context.fillStyle = fill;
  context.beginPath();
  // The outline starts in the bottom left corner, follows the line in steps of 4 pixels and ends
  // in the bottom right corner; fill closes it. As y grows downwards, a smaller height means
  // higher land.
  context.moveTo(0, height);
  for (let x = 0; x <= width; x += 4) context.lineTo(x, heightAt(x));
  context.lineTo(width, height);
  context.fill();
}

const hills = (context: Context, fills: string[], length: number, wave = Math.sin) =>
  fills.forEach((fill, row) => {
    // Each row lies lower and is flatter than the one it partly covers: with a sine, row 0 swings
    // by 50 around 500 and row 2 by 30 around 630. The shift of 2.1 keeps the crests of the rows
    // apart.
    land(context, fill, x => 500 + row * 65 + (50 - row * 10) * wave(x / length + row * 2.1));
  });

/** From 0 to 1, and the same at every run. */
const scatter = (number: number) => Math.abs(Math.sin(number * 91.7) * 4375.85) % 1;

function stars(context: Context) {
  for (let star = 1; star < 90; star++) {
    // No centre lies left of x = 80, which keeps the corner free.
    const [x, y] = [80 + scatter(star) * 1200, scatter(star + 0.5) * 460];
    disc(context, x, y, 1 + scatter(-star) * 1.6, '#ffffffb0');
  }
}

export const looks: Look[] = [
  {
    id: 1289,
    name: 'Low Tide',
    file: 'c5f35e1',
    sky: ['#0b4f6c', '#7fe0d6'],
    accent: '#fff3b0',
    draw(context, accent) {
      disc(context, 1060, 150, 70, accent);
      hills(context, ['#1b9aaa', '#11768f', '#0a5270'], 70);
    },
  },
  {
    id: 1445,
    name: 'Pine Ridge',
    file: 'fdb4d16',
    sky: ['#12372a', '#8fc79a'],
    accent: '#e6f7c8',
    // The arcsine of a sine is a zigzag, which gives straight slopes and sharp peaks. It reaches
    // about 1.57 instead of 1, so the first row swings by some 79 pixels.
    draw: context =>
      hills(context, ['#3f8760', '#28654a', '#143d2e'], 60, x => Math.asin(Math.sin(x))),
  },
  {
    id: 2183,
    name: 'Afterglow',
    file: '8164789',
    sky: ['#2b1464', '#ff8a6b'],
    accent: '#ffd166',
    draw(context, accent) {
      stars(context);
      // Painted before the hills, so that they hide its lower part.
      disc(context, 1040, 500, 130, accent);
      hills(context, ['#a3407c', '#64246f', '#2b1450'], 190);
    },
  },
  {
    id: 3010,
    name: 'Night Shift',
    file: '30a5873',
    sky: ['#0a1030', '#31458f'],
    accent: '#80f5d2',
    draw(context) {
      stars(context);
      disc(context, 1090, 130, 52, '#eef2ff');
      for (const [row, fill] of ['#1d2a63', '#0b1235'].entries()) {
        // Rounding down keeps one height for 64 pixels, which makes flat blocks. The first row has
        // its tops between 440 and 570, the second between 550 and 680; row * 40 gives the second
        // other numbers to scatter.
        land(context, fill, x => 440 + row * 110 + 130 * scatter(Math.floor(x / 64) + row * 40));
      }
    },
  },
  {
    id: 3287,
    name: 'Dune Run',
    file: 'de716b6',
    sky: ['#b4432b', '#ffd08a'],
    accent: '#fff4dc',
    draw(context, accent) {
      disc(context, 220, 430, 96, accent);
      hills(context, ['#e08a45', '#bf6230', '#83391f'], 260);
    },
  },
  {
    id: 3872,
    name: 'Bubblegum',
    file: '249fcfe',
    sky: ['#d6338a', '#7a6bff'],
    accent: '#b8fff2',
    draw(context) {
      for (let bubble = 1; bubble < 26; bubble++) {
        // Centres start at y = 200 and radii stay below 110, so nothing reaches above y = 90.
        const [x, y] = [scatter(bubble) * width, 200 + scatter(bubble + 0.5) * 520];
        disc(context, x, y, 20 + scatter(-bubble) * 90, '#ffffff22');
      }
    },
  },
];
