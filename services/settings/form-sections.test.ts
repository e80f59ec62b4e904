import { expect, test } from 'vitest';
import { findSettingValue, findValidListValue, type ObsFormSection } from './form-sections';

const options = [
  { value: 'a', description: 'A' },
  { value: 'b', description: 'B' },
];
const list = { name: 'list', description: '', enabled: true, visible: true, options };
const sections: ObsFormSection[] = [
  { nameSubCategory: 'Chosen', parameters: [{ ...list, value: 'b' }] },
  { nameSubCategory: 'Unset', parameters: [list] },
  { nameSubCategory: 'Gone', parameters: [{ ...list, value: 'c' }] },
];

test.each([
  { section: 'Chosen', value: 'b', validValue: 'b' },
  { section: 'Unset', value: 'a', validValue: 'a' },
  { section: 'Gone', value: 'c', validValue: 'a' },
  { section: 'Missing', value: undefined, validValue: undefined },
])('$section: the list stands at $value, of what is offered at $validValue', expected => {
  expect(findSettingValue(sections, expected.section, 'list')).toBe(expected.value);
  expect(findValidListValue(sections, expected.section, 'list')).toBe(expected.validValue);
});
