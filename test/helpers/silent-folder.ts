import fs from 'node:fs';
import promises from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import threads from 'node:worker_threads';
import { onTestFinished } from 'vitest';
import { makeFolder } from './folder';

type Functions = Record<string, (...args: unknown[]) => unknown>;

/** Makes every look into the folder hang, in the thread that takes it. */
const hangIn = (folder: string) => `{
  const fs = require('node:fs');
  for (const [name, real] of Object.entries(fs)) {
    if (typeof real !== 'function') continue;
    fs[name] = (...args) => {
      if (String(args[0]).startsWith('${folder}')) Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0);
      return real(...args);
    };
  }
};`;

/**
 * A folder on a share whose server is gone: no question about what is in it is answered before `comeBack`. One
 * that would stop this whole process fails instead, and is noted in `blocking`.
 */
export function makeSilentFolder() {
  const folder = makeFolder();
  const asked: string[] = [];
  const blocking: string[] = [];
  const restores: (() => void)[] = [];
  let isAway = true;
  const unanswered: (() => void)[] = [];
  const replace = (module: object, answer: (name: string, ask: () => unknown) => unknown) => {
    const functions = module as Functions;
    for (const [name, real] of Object.entries(functions)) {
      if (typeof real !== 'function' || /^[A-Z_]/.test(name)) continue;
      restores.push(() => {
        functions[name] = real;
      });
      functions[name] = function (this: unknown, ...args) {
        const isInside = args.some(arg => typeof arg === 'string' && arg.startsWith(folder));
        const ask = () => real.apply(this, args);
        return isAway && isInside ? answer(name, ask) : ask();
      };
    }
  };
  replace(promises, (name, ask) => {
    asked.push(name);
    return new Promise(resolve => unanswered.push(() => resolve(ask())));
  });
  replace(fs, name => {
    if (!name.endsWith('Sync')) return asked.push(name);
    blocking.push(name);
    throw new Error(`${name} would never return`);
  });
  const { Worker } = threads;
  threads.Worker = class extends Worker {
    constructor(source: string, options: threads.WorkerOptions) {
      super(options.eval ? hangIn(folder) + source : source, options);
    }
  };
  syncBuiltinESMExports();
  onTestFinished(() => {
    for (const restore of restores) restore();
    threads.Worker = Worker;
    syncBuiltinESMExports();
  });
  const goAway = () => {
    isAway = true;
  };
  const comeBack = () => {
    isAway = false;
    for (const answer of unanswered.splice(0)) answer();
  };
  return { folder, asked, blocking, goAway, comeBack };
}
