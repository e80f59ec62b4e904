import { Flex, Tag } from 'antd';
import {
  CheckboxInput,
  CodeInput,
  DateInput,
  FileInput,
  ImageInput,
  InputWrapper,
  ListInput,
  MediaUrlInput,
  NumberInput,
  SliderInput,
  SwitchInput,
  TagsInput,
  TextAreaInput,
  TextInput,
} from 'views/shared/inputs';
import { Example } from './Example';
import { colorOptions, useExampleValues } from './gallery-module';

const optionsWithEmpty = [
  { value: '', label: 'Please Select the option' },
  { value: 'foo', label: 'Foo' },
  { value: 'bar', label: 'Bar' },
];

/** The inputs of one kind share a field, so each shows what another reports. */
export function InputExamples() {
  const { bind, sharedProps: shared } = useExampleValues({
    textVal: '',
    textAreaVal: '',
    switcherVal: false,
    checkboxVal: false,
    numberVal: 0,
    sliderVal: 5,
    imageVal: '',
    galleryImage: '',
    saveFilePathVal: '',
    scriptVal: "alert('Hello World!');",
    dateVal: undefined as Date | undefined,
    listVal: 1,
    listVal2: '',
    tagsVal: [1, 2, 3],
  });
  const text = { ...shared, ...bind.textVal };
  const textArea = { ...shared, ...bind.textAreaVal };
  const list = { ...shared, ...bind.listVal, options: colorOptions };
  const tags = { ...shared, ...bind.tagsVal, options: colorOptions };
  const switcher = { ...shared, ...bind.switcherVal };
  const slider = { ...bind.sliderVal, min: 0, max: 10 };

  return (
    <>
      <Example title="TextInput">
        <TextInput label="Uncontrolled" {...text} />
        <TextInput
          label="Controlled"
          uncontrolled={false}
          placeholder={shared.placeholder}
          {...bind.textVal}
        />
        <TextInput label="Debounced" debounce={500} {...text} />
        <TextInput label="Read Only" readOnly {...text} />
        <TextInput label="Password" isPassword {...text} />
        <TextInput label="With addons" addonBefore="https://" addonAfter=".com" {...text} />
      </Example>
      <Example title="Number Input">
        <NumberInput label="Basic" {...shared} {...bind.numberVal} />
        <NumberInput label="Min = 0, Max = 10" min={0} max={10} {...shared} {...bind.numberVal} />
      </Example>
      <Example title="Textarea Input">
        <TextAreaInput label="Basic" {...textArea} />
        <TextAreaInput label="Show Count" showCount maxLength={50} {...textArea} />
        <TextAreaInput label="Auto Size" autoSize {...textArea} />
      </Example>
      <Example title="List Input">
        <ListInput label="Basic" {...list} />
        <ListInput label="With search" showSearch {...list} />
        <ListInput label="Allow Clear" allowClear {...list} />
        <ListInput label="Custom Empty" options={optionsWithEmpty} {...shared} {...bind.listVal2} />
      </Example>
      <Example title="Tags Input">
        <TagsInput label="Basic" {...tags} />
        <TagsInput
          label="Custom Tag Render"
          tagRender={({ closable, onClose }, { label }) => (
            <Tag
              {...{ closable, onClose }}
              color={label.toLowerCase()}
              style={{ marginInlineEnd: 4 }}
            >
              {label}
            </Tag>
          )}
          {...tags}
        />
        <TagsInput
          label="Custom Option Render"
          optionRender={({ value, label }) => (
            <Flex gap={8} style={{ color: label }}>
              <span>{value}</span>
              <span>{label}</span>
            </Flex>
          )}
          {...tags}
        />
      </Example>
      <Example title="SwitchInput">
        <SwitchInput label="Default" {...switcher} />
        <SwitchInput label="Debounced" debounce={500} {...switcher} />
        <SwitchInput label="Disabled" {...switcher} disabled />
        <SwitchInput
          label="With text"
          checkedChildren="Enabled"
          unCheckedChildren="Disabled"
          {...switcher}
        />
        <InputWrapper>
          <SwitchInput
            label="With check mark"
            layout="horizontal"
            checkmark
            {...switcher}
            size="small"
          />
        </InputWrapper>
      </Example>
      <Example title="Checkbox Input">
        <InputWrapper label="Checkbox Group">
          <CheckboxInput label="Default" {...shared} {...bind.checkboxVal} />
          <CheckboxInput label="Debounced" debounce={500} {...shared} {...bind.checkboxVal} />
        </InputWrapper>
      </Example>
      <Example title="Slider Input">
        <SliderInput label="Basic" hasNumberInput {...shared} {...slider} />
        <SliderInput label="Without Number Input" hasNumberInput={false} {...slider} />
        <SliderInput label="Debounced" debounce={300} {...shared} {...slider} />
      </Example>
      <Example title="Date Input">
        <DateInput label="Default" {...shared} {...bind.dateVal} />
      </Example>
      <Example title="Image Input">
        <ImageInput label="Basic" maxFileSize={3_000_000} {...shared} {...bind.imageVal} />
      </Example>
      <Example title="File Input">
        <FileInput label="Save As" save {...shared} {...bind.saveFilePathVal} />
      </Example>
      <Example title="Media Gallery">
        <MediaUrlInput label="Image" {...shared} {...bind.galleryImage} />
      </Example>
      <Example title="Code Input">
        <CodeInput label="JavaScript" lang="js" autoFocus={false} {...shared} {...bind.scriptVal} />
      </Example>
    </>
  );
}
