import { expect, test, vi } from 'vitest';
import { forwardMoves } from './forward-moves';

test('folds the moves that come faster than answers into the newest', async () => {
  const sent: number[] = [];
  const answers: (() => void)[] = [];
  const answer = async () => {
    answers.shift()?.();
    await new Promise(resolve => setTimeout(resolve));
  };
  const { forward, forget } = forwardMoves(
    (move: number) => {
      sent.push(move);
      return new Promise<void>((resolve, reject) => {
        answers.push(move === 3 ? () => reject(new Error('lost')) : resolve);
      });
    },
    () => undefined,
  );
  for (const move of [1, 2, 3]) forward(move);
  expect(sent).toEqual([1]);
  await answer();
  expect(sent).toEqual([1, 3]);
  forward(4);
  const error = vi.spyOn(console, 'error').mockReturnValue();
  await answer(); // a failed move must not end the drag
  expect(error).toHaveBeenCalledOnce();
  error.mockRestore();
  expect(sent).toEqual([1, 3, 4]);
  forward(5);
  forget();
  await answer();
  expect(sent).toEqual([1, 3, 4]);
});
