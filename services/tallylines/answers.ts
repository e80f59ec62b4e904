import { isRecord } from 'util/records';
import {
  type TallylineDefinitions,
  type TallylineOutput,
  type TallylineSettings,
  toYouTubeName,
} from './records';
import type { TallylineTrain } from './trains';

/** What is neither a text nor a number shows as nothing. */
export function readOutput(answer: unknown): TallylineOutput {
  if (!isRecord(answer) || !isRecord(answer.data)) throw new Error('It has no texts');
  const toText = (value: unknown) =>
    typeof value === 'string' || Number.isFinite(value) ? String(value) : '';
  return Object.fromEntries(Object.entries(answer.data).map(([name, it]) => [name, toText(it)]));
}

export function readSettings(answer: unknown) {
  if (!isRecord(answer)) throw new Error('It has no settings');
  return answer as Record<string, TallylineSettings>;
}

export function readItems(message: unknown) {
  if (!Array.isArray(message) || message.length === 0 || !message.every(isRecord)) {
    throw new Error('It has no list of items');
  }
  return message;
}

function readCategory(category: unknown, toName = (name: string) => name) {
  if (!isRecord(category) || !Array.isArray(category.files)) return null;
  const files = category.files
    .filter(file => isRecord(file) && typeof file.name === 'string')
    .map(file => ({ ...file, name: toName(file.name), label: String(file.label ?? file.name) }));
  return { ...category, label: String(category.label ?? ''), files };
}

/**
 * The service only names the trains of a platform: each becomes a category of its statistics. On YouTube it
 * calls others by the names that they have elsewhere, which their texts and settings haven't.
 */
export function formatDefinitions(answer: unknown, trains: TallylineTrain[], platform: string) {
  const { trains_combos, ...others } = isRecord(answer) ? answer : ({} as Record<string, unknown>);
  const offered = readCategory(trains_combos);
  if (!offered) throw new Error('It names no trains');
  const definitions: TallylineDefinitions = {};
  for (const [key, value] of Object.entries(others)) {
    const category = readCategory(value, platform === 'youtube' ? toYouTubeName : undefined);
    if (category) definitions[key] = category;
    else console.warn(`Tallylines: "${key}" is no category`);
  }
  for (const { name, label } of offered.files) {
    const train = trains.find(({ setting }) => setting === name);
    if (train) definitions[name] = { label, files: train.files };
  }
  return definitions;
}
