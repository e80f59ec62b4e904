import type { Settings } from 'obs-api';
import { $t } from 'services/i18n';
import { isRecord } from 'util/records';
import { isWidgetType, type WidgetType } from './widgets-data';

/** What a ".widget" file holds. Position and scale are divided by the horizontal canvas's size. */
export interface WidgetFileRecord {
  settings: Settings;
  name: string;
  type: WidgetType;
  x: number;
  y: number;
  scaleX: number;
  scaleY: number;
}

/** Far beyond any canvas, and still a number when it is multiplied by the size of one. */
const isPlace = (value: unknown) => typeof value === 'number' && Math.abs(value) < 1e6;

/** Files come from anywhere. */
export function checkWidgetFile(record: unknown): asserts record is WidgetFileRecord {
  if (!isRecord(record) || typeof record.name !== 'string' || !isRecord(record.settings)) {
    throw new Error($t('The file holds no widget.'));
  }
  if (!isWidgetType(record.type)) throw new Error($t('The kind of this widget is not known.'));
  if (![record.x, record.y, record.scaleX, record.scaleY].every(isPlace)) {
    throw new Error($t('The position or the size of this widget is not a number.'));
  }
}

/** A file never decides what the source shows: the manager fills in the user's own page. */
export function withoutPage({ local_file: _, ...settings }: Settings): Settings {
  return { ...settings, url: '', is_local_file: false };
}
