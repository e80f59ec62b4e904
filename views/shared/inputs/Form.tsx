import { type FormInstance, type FormProps, Form as KitForm } from 'antd';
import { createContext, type ReactNode, useContext, useMemo } from 'react';

export type FormLayout = 'horizontal' | 'vertical' | 'inline';

interface FormContextValue {
  layout: FormLayout;
  /** Values by input id; shared by the forms inside this one. */
  controlForm: FormInstance;
}

const FormContext = createContext<FormContextValue | null>(null);

/** The nearest form, or nothing outside of one. */
export const useFormContext = () => useContext(FormContext);

/** Sets values and validates from outside: pass it to `Form`. */
export const useForm = () => KitForm.useForm()[0];

// For rules without a message of their own.
const validateMessages = {
  // biome-ignore-start lint/suspicious/noTemplateCurlyInString: the form fills these placeholders
  required: '${label} is required',
  types: { number: '${label} is not a valid number' },
  string: { max: '${label} cannot be more than ${max} characters' },
  number: { range: '${label} must be between ${min} and ${max}' },
  // biome-ignore-end lint/suspicious/noTemplateCurlyInString: the form fills these placeholders
};

interface Props extends Omit<FormProps, 'children'> {
  children?: ReactNode;
}

/** Holds inputs. A form inside another is a part of it, with a layout of its own. */
export function Form({ name, layout = 'horizontal', form, children, ...kitProps }: Props) {
  const outer = useFormContext();
  const [ownForm] = KitForm.useForm(form);
  const controlForm = outer?.controlForm ?? ownForm;
  const context = useMemo(() => ({ layout, controlForm }), [layout, controlForm]);
  const content = <FormContext.Provider value={context}>{children}</FormContext.Provider>;
  const data = { 'data-role': 'form', 'data-name': name };

  if (outer) return <div {...data}>{content}</div>;
  return (
    <KitForm
      {...data}
      name={name}
      layout={layout}
      validateMessages={validateMessages}
      {...kitProps}
      form={controlForm}
    >
      {content}
    </KitForm>
  );
}
