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
 * A folder on a share whose server is gone: no question about what is in it is ever answered. One that would
 * stop this whole process fails instead, and is noted in `blocking`.
 */
export function makeSilentFolder() {
  const folder = makeFolder();
  const asked: string[] = [];
  const blocking: string[] = [];
  const restores: (() => void)[] = [];
  const replace = (module: object, answer: (name: string) => unknown) => {
    const functions = module as Functions;
    for (const [name, real] of Object.entries(functions)) {
      if (typeof real !== 'function' || /^[A-Z_]/.test(name)) continue;
      restores.push(() => {
        functions[name] = real;
      });
      functions[name] = function (this: unknown, ...args) {
        const isInside = args.some(arg => typeof arg === 'string' && arg.startsWith(folder));
        return isInside ? answer(name) : real.apply(this, args);
      };
    }
  };
  replace(promises, name => {
    asked.push(name);
    return new Promise(() => {});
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
  return { folder, asked, blocking };
}
