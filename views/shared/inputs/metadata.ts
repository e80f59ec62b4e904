import type { ReactNode } from 'react';
import type { InputProps } from './use-input';

/** Describes one field of a form. What is not named here goes to its input as it is. */
export interface FieldMetadata extends Omit<InputProps<never>, 'value'> {
  /** The kind of input; without one nothing is drawn. */
  type?: string;
  /** Fields that follow this one, or the boxes of a "checkboxGroup". */
  children?: Record<string, FieldMetadata>;
  /** A child is drawn only while this is true. */
  displayed?: boolean;
  min?: number;
  /** Other names for `label`, the note under the input, and `step`. */
  title?: ReactNode;
  description?: ReactNode;
  interval?: number;
  [inputProperty: string]: unknown;
}

const builderOf =
  <Preset extends FieldMetadata>(preset: Preset) =>
  <Options extends FieldMetadata = Record<never, never>>(options?: Options) =>
    ({ ...preset, ...options }) as unknown as Omit<Preset, keyof Options> & Options;

/** Records for `FormFactory`; they can also be spread onto an input. */
export const metadata = {
  text: builderOf({ type: 'text' }),
  textarea: builderOf({ type: 'textarea' }),
  textArea: builderOf({ type: 'textarea' }),
  number: builderOf({ type: 'number' }),
  slider: builderOf({ type: 'slider' }),
  /** The value and its bounds are milliseconds. */
  seconds: builderOf({
    type: 'slider',
    step: 1000,
    tipFormatter: (time: number) => `${time / 1000}s`,
  }),
  switch: builderOf({ type: 'switch' }),
  toggle: builderOf({ type: 'switch' }),
  bool: builderOf({ type: 'checkbox' }),
  list: builderOf({ type: 'list' }),
  color: builderOf({ type: 'color' }),
  fontFamily: builderOf({ type: 'fontFamily' }),
  fontSize: builderOf({ type: 'fontSize' }),
  mediaGallery: builderOf({ type: 'mediaGallery' }),
  sound: builderOf({ type: 'sound' }),
  timer: builderOf({ type: 'timer' }),
  /** For a field that no input draws. */
  any: builderOf({ type: 'any' }),
};
