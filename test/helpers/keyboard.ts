import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { keyNames } from 'shell/client/keys';
import { reply, XServer } from 'util/desktop/x-server';
import type { TestInput } from 'x11';
import type { PrivateDisplay } from './display';

/** Commands of `xdotool`, such as "keydown ctrl key v": they arrive as from a real keyboard. */
export async function sendInput({ environment }: PrivateDisplay, commands: string) {
  await promisify(execFile)('xdotool', commands.split(' '), { env: environment });
}

/** Takes the whole keyboard, as games do. `pressed` collects the keys that it gets. */
export async function grabKeyboard(display: PrivateDisplay) {
  const server = await XServer.connect(display.name, () => {});
  const pressed: (string | undefined)[] = [];
  server.onEvent(({ name, keycode }) => {
    if (name === 'KeyPress') pressed.push(keyNames.get(keycode));
  });
  const asynchronous = 1;
  const refusal = await reply<number>(done =>
    server.client.GrabKeyboard(server.root, false, 0, asynchronous, asynchronous, done),
  );
  if (refusal) throw new Error(`The keyboard could not be grabbed (${refusal})`);
  return { pressed, release: () => server.client.close() };
}

/** For measurements: a key goes down and up at once, without the start of a program before it. */
export async function connectKeyboard(display: PrivateDisplay) {
  const { client, root } = await XServer.connect(display.name, () => {});
  const input = await reply<TestInput>(done => client.require('xtest', done));
  return {
    press(key: string) {
      const [code] = [...keyNames].find(([, name]) => name === key)!;
      for (const type of [input.KeyPress, input.KeyRelease])
        input.FakeInput(type, code, 0, root, 0, 0);
    },
    release: () => client.close(),
  };
}
