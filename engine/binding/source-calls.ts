import type { Handle, Report } from '../protocol';
import { connectorLossCallback } from './callbacks';
import { journal } from './journal';

export interface PluginAnswer {
  output: string;
}

interface Waiting {
  resolve(answer: PluginAnswer): void;
  reject(error: Error): void;
}

/** The calls to functions of sources that the engine process hasn't answered yet. */
class SourceCalls {
  private readonly waiting = new Map<number, Waiting>();
  private lastCall = 0;

  send(handle: Handle, name: string, argument: string): Promise<PluginAnswer> {
    return new Promise((resolve, reject) => {
      const call = ++this.lastCall;
      if (journal.command({ op: 'call-source', call, handle, name, argument })) {
        this.waiting.set(call, { resolve, reject });
      } else reject(new Error('The media engine is not running'));
    });
  }

  answer({ call, output, failure }: Extract<Report, { report: 'source-answer' }>) {
    const waiting = this.waiting.get(call);
    this.waiting.delete(call);
    if (failure === undefined) waiting?.resolve({ output });
    else waiting?.reject(new Error(failure));
  }

  abandon() {
    for (const { reject } of this.waiting.values()) reject(new Error('The media engine has ended'));
    this.waiting.clear();
  }
}

export const sourceCalls = new SourceCalls();

/** The connector belongs to the engine: these need no source. */
export const connectorControl = {
  /** Ends device, transports and tracks. Calls that still wait may fail. */
  CloseConnector() {
    journal.command({ op: 'close-connector' });
  },

  /** Called when the connector has lost all that it had, and can be used anew. */
  RegisterConnectorLossCallback(callback: () => void) {
    connectorLossCallback.register(callback);
  },
};
