import { createFieldBuilders } from 'util/field-builders';

/** The kinds of input that only widgets need. */
export enum EWInput {
  animation = 'animation',
  frequency = 'frequency',
  sectionedMultiselect = 'sectionedMultiselect',
  numberList = 'numberList',
  spamSecurity = 'spamSecurity',
}

export interface WidgetOption<Value = string> {
  label: string;
  value: Value;
  description?: string;
}

/** Describes an input as the views' kit takes it. It is plain data, which goes from window to window. */
export interface WidgetField {
  type?: string;
  title?: string;
  tooltip?: string;
  description?: string;
  min?: number;
  max?: number;
  interval?: number;
  [inputProperty: string]: unknown;
}

export type WidgetFields = Record<string, WidgetField>;

const { builderOf, builders } = createFieldBuilders<WidgetField>();

export const metadata = {
  ...builders,
  animation: builderOf({ type: EWInput.animation }),
  frequency: builderOf({ type: EWInput.frequency }),
  sectionedMultiselect: builderOf({ type: EWInput.sectionedMultiselect }),
  numberList: builderOf({ type: EWInput.numberList }),
  spamSecurity: builderOf({ type: EWInput.spamSecurity }),
};

/** From the labels by value. */
export const optionsOf = (labels: Record<string, string>): WidgetOption[] =>
  Object.entries(labels).map(([value, label]) => ({ label, value }));
