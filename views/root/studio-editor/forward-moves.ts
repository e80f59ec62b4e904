/**
 * Sends one move at a time: a move that comes while another awaits its answer takes the place of the
 * one that waits, so the receiver is never further behind than one.
 */
export function forwardMoves<Move, Answer>(
  send: (move: Move) => Promise<Answer>,
  onAnswer: (answer: Answer) => void,
): (move: Move) => void {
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
  return forward;
}
