interface Question {
  goOn(): void;
  giveUp(error: Error): void;
}

/**
 * The library asks for the media server in the middle of its work, and only the studio can reach it.
 * So a call is answered when its work ends or as soon as it has such a question, and the call that
 * brings the result is answered by what the work does next.
 */
export class Dialogue {
  private question: Question | null = null;
  /** Of the work under way, with whoever waits for its next word. */
  private turn: { resolve(answer: object): void; reject(error: unknown): void } | null = null;

  /** Work that still waits for the server is given up: nobody is going to answer it. */
  begin(work: () => Promise<unknown>): Promise<object> {
    this.question?.giveUp(new Error('The media server has not answered'));
    this.question = null;
    return new Promise((resolve, reject) => {
      const turn = { resolve, reject };
      this.turn = turn;
      work().then(
        () => turn.resolve({}),
        error => turn.reject(error),
      );
    });
  }

  ask(answer: object, question: Question) {
    this.question = question;
    this.turn?.resolve(answer);
  }

  resume(hasSucceeded: boolean): Promise<object> {
    const { question, turn } = this;
    this.question = null;
    if (!question || !turn) throw new Error('Nothing waits for a result');
    return new Promise((resolve, reject) => {
      Object.assign(turn, { resolve, reject });
      if (hasSucceeded) question.goOn();
      else question.giveUp(new Error('The media server has refused'));
    });
  }
}
