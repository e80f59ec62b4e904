// Plays gst-launch-1.0. Each screen of the desktop is a file beside this one, named like its node.
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';

const command = process.argv.slice(2).join(' ');
const [, node] = /path=(\d+)/.exec(command);
const [, pattern] = /location=(\S+)/.exec(command);
const [, most] = /max-files=(\d+)/.exec(command);
const readScreen = () =>
  JSON.parse(readFileSync(join(dirname(process.argv[1]), `${node}.json`), 'utf8'));

const { width, height } = readScreen();
const caps = `video/x-raw, format=(string)BGRx, width=(int)${width}, height=(int)${height}`;
console.log(`/GstPipeline:pipeline0/GstMultiFileSink:multifilesink0.GstPad:sink: caps = ${caps}`);

for (let count = 0; ; count++) {
  // The file is read anew on every turn, so a still screen holds back the next frame, and its
  // number, until the file changes.
  while (readScreen().isStill) await sleep(30);
  const screen = readScreen();
  // Four bytes a pixel, then the filler: width 3 with filler 4 makes rows of 16 bytes.
  const row = Buffer.alloc(screen.width * 4 + (screen.filler ?? 0));
  for (let x = 0; x < screen.width; x++) row.writeUInt32LE(screen.colour, x * 4);
  const name = pattern.replace('%d', count);
  writeFileSync(name, Buffer.concat(Array(screen.height).fill(row)));
  // With max-files=5, writing frame 7 removes frame 2. For the first frames the number is negative
  // and no such file exists, which force lets pass.
  rmSync(pattern.replace('%d', count - Number(most)), { force: true });
  const details = `filename=(string)${name}, index=(int)${count}`;
  // Comes after the file is written, so whoever reads this line can open it.
  console.log(`Got message #${count} from element "multifilesink0": GstMultiFileSink, ${details};`);
  await sleep(30);
}
