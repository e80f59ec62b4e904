import { Service } from 'services/core';

/** The goals that users set themselves. They belong to an account, so there are none yet. */
export class GrowService extends Service {
  incrementGoal(_type: string, _amount: number) {}
}
