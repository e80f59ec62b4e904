import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll } from 'vitest';

const root = mkdtempSync(join(tmpdir(), 'tarvo-test-'));
// What a test has started may still write there.
afterAll(() => rmSync(root, { recursive: true, force: true, maxRetries: 5 }));

/** An empty folder that lasts as long as the tests of the file. */
export const makeFolder = () => mkdtempSync(join(root, 'folder-'));
