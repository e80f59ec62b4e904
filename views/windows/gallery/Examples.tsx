import { Form } from 'views/shared/inputs';
import { ControlExamples } from './ControlExamples';
import { useSharedComponentsLibrary } from './gallery-module';
import { InputExamples } from './InputExamples';
import { MoreInputExamples } from './MoreInputExamples';

export function Examples() {
  const { layout, showChange } = useSharedComponentsLibrary();
  return (
    <Form name="examples" layout={layout} onInputChange={showChange}>
      <InputExamples />
      <MoreInputExamples />
      <ControlExamples />
    </Form>
  );
}
