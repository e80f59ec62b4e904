import type { KeyBinding } from 'services/hotkeys/records';
import {
  AudioUrlInput,
  AutocompleteInput,
  BoolButtonInput,
  CardInput,
  ColorInput,
  FontFamilyInput,
  FontSizeInput,
  FontWeightInput,
  FormFactory,
  InputWrapper,
  metadata,
  RadioInput,
  TimeInput,
  TimerInput,
  toOptions,
} from 'views/shared/inputs';
import { HotkeyBinding } from 'views/shared/inputs/HotkeyBinding';
import { Example } from './Example';
import { colorOptions, useExampleValues } from './gallery-module';

const alignments = ['left', 'center', 'right'].map(value => ({
  value,
  label: value,
  icon: `icon-text-align-${value}`,
}));
const cards = alignments.map(({ value, icon }) => ({ value, label: icon }));

export function MoreInputExamples() {
  const {
    bind,
    layout,
    showChange,
    sharedProps: shared,
  } = useExampleValues({
    alignVal: 'left',
    boolButtonVal: false,
    cityVal: '',
    colorVal: '#80f5d2',
    rgbaVal: { r: 255, g: 0, b: 0, a: 0.5 },
    timeVal: new Date(2030, 0, 15, 9, 15).getTime(),
    timerVal: 3725,
    soundVal: '',
    fontVal: 'Roboto',
    fontSizeVal: 24,
    fontWeightVal: 400,
    hotkeyVal: null as KeyBinding | null,
    factoryVal: { color: 1, hasDelay: false, delay: 2000, follows: true, raids: false },
  });
  const align = { ...shared, ...bind.alignVal };
  const factory = bind.factoryVal;
  const fields = {
    color: metadata.list({ label: 'Color', options: colorOptions }),
    hasDelay: metadata.switch({
      label: 'Hide after a while',
      children: {
        delay: metadata.seconds({
          label: 'Delay',
          min: 0,
          max: 10_000,
          displayed: factory.value.hasDelay,
        }),
      },
    }),
    events: {
      type: 'checkboxGroup',
      label: 'Events',
      children: {
        follows: metadata.bool({ label: 'Follows' }),
        raids: metadata.bool({ label: 'Raids' }),
      },
    },
  };

  return (
    <>
      <Example title="Choices">
        <RadioInput label="Radios" options={alignments} {...align} />
        <RadioInput label="Buttons" buttons options={alignments} {...align} />
        <RadioInput label="Icons" icons options={alignments} {...align} />
        <CardInput label="Cards" isIcons options={cards} {...align} />
        <InputWrapper label="Bool Button">
          <BoolButtonInput aria-label="Bool Button" {...shared} {...bind.boolButtonVal} />
        </InputWrapper>
        <AutocompleteInput
          label="Autocomplete"
          options={toOptions(['Cairo', 'Tokyo'])}
          {...shared}
          {...bind.cityVal}
        />
      </Example>
      <Example title="Color Input">
        <ColorInput label="Hex" {...shared} {...bind.colorVal} />
        <ColorInput label="With opacity" {...shared} {...bind.rgbaVal} />
      </Example>
      <Example title="Times">
        <TimeInput label="Time of day" {...shared} {...bind.timeVal} />
        <TimerInput label="Duration" format="hms" max={4 * 3600} {...shared} {...bind.timerVal} />
      </Example>
      <Example title="Sound Input">
        <AudioUrlInput label="Sound" {...shared} {...bind.soundVal} />
      </Example>
      <Example title="Fonts">
        <FontFamilyInput label="Family" {...shared} {...bind.fontVal} />
        <FontSizeInput label="Size" {...shared} {...bind.fontSizeVal} />
        <FontWeightInput label="Weight" {...shared} {...bind.fontWeightVal} />
      </Example>
      <Example title="Hotkey">
        <InputWrapper>
          <HotkeyBinding
            hotkey={{ actionName: 'EXAMPLE', description: 'Mute' }}
            binding={bind.hotkeyVal.value}
            onBind={binding => {
              bind.hotkeyVal.onChange(binding);
              showChange(binding, 'hotkeyVal');
            }}
            style={{ width: '100%' }}
          />
        </InputWrapper>
      </Example>
      <Example title="Form Factory">
        <FormFactory
          metadata={fields}
          values={factory.value}
          onChange={key => value => factory.onChange({ ...factory.value, [key]: value })}
          formOptions={{ layout }}
        />
      </Example>
    </>
  );
}
