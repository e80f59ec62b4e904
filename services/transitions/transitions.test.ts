import { type Studio, startStudio } from 'services/scenes/studio.fixture';
import { beforeAll, expect, test } from 'vitest';
import { anyScene, chooseTransition, ETransitionType, type TransitionsState } from './records';

let studio: Studio;

beforeAll(async () => {
  studio = await startStudio();
});

const transition = (id: string) => ({ id, name: id, type: ETransitionType.Cut, duration: 300 });
const connect = (fromSceneId: string, toSceneId: string, transitionId: string) => ({
  id: `${fromSceneId}-${toSceneId}`,
  ...{ fromSceneId, toSceneId, transitionId },
});

const connected: TransitionsState = {
  transitions: ['default', 'exact', 'to', 'from'].map(transition),
  connections: [
    connect('A', 'B', 'exact'),
    connect(anyScene, 'B', 'to'),
    connect('A', anyScene, 'from'),
    connect(anyScene, 'D', 'gone'),
    connect(anyScene, anyScene, 'exact'),
  ],
  defaultTransitionId: 'default',
  studioMode: false,
  liveSourceIds: [],
};

test.each([
  ['A', 'B', 'exact'],
  ['C', 'B', 'to'],
  ['A', 'C', 'from'],
  ['C', 'E', 'default'],
  ['A', 'D', 'default'],
  [null, 'B', 'to'],
])('from %s to %s leads "%s"', (from, to, expected) => {
  expect(chooseTransition(connected, from, to)?.id).toBe(expected);
});

test('a connection leads between scenes that exist, by a transition that exists', () => {
  const { transitions, scene } = studio;
  const { id } = transitions.createTransition(ETransitionType.Fade, 'Fade');
  const ends = { fromSceneId: scene.id, toSceneId: anyScene, transitionId: id };
  const made = transitions.addConnection(scene.id, anyScene, id);
  expect(made).toMatchObject(ends);
  for (const field of ['fromSceneId', 'toSceneId', 'transitionId'] as const) {
    const wrong = { ...ends, [field]: 'gone' };
    const add = () =>
      transitions.addConnection(wrong.fromSceneId, wrong.toSceneId, wrong.transitionId);
    expect(add).toThrow('with the id "gone"');
    const update = () => transitions.updateConnection(made.id, { [field]: 'gone' });
    expect(update).toThrow('with the id "gone"');
  }
  expect(() => transitions.updateConnection('gone', ends)).toThrow('no connection');
  expect(transitions.state.connections).toEqual([made]);
  transitions.deleteConnection(made.id);
  transitions.deleteTransition(id);
});

test('each scene comes onto the program by its transition', () => {
  const { obs, scenes, transitions, scene: first } = studio;
  const program = () => obs.Global.outputObjectOn(0)!;
  // The first one is there at once.
  expect(program()).toMatchObject({
    id: 'cut_transition',
    shownObject: first.getObsScene().sceneInput,
  });
  expect(transitions.state.transitions).toMatchObject([
    { name: 'Global Transition', duration: 300 },
  ]);

  const fade = transitions.createTransition(ETransitionType.Fade, 'Fade', { duration: 5 });
  const second = scenes.createScene('Second');
  const connection = transitions.addConnection(first.id, second.id, fade.id);
  transitions.addConnection(first.id, second.id, fade.id, 'later');
  expect(transitions.views.isConnectionRedundant('later')).toBe(true);
  expect(transitions.views.isConnectionRedundant(connection.id)).toBe(false);
  second.makeActive();
  expect(program().name).toBe(fade.id);
  expect(program().shownObject?.name).toBe(first.id);

  transitions.changeTransitionType(fade.id, ETransitionType.Swipe);
  first.makeActive();
  transitions.deleteTransition(fade.id);
  second.makeActive();
  expect(program().name).toBe(transitions.getDefaultTransition()!.id);

  const source = studio.sources.createSource('Block', 'color_source')!;
  transitions.inspectSource(source.sourceId);
  expect(program().name).toBe(source.sourceId);
  transitions.cancelInspectSource();
  expect(program().shownObject?.name).toBe(second.id);

  transitions.deleteAllTransitions();
  expect(transitions.state.defaultTransitionId).toBeNull();
  first.makeActive();
  expect(transitions.state.transitions).toHaveLength(1);
  transitions.shutdown();
  expect(program()).toBeNull();
});
