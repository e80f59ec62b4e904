import { Button } from 'antd';
import { Fragment, type ReactNode } from 'react';
import { $t } from 'services/i18n';
import { useDebounce } from 'views/hooks/timing';
import { ButtonGroup } from 'views/shared/ButtonGroup';
import { Form, type FormProps, isFormValid, useForm, useFormContext } from './Form';
import { FormField, type InputKinds } from './FormField';
import type { FieldMetadata } from './metadata';

interface FormFactoryProps {
  /** The fields by their keys, in the order of drawing. */
  metadata: Record<string, FieldMetadata>;
  /** By the same keys, those of children among them. */
  values: object;
  /** Gives the change function of one field. */
  onChange: (key: string) => (value: never) => void;
  name?: string;
  formOptions?: FormProps;
  inputs?: InputKinds;
  /** Gives the form a "Save" button, which calls this when all fields are valid. */
  onSubmit?: () => void;
  onCancel?: () => void;
}

const validationDelay = 500;

/** A whole form from the description of its fields. */
export function FormFactory(props: FormFactoryProps) {
  const { metadata, onChange, inputs, onSubmit, onCancel } = props;
  const values = props.values as Record<string, never>;
  const form = useForm();
  // A rule may look at other fields than its own.
  const validateSoon = useDebounce(validationDelay, () => void isFormValid(form));

  function drawField([key, { children = {}, ...field }]: [string, FieldMetadata]): ReactNode {
    if (!field.type) return null;
    if (field.type === 'checkboxGroup') {
      const group = { ...field, children, values };
      return (
        <FormField key={key} name={key} metadata={group} onChange={field.onChange ?? onChange} />
      );
    }
    return (
      <Fragment key={key}>
        <FormField
          name={key}
          metadata={field}
          inputs={inputs}
          value={values[key]}
          onChange={field.onChange ?? onChange(key)}
        />
        {Object.entries(children)
          .filter(([, child]) => child.displayed)
          .map(drawField)}
      </Fragment>
    );
  }

  return (
    <Form {...props.formOptions} name={props.name} form={form} onValuesChange={validateSoon}>
      {Object.entries(metadata).map(drawField)}
      {onSubmit && (
        <ButtonGroup>
          {onCancel && <Button onClick={onCancel}>{$t('Cancel')}</Button>}
          <SaveButton onSubmit={onSubmit} />
        </ButtonGroup>
      )}
    </Form>
  );
}

/** Asks the form that it stands in, which may be an outer one. */
function SaveButton({ onSubmit }: { onSubmit: () => void }) {
  const { controlForm } = useFormContext()!;
  return (
    <Button type="primary" onClick={async () => (await isFormValid(controlForm)) && onSubmit()}>
      {$t('Save')}
    </Button>
  );
}
