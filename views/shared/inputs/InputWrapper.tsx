import { type FormItemProps, Form as KitForm } from 'antd';
import type { ReactNode } from 'react';
import { withoutGaps } from 'util/records';
import { type FormLayout, useFormContext } from './Form';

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
    | 'name'
    | 'initialValue'
    | 'tooltip'
    | 'hidden'
  > {
  layout?: FormLayout;
  /** Only the control: no label, note or message. */
  nowrap?: boolean;
  nolabel?: boolean;
  children?: ReactNode;
}

/** Widths of label and control on a grid of 24 columns. */
const columns = {
  horizontal: { labelCol: { span: 8 }, wrapperCol: { span: 16 } },
  vertical: { labelCol: { span: 24 }, wrapperCol: { span: 24 } },
  inline: {},
};

/** A labelled row of a form, around an input or a group of controls. */
export function InputWrapper({
  layout,
  nowrap,
  nolabel,
  label,
  children,
  ...row
}: InputWrapperProps) {
  const form = useFormContext();
  if (nowrap) return children;
  return (
    <KitForm.Item
      colon={false}
      {...columns[layout ?? form?.layout ?? 'inline']}
      {...withoutGaps(row)}
      data-role="input-wrapper"
      // A blank keeps the column of the label.
      label={nolabel ? undefined : (label ?? ' ')}
    >
      {children}
    </KitForm.Item>
  );
}
