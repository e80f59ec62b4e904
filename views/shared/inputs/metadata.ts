import type { ReactNode } from 'react';
import { createFieldBuilders } from 'util/field-builders';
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

const { builderOf, builders } = createFieldBuilders<FieldMetadata>();

/** Records for `FormFactory`; they can also be spread onto an input. */
export const metadata = {
  ...builders,
  /** The value and its bounds are milliseconds. */
  seconds: builderOf({
    type: 'slider',
    step: 1000,
    tipFormatter: (time: number) => `${time / 1000}s`,
  }),
};
