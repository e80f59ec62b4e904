export type OutputName = 'horizontal' | 'vertical' | 'recording' | 'replay-buffer';

/** What the studio has started and the engine has not reported as stopped, with the id of its canvas. */
export const runningOutputs = new Map<OutputName, number>();

export function isOutputRunning(kind: 'streaming' | 'recording' | 'any'): boolean {
  const isStreaming = runningOutputs.has('horizontal') || runningOutputs.has('vertical');
  const isRecording = runningOutputs.has('recording') || runningOutputs.has('replay-buffer');
  switch (kind) {
    case 'streaming':
      return isStreaming;
    case 'recording':
      return isRecording;
    case 'any':
      return isStreaming || isRecording;
    default:
      return kind satisfies never;
  }
}
