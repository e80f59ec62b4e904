import { createSwitchField } from 'services/settings/form-fields';
import { expect, test } from 'vitest';
import { findTab, listTabs } from './output-tabs';

const section = (nameSubCategory: string, ...rows: string[]) => ({
  nameSubCategory,
  parameters: rows.map(row => ({ ...createSwitchField(row, row, false), visible: row !== 'CRF' })),
});

const sections = [
  section('Untitled', 'Output Mode'),
  section('Streaming', 'Encoder', 'CRF'),
  section('Recording', 'Encoder', 'Recording Path'),
  section('Audio - Track 1', 'Name'),
  section('Audio - Track 2', 'Name'),
  section('Replay Buffer', 'Maximum Replay Time (Seconds)'),
];

test('all tracks share the third tab', () => {
  expect(listTabs(sections)).toEqual(['Streaming', 'Recording', 'Audio', 'Replay Buffer']);
  expect(listTabs(sections.slice(0, 2))).toEqual(['Streaming', 'Audio']);
});

test.each([
  { searched: 'PATH', current: 'Streaming', shown: 'Recording' },
  { searched: 'track 2', current: 'Streaming', shown: 'Audio' },
  { searched: 'time (sec', current: 'Streaming', shown: 'Replay Buffer' },
  { searched: 'encoder', current: 'Recording', shown: 'Recording' },
  { searched: 'crf', current: 'Audio', shown: 'Audio' },
  { searched: 'mode', current: 'Audio', shown: 'Audio' },
  { searched: '', current: 'Audio', shown: 'Audio' },
])('a search for "$searched" on $current shows $shown', ({ searched, current, shown }) => {
  expect(findTab(sections, searched, current)).toBe(shown);
});
