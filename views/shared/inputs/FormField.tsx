import type { ComponentType } from 'react';
import { withoutGaps } from 'util/records';
import { AutocompleteInput } from './AutocompleteInput';
import { BoolButtonInput, type BoolButtonInputProps } from './BoolButtonInput';
import { CheckboxGroup } from './CheckboxGroup';
import { CheckboxInput } from './CheckboxInput';
import { ColorInput } from './color/ColorInput';
import { FontFamilyInput } from './FontFamilyInput';
import { InputWrapper } from './InputWrapper';
import { ListInput } from './ListInput';
import { AudioUrlInput, MediaUrlInput } from './media/MediaUrlInput';
import type { FieldMetadata } from './metadata';
import { NumberInput } from './NumberInput';
import { SectionedMultiselectInput } from './SectionedMultiselectInput';
import { SliderInput, type SliderInputProps } from './SliderInput';
import { SwitchInput } from './SwitchInput';
import { TextAreaInput } from './TextAreaInput';
import { TextInput } from './TextInput';
import { TimerInput } from './timer/TimerInput';
import { AnimationInput } from './widgets/AnimationInput';
import { FrequencyInput } from './widgets/FrequencyInput';
import { SpamSecurityInput } from './widgets/SpamSecurityInput';

/** Inputs by the `type` of their metadata. */
export type InputKinds = Record<string, ComponentType<never>>;

function BoolButtonRow({ label, tooltip, extra, ...button }: BoolButtonInputProps) {
  return (
    <InputWrapper {...{ label, tooltip, extra }}>
      <BoolButtonInput aria-label={typeof label === 'string' ? label : undefined} {...button} />
    </InputWrapper>
  );
}

export const componentTable: InputKinds = {
  animation: AnimationInput,
  any: () => null,
  autocomplete: AutocompleteInput,
  bool: BoolButtonRow,
  checkbox: CheckboxInput,
  checkboxGroup: CheckboxGroup,
  color: ColorInput,
  fontFamily: FontFamilyInput,
  // Unlike `FontSizeInput` it keeps to the field's own bounds.
  fontSize: (props: SliderInputProps) => <SliderInput min={8} max={80} hasNumberInput {...props} />,
  frequency: FrequencyInput,
  list: ListInput,
  mediaGallery: MediaUrlInput,
  number: NumberInput,
  numberList: ListInput,
  sectionedMultiselect: SectionedMultiselectInput,
  slider: SliderInput,
  sound: AudioUrlInput,
  spamSecurity: SpamSecurityInput,
  switch: SwitchInput,
  text: TextInput,
  textArea: TextAreaInput,
  textarea: TextAreaInput,
  timer: TimerInput,
  toggle: SwitchInput,
};

interface FormFieldProps<T> {
  metadata: FieldMetadata;
  name?: string;
  value?: T;
  onChange?: (value: T) => void;
  /** Kinds of the caller's own. */
  inputs?: InputKinds;
}

/** The input that the metadata name. */
export function FormField<T>({ metadata, inputs, ...binding }: FormFieldProps<T>) {
  const { type, title, description, interval, displayed: _, ...options } = metadata;
  if (!type) return null;
  const Input = (inputs?.[type] ?? componentTable[type]) as ComponentType<object> | undefined;
  if (!Input) throw new Error(`Component "${type}" not found.`);
  return (
    <Input
      {...withoutGaps({ label: title, extra: description, step: interval })}
      {...options}
      {...binding}
    />
  );
}
