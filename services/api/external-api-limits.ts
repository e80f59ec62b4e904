import { Service } from 'services/core';

interface MethodCost {
  costPerSecond: number;
  /** Told to a caller who is refused. */
  comment: string;
}

const free: MethodCost = { costPerSecond: 0, comment: '' };

/** What the methods of the public resources cost other programs, in call points. */
export class ExternalApiLimitsService extends Service {
  private readonly expensiveMethods = new Map<string, MethodCost>();

  markMethodAsExpensive(resourceName: string, method: string, costPerSecond = 1, comment = '') {
    this.expensiveMethods.set(`${resourceName}.${method}`, { costPerSecond, comment });
  }

  getMethodCost(resourceName: string, method: string): MethodCost {
    return this.expensiveMethods.get(`${resourceName}.${method}`) ?? free;
  }
}
