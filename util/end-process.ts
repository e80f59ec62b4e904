import { sleep } from './time';

/** An exit would wait for every thread, also for one that asks a share whose server is gone. */
export function endAtOnce() {
  process.on('exit', () => process.kill(process.pid, 'SIGKILL'));
  process.exit();
}

const unanswered = () =>
  process.getActiveResourcesInfo().some(name => /^(FSReq|GetAddrInfo)/.test(name));

/** For who is asked how it has ended: with the exit code, unless something hangs. */
export async function endProcess() {
  for (let look = 0; look < 10 && unanswered(); look++) await sleep(100);
  if (unanswered()) endAtOnce();
  process.exit();
}
