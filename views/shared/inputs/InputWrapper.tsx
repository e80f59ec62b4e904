import { type FormItemProps, Form as KitForm } from 'antd';
import type { ReactNode, Ref } from 'react';
import { withoutGaps } from 'util/records';
import { FieldControl, type RecordEdit } from './FieldControl';
import { type FormLayout, useFormContext } from './Form';
import { HelpMark } from './HelpMark';

export interface InputWrapperProps
  extends Pick<
    FormItemProps,
    | 'className'
    | 'style'
    | 'label'
    | 'extra'
    | 'labelCol'
    | 'wrapperCol'
    | 'rules'
    | 'initialValue'
    | 'tooltip'
    | 'hidden'
    | 'colon'
  > {
  name?: string;
  layout?: FormLayout;
  /** Only the control: no label, note or message. */
  nowrap?: boolean;
  nolabel?: boolean;
  /** From `useInput`. */
  recordEdit?: Ref<RecordEdit | undefined>;
  children?: ReactNode;
}

/** Widths of label and control on a grid of 24 columns. */
export const layoutPresets = {
  horizontal: { layout: 'horizontal', labelCol: { span: 8 }, wrapperCol: { span: 16 } },
  vertical: { layout: 'vertical', labelCol: { span: 24 }, wrapperCol: { span: 24 } },
  inline: {},
} satisfies Record<FormLayout, FormItemProps>;

/** A labelled row of a form, around an input or a group of controls. */
export function InputWrapper(props: InputWrapperProps) {
  const { layout, nowrap, nolabel, label, tooltip, name, recordEdit, children, ...row } = props;
  const form = useFormContext();
  if (nowrap) return children;
  // A blank keeps the column of the label.
  const text = label ?? ' ';
  // The kit's own mark answers only to the mouse.
  const heading = tooltip ? (
    <>
      {text}
      <HelpMark tooltip={tooltip} />
    </>
  ) : (
    text
  );
  const field = form ? name : undefined;
  return (
    <KitForm.Item
      colon={false}
      {...layoutPresets[layout ?? form?.layout ?? 'inline']}
      {...withoutGaps(row)}
      name={field}
      data-role="input-wrapper"
      label={nolabel ? undefined : heading}
      messageVariables={typeof label === 'string' ? { label } : undefined}
    >
      {field && recordEdit ? (
        <FieldControl field={field} recordEdit={recordEdit}>
          {children}
        </FieldControl>
      ) : (
        children
      )}
    </KitForm.Item>
  );
}
