/*
 * Bundles the bench page with `app-services` resolved to the registry beside this config.
 */
import { join } from 'node:path';
import { defineConfig } from 'vite';
import { pageGuards } from '../../page-guards.mjs';

export default defineConfig({
  resolve: { alias: { 'app-services': join(import.meta.dirname, 'registry.ts') } },
  plugins: [pageGuards()],
  // Services are named by their classes.
  build: { minify: false },
});
