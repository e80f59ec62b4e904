import type { Compositor, Surface } from '../compositor/compositor';

const keptMs = 2000;

interface Entry {
  surface: Surface;
  lastAsked: number;
}

/** Targets by name, kept for as long as someone draws into them. */
export class Surfaces {
  private readonly entries = new Map<string, Entry>();
  private readonly timer = setInterval(() => this.releaseOld(), keptMs).unref();

  constructor(private readonly compositor: Compositor) {}

  get(name: string, width: number, height: number): Surface {
    const lastAsked = performance.now();
    const entry = this.entries.get(name);
    if (entry) {
      const { bitmap } = entry.surface;
      entry.lastAsked = lastAsked;
      if (bitmap.width === width && bitmap.height === height) return entry.surface;
      this.compositor.releaseSurface(entry.surface);
      this.entries.delete(name);
    }
    const surface = this.compositor.createSurface(width, height);
    this.entries.set(name, { surface, lastAsked });
    return surface;
  }

  close() {
    clearInterval(this.timer);
    for (const { surface } of this.entries.values()) this.compositor.releaseSurface(surface);
    this.entries.clear();
  }

  private releaseOld() {
    const oldest = performance.now() - keptMs;
    for (const [name, { surface, lastAsked }] of this.entries) {
      if (lastAsked >= oldest) continue;
      this.compositor.releaseSurface(surface);
      this.entries.delete(name);
    }
  }
}
