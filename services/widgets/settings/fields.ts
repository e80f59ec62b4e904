import { $t } from 'services/i18n';
import { metadata, type WidgetField } from '../input-metadata';

// Short forms of the inputs that most screens consist of.
export const color = (title: string) => metadata.color({ title });
export const toggle = (title: string) => metadata.toggle({ title });
export const number = (title: string) => metadata.number({ title });
export const wholeNumber = (title: string) => metadata.number({ title, isInteger: true });
export const slider = (title: string, min: number, max: number, more?: WidgetField): WidgetField =>
  metadata.slider({ title, min, max, ...more });
export const font = (title = $t('Font')) => metadata.fontFamily({ title });
export const fontSize = () => metadata.fontSize({ title: $t('Font Size') });
export const fontWeight = (title = $t('Font Weight'), min = 300) =>
  slider(title, min, 900, { interval: 100 });
export const textSize = (title: string) => slider(title, 12, 48, { interval: 2 });

/** An input with the key of the setting that it edits. */
export interface KeyedField {
  key: string;
  title: string;
  tooltip?: string;
  isInteger?: boolean;
}

export const keyed = (titles: Record<string, string>, more?: Partial<KeyedField>): KeyedField[] =>
  Object.entries(titles).map(([key, title]) => ({ key, title, ...more }));
