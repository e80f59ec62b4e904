/** Turns the sources into what is in dist/. `build.mjs` runs it in a process of its own. */
import { fileURLToPath } from 'node:url';
import { createBuilder } from 'vite';

const configFile = fileURLToPath(new URL('../vite.config.mjs', import.meta.url));
const builder = await createBuilder({ configFile });
await builder.buildApp();
