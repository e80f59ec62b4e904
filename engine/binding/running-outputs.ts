/** What the studio has started and the engine has not reported as stopped. */
export type OutputName = 'horizontal' | 'vertical' | 'recording' | 'replay-buffer';

export const runningOutputs = new Set<OutputName>();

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
