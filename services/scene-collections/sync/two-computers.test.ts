import type { Fault } from 'test/stand-ins/online-services';
import { randomNumbers, seed } from 'util/random-numbers.fixture';
import { sleep } from 'util/time';
import { expect, test } from 'vitest';
import { type Computer, calls, contentsOnServer, startComputer, startServer } from './sync.fixture';

const rounds = 15;
const stepsInRound = 12;

const failures: Fault[] = ['hang-up', 'html', 'cut', 401, 500];
const toDownload = (data: unknown) => ({
  scene_collections: Array.from({ length: 200 }, (_, id) => ({
    id,
    name: 'Rubbish',
    data,
    last_updated_at: '2999-01-01T00:00:00.000Z',
  })),
});
const troubles: [string | RegExp, Fault][] = [
  ...Object.values(calls).flatMap(call =>
    failures.map((fault): [string | RegExp, Fault] => [call, fault]),
  ),
  ...[{ data: [] }, { data: [] }, { data: [] }, { data: [{}] }, { data: 'none' }, {}, null].map(
    (body): [string, Fault] => [calls.list, { body }],
  ),
  ...[{}, toDownload(''), toDownload('{"scenes":3}'), toDownload(7)].map(
    (body): [string, Fault] => [calls.download, { body }],
  ),
  [calls.create, { body: {} }],
];

/** Each edit gives the scene a name of its own. */
test(`an edit gives way only to one that was made on top of it (seed ${seed})`, {
  timeout: 180_000,
}, async () => {
  console.info(`The seed is ${seed}`);
  const random = randomNumbers(seed);
  const pick = <T>(choices: T[]) => choices[Math.floor(random() * choices.length)];
  const online = await startServer();
  const computers = [await startComputer(online), await startComputer(online)];
  /** Neither edited nor deleted since by anybody who had them. */
  const latest = new Set<string>();
  const story: string[] = [];
  let count = 0;

  async function edit(computer: Computer) {
    const name = `Edit ${++count}`;
    const [before] = computer.sceneNames();
    computer.edit(name);
    latest.delete(before);
    latest.add(name);
    story.push(`  ${name} of ${before}`);
    await computer.collections.save();
  }

  const steps: Record<string, (computer: Computer) => Promise<unknown>> = {
    edit,
    'edit again': edit,
    pass: computer => computer.sync(),
    create: ({ collections }) => collections.create(),
    switch: ({ collections }) => collections.load(pick(collections.collections).id),
    async delete(computer) {
      latest.delete(computer.sceneNames()[0]);
      await computer.collections.delete();
    },
    async 'edit during silence'(computer) {
      const { arrived, release } = online.hold(
        pick([calls.list, calls.download, calls.create, calls.update]),
      );
      const pass = computer.sync();
      await Promise.race([arrived, pass]);
      await edit(computer);
      release();
      await pass;
    },
  };

  for (let round = 0; round < rounds; round++) {
    for (let step = 0; step < stepsInRound; step++) {
      const [number, name] = [pick([0, 1]), pick(Object.keys(steps))];
      const trouble = random() < 0.6 ? pick(troubles) : undefined;
      story.push(
        `${number}: ${name} ${trouble ? `${trouble[0]} ${JSON.stringify(trouble[1]).slice(0, 60)}` : ''}`,
      );
      const end = trouble && online.fail(...trouble, pick([1, Infinity]));
      await steps[name](computers[number]);
      await computers[number].rest();
      end?.();
      // Of two changes in one millisecond none is the later.
      await sleep(5);
    }

    for (const computer of [...computers, ...computers]) await computer.sync();
    const onServer = contentsOnServer(online);
    const message = `Seed ${seed}, after:\n${story.slice(-60).join('\n')}`;
    expect(onServer, message).toEqual(expect.arrayContaining([...latest]));
    const edited = (names: string[]) => names.filter(name => name !== 'Scene');
    for (const computer of computers) {
      expect(edited(await computer.contents()), message).toEqual(edited(onServer));
      const others = computer.messages().filter(text => !text.includes('Both are kept'));
      expect(others, message).toEqual([]);
    }
  }
});
