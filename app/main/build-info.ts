import { readFileSync } from 'node:fs';
import { cpus, freemem, release, totalmem } from 'node:os';
import { join } from 'node:path';
import { humanFileSize } from 'util/file-size';

export const productName = 'Quillmarch Rirevur';

interface Manifest {
  name: string;
  version: string;
  env?: unknown;
}

/** What every process and window learns of the build, as variables of the environment. */
export function publishManifest(applicationFolder: string, environment: NodeJS.ProcessEnv) {
  const text = readFileSync(join(applicationFolder, 'package.json'), 'utf8');
  const { name, version, env }: Manifest = JSON.parse(text);
  if (env === 'production') environment.BUILD_MODE = 'production';
  if (name === 'tarvo-client-preview') environment.TARVO_PREVIEW = 'true';
  if (name === 'tarvo-client-ipc') environment.TARVO_IPC = 'true';
  environment.TARVO_VERSION = version;
}

/** "preview" for 1.18.0-preview.3, "latest" for a release. */
export const releaseChannelOf = (version: string) =>
  /^[^-+]*-([^.+]+)/.exec(version)?.[1] ?? 'latest';

/** The first lines of each run in the log. */
export function banner(version: string): string[] {
  const line = '='.repeat(33);
  const processors = cpus();
  return [
    line,
    productName,
    `Version: ${version}`,
    `OS: ${process.platform} ${release()}`,
    `Arch: ${process.arch}`,
    `CPU: ${processors[0]?.model}`,
    `Cores: ${processors.length}`,
    `Memory: ${humanFileSize(totalmem(), false)}`,
    `Free: ${humanFileSize(freemem(), false)}`,
    line,
  ];
}
