/**
 * Takes the engine process's place in tests. It notes what it is told in "told.jsonl" of the user-data
 * folder, one message a line, and answers as the real one does, without any picture or sound.
 */
import { spawn } from 'node:child_process';
import { appendFileSync, existsSync } from 'node:fs';
import { join } from 'node:path';

let folder = '';
const note = message => appendFileSync(join(folder, 'told.jsonl'), `${JSON.stringify(message)}\n`);
// Nobody may listen any more. Without a callback that would end this process, and it could note nothing.
const tell = report => process.send(report, () => {});
/** Waits for somebody who says nothing. */
const command = spawn('sleep', ['600'], { stdio: 'ignore' });
const signal = (info, signal) =>
  tell({ report: 'output', info: { ...info, signal, code: 0, error: '' } });

process.on('disconnect', () => {
  note({ closed: process.pid });
  command.kill();
  process.exit();
});

process.once('message', start => {
  folder = start.userDataFolder;
  note({ pid: process.pid, secret: start.secret, command: command.pid });
  if (existsSync(join(folder, 'refuse'))) {
    tell({ report: 'failed', code: -2, message: 'refused for the test' });
    return;
  }
  const microphone = { id: 'usb', description: 'Microphone' };
  tell({
    report: 'devices',
    devices: { inputAudio: [microphone], outputAudio: [], video: [] },
  });
  tell({ report: 'ready', previewPort: process.pid });

  process.on('message', ({ changes }) => {
    note(changes);
    for (const change of changes) answer(change);
  });
});

function answer(change) {
  if (change.op === 'put-source' && change.state.type === 'image_source')
    tell({ report: 'sizes', sizes: [{ handle: change.handle, width: 64, height: 48 }] });
  if (change.op === 'put-source' && change.state.towards)
    tell({ report: 'transition-stopped', handle: change.handle, run: change.state.towards.run });
  if (change.op === 'start-output') signal({ type: change.start.output }, 'start');
  if (change.op === 'stop-output') signal({ type: change.output }, 'stop');
}
