/** An answer as it goes over the wire. A route that returns anything else has it sent as JSON. */
export class Reply {
  constructor(
    readonly status: number,
    readonly headers: Record<string, string> = {},
    readonly body: string | Buffer = '',
  ) {}
}

export const json = (value: unknown, status = 200) =>
  new Reply(status, { 'content-type': 'application/json; charset=utf-8' }, JSON.stringify(value));

export const noContent = () => new Reply(204);

export const redirect = (location: string) => new Reply(302, { location });

/** A "no" that a correct studio can meet, such as for an expired token. */
export class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
    /** What YouTube calls the reason, and Facebook the sub-code. */
    readonly reason?: string | number,
  ) {
    super(message);
  }
}

/** A "no" that only a faulty studio meets. It fails the test, however the studio bears it. */
export class Mistake extends Refusal {
  constructor(message: string, status = 400) {
    super(status, message);
  }
}

export function demand(condition: unknown, what: string): asserts condition {
  if (!condition) throw new Mistake(`Expected ${what}`);
}
