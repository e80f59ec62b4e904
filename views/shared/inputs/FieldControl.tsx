import { Form as KitForm } from 'antd';
import {
  type AriaAttributes,
  cloneElement,
  isValidElement,
  type ReactNode,
  type Ref,
  useEffect,
  useImperativeHandle,
} from 'react';
import { useFormContext } from './Form';

/** Puts an edit into the form, which then checks the rules of its row. */
export type RecordEdit = (value: unknown) => void;

interface FieldControlProps extends AriaAttributes {
  field: string;
  recordEdit: Ref<RecordEdit | undefined>;
  children: ReactNode;
  /** The form gives these, and what ties a control to its label and messages. */
  value?: unknown;
  onChange?: RecordEdit;
  id?: string;
}

/**
 * Stands between a row and its control. A form would dictate the control's value; here it only
 * checks what the input records, and the input decides what is shown.
 */
export function FieldControl(props: FieldControlProps) {
  const { field, recordEdit, children, value: _, onChange, ...ties } = props;
  useImperativeHandle(recordEdit, () => onChange);

  const reports = useFormContext()?.reports;
  const messages = KitForm.Item.useStatus().errors.join('\n');
  useEffect(() => {
    if (!messages) return;
    reports?.validated(field, messages.split('\n'));
    return () => reports?.validated(field, []);
  }, [reports, field, messages]);

  return isValidElement<object>(children)
    ? cloneElement(children, { ...ties, ...children.props })
    : children;
}
