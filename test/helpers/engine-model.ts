import { Model } from 'engine/process/model';
import { findHeard } from 'engine/process/uses';
import type { OutputStart, RenderingMode } from 'engine/protocol';

/** What the engine's process would know of the studio that runs in this test, and what it would send out. */
export async function followEngineModel() {
  // Each studio of a test file loads the binding anew.
  const { journal } = await import('engine/binding/journal');
  const { takeReport } = await import('engine/binding/reports');
  const model = new Model();
  const starts: OutputStart[] = [];
  journal.connect(changes => {
    for (const change of changes) {
      model.apply(change);
      if (change.op === 'start-output') starts.push(change.start);
      if (change.op !== 'put-source' || change.state.kind !== 'transition') continue;
      const { handle, state } = change;
      // A transition that is begun has ended at once.
      const report = 'transition-stopped';
      if (state.towards) setImmediate(takeReport, { report, handle, run: state.towards.run });
    }
  });
  return {
    /** The outputs that it was told to start. */
    listStarts() {
      journal.flush();
      return starts;
    },
    /** The sources on air by their ids, seen or only heard, those in scenes of the program at any depth. */
    listOnAir(mode: RenderingMode) {
      journal.flush();
      return [...findHeard(model, mode)].flatMap(handle => {
        const input = model.sources.get(handle)!;
        return input.kind === 'input' ? [{ sourceId: input.name, isMuted: input.muted }] : [];
      });
    },
  };
}
