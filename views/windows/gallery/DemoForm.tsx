import { Button } from 'antd';
import { sleep } from 'util/time';
import {
  CheckboxInput,
  FileInput,
  Form,
  InputWrapper,
  ListInput,
  NumberInput,
  SliderInput,
  SwitchInput,
  TagsInput,
  TextAreaInput,
  TextInput,
  toOptions,
} from 'views/shared/inputs';
import { injectFormBinding, injectQuery, injectState } from 'views/store';
import { Example } from './Example';
import { colorOptions, useSharedComponentsLibrary } from './gallery-module';

const genders = [
  { value: 'male', label: 'Male' },
  { value: 'female', label: 'Female' },
  { value: 'other', label: 'other' },
];

const cities = ['Tokyo', 'Delhi', 'Shanghai', 'MexicoCity', 'Cairo'];

/** As slow as a server might be. */
async function fetchCities(text: string) {
  await sleep(1000);
  return toOptions(
    cities.filter(city => text && city.toLowerCase().startsWith(text.toLowerCase())),
  );
}

function createDemo() {
  const values = injectState({
    name: '',
    gender: '',
    city: '',
    introduction: '',
    saveFilePath: '',
    searchStr: '',
    age: 0,
    colors: [] as number[],
    weight: 65,
    addIntroduction: false,
    confirm1: false,
    confirm2: false,
  });
  return {
    values,
    bind: injectFormBinding(() => values.getters, values.update),
    citiesQuery: injectQuery(fetchCities, () => values.searchStr),
  };
}

export function DemoForm() {
  const { layout, showChange, values, bind, citiesQuery } =
    useSharedComponentsLibrary().extend(createDemo);
  return (
    <Form
      name="demo-form"
      layout={layout}
      onInputChange={showChange}
      onFinish={() => showChange(values.getters, 'submitted')}
    >
      <Example title="Demo Form">
        <TextInput label="Name" required {...bind.name} />
        <ListInput label="Gender" options={genders} {...bind.gender} />
        <NumberInput label="Age" {...bind.age} />
        <ListInput
          label="City"
          placeholder="Start typing for search"
          showSearch
          options={citiesQuery.data}
          loading={citiesQuery.isLoading}
          onSearch={values.setSearchStr}
          {...bind.city}
        />
        <SliderInput label="Weight" min={1} max={300} {...bind.weight} />
        <TagsInput label="Pick your favorite colors" options={colorOptions} {...bind.colors} />
        <FileInput label="Save to File" save {...bind.saveFilePath} />
        <SwitchInput label="Add Introduction" {...bind.addIntroduction} />
        {values.addIntroduction && <TextAreaInput label="Introduction" {...bind.introduction} />}
        <InputWrapper>
          <CheckboxInput label="Confirm you allow processing your data" {...bind.confirm1} />
          <CheckboxInput label="Confirm you love Quillmarch" required {...bind.confirm2} />
        </InputWrapper>
        <InputWrapper>
          <Button type="primary" htmlType="submit">
            Submit
          </Button>
        </InputWrapper>
      </Example>
    </Form>
  );
}
