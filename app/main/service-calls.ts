/** Whoever sends and receives messages: a window, or the worker. */
export interface Party {
  readonly id: number;
  readonly destroyed: boolean;
  send(channel: string, ...args: unknown[]): void;
}

export interface ServiceRequest {
  id: string;
  params: { noReturn?: boolean };
}

interface ServiceResponse {
  id: string;
}

/**
 * Carries the windows' calls to the worker and its answers back. Of both it reads no more than the
 * id. Until the worker listens calls wait here; once it has stopped, each fails at once, so that no
 * window stays blocked.
 */
export class ServiceCalls {
  private state: 'starting' | 'listening' | 'ended' = 'starting';
  private early: ServiceRequest[] = [];
  private pending = new Map<string, (response: ServiceResponse) => void>();

  constructor(
    private readonly worker: Pick<Party, 'send'>,
    private readonly log: (message: string) => void,
  ) {}

  /** The window waits for what this promise brings. */
  request(request: ServiceRequest): Promise<ServiceResponse> {
    return new Promise(answer => this.forward(request, answer));
  }

  /** A window that goes on meanwhile hears nothing of the worker's end, since it ends too. */
  requestAsync(from: Party, request: ServiceRequest) {
    const answer = (response: ServiceResponse) => {
      if (this.state !== 'ended') from.send('services-response-async', response);
    };
    this.forward(request, request.params.noReturn ? null : answer);
  }

  respond(response: ServiceResponse) {
    const answer = this.pending.get(response.id);
    this.pending.delete(response.id);
    answer?.(response);
  }

  start() {
    this.state = 'listening';
    for (const request of this.early.splice(0)) this.worker.send('services-request', request);
  }

  /** What waits for an answer won't get one any more. */
  end() {
    this.state = 'ended';
    this.early = [];
    for (const id of [...this.pending.keys()]) this.respond(failure(id));
  }

  private forward(request: ServiceRequest, answer: ((response: ServiceResponse) => void) | null) {
    if (this.state === 'ended') {
      this.log('Tried to send request but worker window was missing...');
      answer?.(failure(request.id));
      return;
    }
    if (answer) this.pending.set(request.id, answer);
    if (this.state === 'listening') this.worker.send('services-request', request);
    else this.early.push(request);
  }
}

const failure = (id: string) => ({
  jsonrpc: '2.0',
  id,
  error: { code: -32000, message: 'The services of the studio have ended' },
});
