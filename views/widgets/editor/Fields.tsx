import dayjs from 'dayjs';
import { $t } from 'services/i18n';
import type { WidgetField, WidgetFields } from 'services/widgets/input-metadata';
import { DateInput, FormField, type InputProps } from 'views/shared/inputs';
import styles from './editor.module.css';
import type { Path } from './paths';
import { useWidgetSettings } from './widget-settings';

/** Its value is a text such as "2031-05-17". */
const DayInput = ({ value, onChange, label, name, required }: InputProps<string>) => (
  <DateInput
    {...{ value, label, name, required }}
    onChange={day => onChange?.(dayjs(day).format('YYYY-MM-DD'))}
  />
);

const inputs = { day: DayInput };

const numericKinds = ['number', 'slider', 'fontSize', 'spamSecurity'];

/** The working copy makes the pause, so no input holds an edit back. */
const extrasByKind = (): Record<string, WidgetField | undefined> => ({
  color: { debounce: 0 },
  text: { uncontrolled: false },
  textarea: { uncontrolled: false },
  number: { uncontrolled: false, fullWidth: true },
  slider: { min: 0, max: 100, hasNumberInput: true, slimNumberInput: true },
  checkbox: { className: styles.check },
  switch: { layout: 'horizontal', className: styles.check },
  fontFamily: { tooltip: $t('font_family_tooltip') },
});

interface InputOfProps {
  field: WidgetField;
  name: string;
  value: unknown;
  onChange: (value: unknown) => void;
}

/** A number that the server keeps as a text, such as "32px", goes back in that form. */
export function InputOf({ field, name, value, onChange }: InputOfProps) {
  const { type = '', tooltip } = field;
  const metadata = {
    ...extrasByKind()[type],
    ...field,
    ...(tooltip && {
      tooltip: { title: tooltip, styles: { container: { whiteSpace: 'pre-line' } } },
    }),
    // A switch that stands before its label has no place for a help mark.
    ...(type === 'switch' && tooltip && { layout: undefined, className: undefined }),
  };
  if (!numericKinds.includes(type) || typeof value !== 'string')
    return <FormField {...{ metadata, inputs, name, onChange }} value={value ?? undefined} />;
  const [, digits, unit] = value.match(/^(-?[\d.]+)(px|)$/) ?? [];
  return (
    <FormField
      {...{ metadata, name }}
      value={digits ? Number(digits) : undefined}
      onChange={number => onChange(digits ? `${number}${unit}` : number)}
    />
  );
}

/** The input for one of the settings. */
export function Field({ field, path }: { field: WidgetField; path: Path }) {
  const { read, write } = useWidgetSettings();
  const name = path.join('.');
  return (
    <InputOf {...{ field, name }} value={read(...path)} onChange={value => write(path, value)} />
  );
}

/** Keys of the metadata: a list where the settings have the same keys, else each with its setting, as "text.size". */
export type Rows = string[] | Record<string, string>;

interface FieldsProps {
  metadata: WidgetFields;
  rows: Rows;
  /** Where the settings of all rows lie. */
  below?: Path;
}

export function Fields({ metadata, rows, below = [] }: FieldsProps) {
  const entries = Array.isArray(rows) ? rows.map(key => [key, key]) : Object.entries(rows);
  return entries.map(([key, setting]) => (
    <Field key={key} field={metadata[key]} path={[...below, ...setting.split('.')]} />
  ));
}

/** Inputs that a service names with their settings. */
export const KeyedFields = ({ type, fields }: { type: string; fields?: { key: string }[] }) =>
  fields?.map(({ key, ...field }) => <Field key={key} field={{ type, ...field }} path={[key]} />);

export const Heading = ({ text }: { text: string }) => <h4 className={styles.heading}>{text}</h4>;
