import { LateAnswer } from 'util/ask-program';
import type { DecodedPicture } from './decode-picture';
import { type Drawing, drawing } from './drawing';

export interface Question {
  id: number;
  task: keyof Drawing;
  values: unknown[];
}

export interface Answer {
  id: number;
  picture?: DecodedPicture | null;
  error?: string;
  isLate?: boolean;
}

export async function carryOut({ id, task, values }: Question): Promise<Answer> {
  const draw = drawing[task] as (...values: unknown[]) => Promise<Answer['picture']>;
  try {
    return { id, picture: await draw(...values) };
  } catch (error) {
    return { id, error: (error as Error).message, isLate: error instanceof LateAnswer };
  }
}
