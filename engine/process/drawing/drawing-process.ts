/** Does the one task that it is sent, answers, writes the pixels to its output and ends. */
import { giveWay } from '../priority';
import { carryOut, type Question } from './tasks';

giveWay();
process.once('message', async (question: Question) => {
  const { picture, error, isLate } = await carryOut(question);
  const answer = picture ? { ...picture, pixels: undefined } : { error, isLate };
  process.send?.(answer, () => {
    process.disconnect();
    if (picture) process.stdout.write(picture.pixels);
  });
});
