/** Records test pictures into the folder of its argument until something ends it. */
import { EngineOutputs } from './engine-outputs';
import { recordingTo } from './requests.fixture';
import { TestSignal, testCanvas } from './signal.fixture';

const [folder] = process.argv.slice(2);

const outputs = new EngineOutputs(
  report => process.send?.(report),
  () => {},
);
new TestSignal([testCanvas], {
  wants: () => true,
  onPicture: picture => outputs.onPicture({ ...picture, hold: () => () => {} }),
  onSound: block => outputs.onSound(block),
});
outputs.apply({ op: 'start-output', start: recordingTo(folder) });
