import { Fields, findBox, findBoxes, Table, wide } from './boxes';

/** Flags of the optional fields in a fragment's header, in their order. */
const inHeader = { base: 0x1, description: 0x2, duration: 0x8, size: 0x10, flags: 0x20 };
/** The same for a run of samples. */
const inRun = {
  offset: 0x1,
  firstFlags: 0x4,
  duration: 0x100,
  size: 0x200,
  flags: 0x400,
  shift: 0x800,
};
const needsOthers = 0x1_0000;

export const trackOfFragment = (fragment: Buffer) => new Fields(findBox(fragment, 'tfhd')).word();

/** Where each sample of one track lies and when it is due, gathered from its fragments. */
export class TrackIndex {
  private durations = new Table();
  /** By how much a picture is shown later than it is decoded. */
  private shifts = new Table();
  private hasShifts = false;
  private keys = new Table();
  private sizes = new Table();
  private chunkLengths = new Table();
  private chunkPlaces = new Table();

  private start = 0;
  private last: { time: number; duration: number } | null = null;
  private shownUntil = 0;

  /** In the track's own time scale. */
  get length() {
    return this.last ? this.last.time + this.last.duration - this.start : 0;
  }

  get shownLength() {
    return this.shownUntil - this.start;
  }

  /** `place` is where the box that holds the fragment begins in the file. */
  add(fragment: Buffer, place: number) {
    const header = new Fields(findBox(fragment, 'tfhd'));
    header.word();
    const base = header.flags & inHeader.base ? header.long() : place;
    header.optional(inHeader.description);
    // ffmpeg always writes these three
    const usual = {
      duration: header.optional(inHeader.duration) ?? 0,
      size: header.optional(inHeader.size) ?? 0,
      flags: header.optional(inHeader.flags) ?? 0,
    };
    let time = new Fields(findBox(fragment, 'tfdt')).time();

    for (const body of findBoxes(fragment, 'trun')) {
      const run = new Fields(body);
      const count = run.word();
      this.chunkPlaces.add(...wide(base + (run.optional(inRun.offset) ?? 0)));
      this.chunkLengths.add(this.chunkPlaces.rows, count, 1);
      const firstFlags = run.optional(inRun.firstFlags) ?? usual.flags;
      for (let index = 0; index < count; index++) {
        const duration = run.optional(inRun.duration) ?? usual.duration;
        this.sizes.add(run.optional(inRun.size) ?? usual.size);
        const flags = run.optional(inRun.flags) ?? (index === 0 ? firstFlags : usual.flags);
        if (!(flags & needsOthers)) this.keys.add(this.sizes.rows);
        this.addTime(time, duration, run.optional(inRun.shift) ?? 0);
        time += duration;
      }
    }
  }

  /** The tables of an ordinary file. Nothing can be added afterwards. */
  finish(): Buffer[] {
    if (this.last) this.durations.count(this.last.duration);
    const sizesDiffer = 0;
    return [
      this.durations.toBox('stts'),
      this.hasShifts ? this.shifts.toBox('ctts') : [],
      this.keys.rows < this.sizes.rows ? this.keys.toBox('stss') : [],
      this.chunkLengths.toBox('stsc'),
      this.sizes.toBox('stsz', sizesDiffer),
      this.chunkPlaces.toBox('co64'),
    ].flat();
  }

  /** A sample lasts until the next one: a gap between two fragments must not move what follows. */
  private addTime(time: number, duration: number, shift: number) {
    if (this.last) this.durations.count(time - this.last.time);
    else this.start = time;
    this.last = { time, duration };
    this.shifts.count(shift);
    this.hasShifts ||= shift !== 0;
    this.shownUntil = Math.max(this.shownUntil, time + shift + duration);
  }
}
