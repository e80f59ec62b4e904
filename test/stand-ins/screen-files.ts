import { copyFileSync, renameSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { makeFolder } from 'test/helpers/folder';

interface ScreenLook {
  width: number;
  height: number;
  colour: number;
  /** Bytes after each row. */
  filler?: number;
  /** Nothing moves, so no picture is sent. */
  isStill?: boolean;
}

/** Screens as the desktop's portal gives them, without PipeWire: a script plays GStreamer. */
export class ScreenFiles {
  private readonly folder = makeFolder();

  constructor() {
    const player = join(this.folder, 'player.mjs');
    copyFileSync(new URL('./gst-launch.mjs', import.meta.url), player);
    const starter = `#!/bin/sh\nexec '${process.execPath}' '${player}' "$@"\n`;
    writeFileSync(join(this.folder, 'gst-launch-1.0'), starter, { mode: 0o755 });
  }

  /** To be added to the environment of what shall see them. */
  get environment() {
    return { PATH: this.folder + delimiter + process.env.PATH };
  }

  set(node: number, look: ScreenLook) {
    const file = join(this.folder, `${node}.json`);
    // The player reads it all the time, and ends over half a file.
    writeFileSync(`${file}.new`, JSON.stringify(look));
    renameSync(`${file}.new`, file);
  }
}
