import { readFile } from 'node:fs/promises';
import { connectWorker } from 'shell/client/worker';

/** Says back what it hears, in the order in which it hears it. */
const { ipc, record } = await connectWorker();
ipc.on('say', (text: string) => {
  ipc.send('said', text);
  ipc.send('too much for a text', 1n);
  ipc.send('said', `${text} again`);
});
ipc.on('ask', async () => {
  const answers = await Promise.allSettled([ipc.invoke('double', 21), ipc.invoke('fail')]);
  ipc.send(
    'answers',
    answers.map(answer => ('value' in answer ? answer.value : answer.reason.message)),
  );
});
ipc.on('read', (path: string) => {
  void readFile(path);
  ipc.send('reads');
});
ipc.send('started', record);
