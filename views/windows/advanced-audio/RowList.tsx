import type { ObsFormField } from 'services/settings/form-fields';
import { ListInput } from 'views/shared/inputs';
import type { OptionValue } from 'views/shared/inputs/options';

interface RowListProps {
  row: ObsFormField;
  label: string;
  onChange: (value: OptionValue) => void;
}

/** The choices of a row of the engine. */
export function RowList({ row, label, onChange }: RowListProps) {
  const options = row.options?.map(({ description, value }) => ({
    label: description,
    value: value as OptionValue,
  }));
  return (
    <ListInput
      {...{ label, options, onChange }}
      name={row.name}
      value={row.value as OptionValue}
      disabled={!row.enabled}
    />
  );
}
