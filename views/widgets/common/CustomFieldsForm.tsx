import { isRecord } from 'util/records';
import { type FieldMetadata, FormField, metadata } from 'views/shared/inputs';
import type { CustomFieldRecord, CustomFields } from './custom-code';

// The user writes the records by hand: any member can be anything.
const toNumber = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : undefined);

function describe({ type, min, max, steps, options }: CustomFieldRecord): FieldMetadata {
  switch (type) {
    case 'colorpicker':
      return metadata.color();
    case 'slider':
      return metadata.slider({
        min: toNumber(min),
        max: toNumber(max),
        step: toNumber(steps) || undefined,
        debounce: 500,
      });
    case 'textfield':
      return metadata.text();
    case 'dropdown':
      return metadata.list({
        options: Object.entries(options ?? {}).map(([value, text]) => ({
          value,
          label: String(text),
        })),
      });
    case 'sound-input':
      return metadata.sound();
    case 'image-input':
      return metadata.mediaGallery();
    default:
      return {};
  }
}

interface CustomFieldProps {
  name: string;
  field: CustomFieldRecord;
  onChange: (value: unknown) => void;
}

function CustomField({ name, field, onChange }: CustomFieldProps) {
  const value = field.type === 'slider' ? toNumber(field.value) : String(field.value ?? '');
  const label = String(field.label ?? name);
  return <FormField metadata={{ ...describe(field), label }} {...{ name, value, onChange }} />;
}

interface CustomFieldsFormProps {
  fields: CustomFields;
  onChange: (name: string, value: unknown) => void;
}

export const CustomFieldsForm = ({ fields, onChange }: CustomFieldsFormProps) =>
  Object.entries(fields)
    .filter(([, field]) => isRecord(field))
    .map(([name, field]) => (
      <CustomField key={name} {...{ name, field }} onChange={value => onChange(name, value)} />
    ));
