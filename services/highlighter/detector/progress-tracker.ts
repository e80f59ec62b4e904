/** Seconds, and as many percent, that are counted before the detector speaks and after it is through. */
const PRE_DURATION = 10;
const POST_DURATION = 10;

/** Makes a percentage for the user that also moves while the detector starts and the clips are cut. */
export class ProgressTracker {
  private progress = 0;
  private postStarted = false;
  private preTimer?: ReturnType<typeof setInterval>;
  private postTimer?: ReturnType<typeof setInterval>;

  constructor(private onChange: (progress: number) => void = () => {}) {
    this.startPreTimer();
  }

  startPreTimer() {
    clearInterval(this.preTimer);
    this.preTimer = this.countUp(PRE_DURATION);
  }

  startPostTimer() {
    if (this.postStarted) return;
    this.postStarted = true;
    this.postTimer = this.countUp(POST_DURATION);
  }

  updateProgressFromHighlighter(highlighterProgress: number) {
    clearInterval(this.preTimer);
    this.report((highlighterProgress * (100 - PRE_DURATION - POST_DURATION)) / 100 + PRE_DURATION);
    if (highlighterProgress === 100) this.startPostTimer();
  }

  destroy() {
    clearInterval(this.preTimer);
    clearInterval(this.postTimer);
  }

  private countUp(ticks: number) {
    let left = ticks;
    const timer = setInterval(() => {
      if (--left === 0) clearInterval(timer);
      this.report(this.progress + 1);
    }, 1000);
    return timer;
  }

  private report(progress: number) {
    this.progress = progress;
    this.onChange(progress);
  }
}
