import type { ReactNode } from 'react';
import styles from './options.module.css';

export type OptionValue = string | number | boolean | null;

export interface ListOption<T extends OptionValue = OptionValue> {
  label: string;
  value: T;
  description?: string;
  /** An address or a small view. */
  image?: ReactNode;
  /** The label before it was translated. */
  originalLabel?: string;
  /** An icon's class. */
  icon?: string;
}

/** Options that are their own labels. */
export const toOptions = <const T extends string>(values: readonly T[]): ListOption<T>[] =>
  values.map(value => ({ label: value, value }));

/** How a list draws its options. */
export interface OptionLooks<T extends OptionValue> {
  hasImage?: boolean;
  /** In the open list. */
  imageSize?: { width: number; height: number };
  /** For the chosen option. */
  labelRender?: (option: ListOption<T>) => ReactNode;
  optionRender?: (option: ListOption<T>) => ReactNode;
}

const smallImage = { width: 15, height: 15 };

function withImage({ image, label }: ListOption, size = smallImage) {
  return (
    <span className={styles.withImage}>
      {image && typeof image === 'string' ? (
        <img src={image} alt="" style={size} />
      ) : (
        <span className={styles.place} style={{ minWidth: size.width, minHeight: size.height }}>
          {image}
        </span>
      )}
      {label}
    </span>
  );
}

/** An option as the select control takes it. */
export function renderOption<T extends OptionValue>(
  option: ListOption<T>,
  position: number,
  { name, hasImage, imageSize, labelRender, optionRender }: OptionLooks<T> & { name?: string },
) {
  const { label } = option;
  return {
    ...option,
    key: `${position}-${option.value}`,
    // The control knows no null, and takes it for "nothing chosen".
    value: toControlValue(option.value),
    labelrender: labelRender?.(option) ?? (hasImage ? withImage(option) : label),
    entry: optionRender?.(option) ?? (hasImage ? withImage(option, imageSize) : label),
    'data-option-list': name,
    'data-option-label': option.originalLabel ?? label,
    'data-option-value': option.value,
  };
}

export type RenderedOption<T extends OptionValue> = ReturnType<typeof renderOption<T>>;

const noValue = '\0none';

export const toControlValue = (value: OptionValue) => (value ?? noValue) as string | number;

export const fromControlValue = <T extends OptionValue>(value: unknown) =>
  (value === noValue ? null : value) as T;
