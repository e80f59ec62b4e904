import { execFile } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { Compositor } from './compositor';

/** A compositor for tests, compiled anew. */
export async function createTestCompositor(threadCount = 4): Promise<Compositor> {
  return new Compositor(await compileCompositor(), threadCount);
}

export async function compileCompositor(): Promise<WebAssembly.Module> {
  const folder = mkdtempSync(join(tmpdir(), 'compositor-'));
  const file = join(folder, 'compositor.wasm');
  try {
    await promisify(execFile)(process.execPath, ['scripts/build-compositor.mjs', file]);
    return new WebAssembly.Module(readFileSync(file));
  } finally {
    rmSync(folder, { recursive: true });
  }
}
