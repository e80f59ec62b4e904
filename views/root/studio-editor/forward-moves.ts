/**
 * Sends one move at a time: a move that comes while another awaits its answer takes the place of the
 * one that waits, so the receiver is never further behind than one. What is sent past it, as the press of
 * a button, makes it forget the one that waits: that would come too late.
 */
export function forwardMoves<Move, Answer>(
  send: (move: Move) => Promise<Answer>,
  onAnswer: (answer: Answer) => void,
): { forward(move: Move): void; forget(): void } {
  let inFlight = false;
  let pending: Move | null = null;

  async function forward(move: Move) {
    if (inFlight) {
      pending = move;
      return;
    }
    inFlight = true;
    try {
      onAnswer(await send(move));
    } catch (error) {
      console.error('A mouse move failed', error);
    }
    inFlight = false;
    const next = pending;
    pending = null;
    if (next) void forward(next);
  }
  return {
    forward,
    forget() {
      pending = null;
    },
  };
}
