import type { ModalFuncProps } from 'antd';
import { renderToStaticMarkup } from 'react-dom/server';
import { startStudio } from 'services/scenes/studio.fixture';
import { expect, test, vi } from 'vitest';

const asked = vi.fn(async (_question: ModalFuncProps) => false);
vi.mock('./modals', () => ({ confirmAsync: asked }));

const offer = { title: 'Why', text: 'Because.' };

test.each([
  { name: 'with one canvas', isDual: false, given: undefined, named: ['Notes', 'Chat'] },
  { name: 'with two canvases', isDual: true, given: undefined, named: ['Tall', 'Notes', 'Chat'] },
  { name: 'before the second one', isDual: false, given: offer, named: ['Tall', 'Notes', 'Chat'] },
])('what only the recording shows is named once, and nothing else: $name', async row => {
  const { scene, scenes, dualOutput } = await startStudio();
  const { confirmWithoutSelectiveRecording: confirm } = await import('./selective-recording');
  dualOutput.state.dualOutputMode = row.isDual;
  const add = (name: string, options = {}) =>
    scene.createAndAddSource(name, 'color_source', {}, options);
  add('Everywhere');
  asked.mockClear();
  expect(await confirm(row.given)).toBe(row.given === undefined);
  expect(asked).toHaveBeenCalledTimes(row.given ? 1 : 0);

  const other = scenes.createScene('Other');
  const [chat, notes] = [add('Chat'), add('Notes')];
  const items = [add('Hidden'), chat, notes, other.addSource(notes.sourceId)];
  for (const item of [...items, add('Tall', { display: 'vertical' })]) item.setStreamVisible(false);
  items[0].setVisibility(false);
  asked.mockClear();
  expect(await confirm(row.given)).toBe(false);
  expect(asked).toHaveBeenCalledOnce();
  const [{ content }] = asked.mock.calls[0];
  const texts = [...renderToStaticMarkup(content).matchAll(/<li>(.*?)<\/li>/g)];
  expect(texts.map(([, text]) => text)).toEqual(row.named);
});
