import { connectPage } from 'shell/client/page';

/** Tests do the rest from outside, through what they find here. */
const { ipc, record } = connectPage();
ipc.send('started');
const early = ipc.sendSync('early');
const heard: unknown[] = [];
ipc.on('news', (...args: unknown[]) => heard.push(args));
ipc.on('closeWindow', () => heard.push('closeWindow'));
Object.assign(globalThis, { ipc, record, early, heard });
document.getElementById('name')!.textContent = location.search;
ipc.send('ready');
