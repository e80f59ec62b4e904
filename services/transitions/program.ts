import * as obs from 'obs-api';
import { v4 as uuid } from 'uuid';
import { ETransitionType } from './records';

/** The output channel whose picture viewers get. */
export const programChannel = 0;

/** In ms. */
export const TRANSITION_DURATION_MAX = 2_000_000_000;

/** A transition that is no longer needed lets go of its scene, which may be all that keeps that alive. */
export function putOnProgram(next: obs.Showable) {
  const before = obs.Global.outputObjectOn(programChannel);
  if (before && before !== next && 'showNow' in before) before.showNow(null);
  obs.Global.setOutputSource(programChannel, next);
}

/** Without animation, whatever the program has shown. */
export function cutProgramTo(scene: obs.Scene) {
  const cut = obs.TransitionFactory.create(ETransitionType.Cut, uuid());
  cut.showNow(scene);
  putOnProgram(cut);
  // It lives on for as long as the program shows it.
  cut.release();
}

export function leadProgram(
  transition: obs.Transition,
  { from, to, duration }: { from: obs.Scene; to: obs.Scene; duration: number },
) {
  transition.showNow(from);
  putOnProgram(transition);
  transition.startTowards(to, Math.min(duration, TRANSITION_DURATION_MAX));
}
