/** Compiles the compositor's inner loops to WebAssembly. */
import { mkdirSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import asc from 'assemblyscript/asc';

const root = fileURLToPath(new URL('..', import.meta.url));

export async function buildCompositor(outputFile = join(root, 'dist/engine/compositor.wasm')) {
  mkdirSync(dirname(outputFile), { recursive: true });
  const { error, stderr } = await asc.main([
    'engine/process/compositor/compositor.as.ts',
    ...['--baseDir', root, '--outFile', outputFile],
    ...['--runtime', 'stub', '--noAssert', '-O3'],
    ...['--enable', 'simd', '--enable', 'threads'],
    // The size that memory.ts gives it: a shared memory must state the same most.
    ...['--importMemory', '--sharedMemory', '--initialMemory', '1024', '--maximumMemory', '65536'],
  ]);
  if (error) throw new Error(`The compositor does not compile: ${error.message}\n${stderr}`);
}

if (process.argv[1] === fileURLToPath(import.meta.url)) await buildCompositor(process.argv[2]);
