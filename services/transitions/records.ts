import { $t } from 'services/i18n';
import { getOS, OS } from 'services/utils/operating-system';

/** The engine's type ids. */
export enum ETransitionType {
  Cut = 'cut_transition',
  Fade = 'fade_transition',
  Swipe = 'swipe_transition',
  Slide = 'slide_transition',
  FadeToColor = 'fade_to_color_transition',
  LumaWipe = 'wipe_transition',
  Stinger = 'obs_stinger_transition',
  Motion = 'motion_transition',
  Shuffle = 'shuffle_transition',
}

/** The types that the user can choose. */
export function getTransitionTypes(): { title: string; value: ETransitionType }[] {
  return [
    { title: $t('Cut'), value: ETransitionType.Cut },
    { title: $t('Fade'), value: ETransitionType.Fade },
    { title: $t('Swipe'), value: ETransitionType.Swipe },
    { title: $t('Slide'), value: ETransitionType.Slide },
    { title: $t('Fade to Color'), value: ETransitionType.FadeToColor },
    { title: $t('Luma Wipe'), value: ETransitionType.LumaWipe },
    { title: $t('Stinger'), value: ETransitionType.Stinger },
    ...(getOS() === OS.Windows
      ? [
          { title: $t('Motion'), value: ETransitionType.Motion },
          { title: $t('Shuffle'), value: ETransitionType.Shuffle },
        ]
      : []),
  ];
}

export interface TransitionState {
  id: string;
  name: string;
  type: ETransitionType;
  /** In ms. */
  duration: number;
}

/** Stands for every scene. */
export const anyScene = 'ALL';

/** Which transition leads from one scene to another. */
export interface TransitionConnection {
  id: string;
  transitionId: string;
  /** A scene's id or `anyScene`, as `toSceneId`. */
  fromSceneId: string;
  toSceneId: string;
}

export interface TransitionsState {
  transitions: TransitionState[];
  connections: TransitionConnection[];
  defaultTransitionId: string | null;
  studioMode: boolean;
  /** In studio mode, what viewers see or hear by the live scene, which the user may have removed since. */
  liveSourceIds: string[];
}

const find = <T extends { id: string }>(list: T[], id: string | null | undefined) =>
  list.find(entry => entry.id === id);

const findConnection = (connections: TransitionConnection[], from: string | null, to: string) =>
  connections.find(({ fromSceneId, toSceneId }) => fromSceneId === from && toSceneId === to);

/** One from any scene to the second counts first, then one from the first to any. */
export const findWildcardConnection = (
  connections: TransitionConnection[],
  fromId: string | null,
  toId: string,
) => findConnection(connections, anyScene, toId) ?? findConnection(connections, fromId, anyScene);

/**
 * A connection of just these two scenes counts first, then one with a wildcard. One whose transition is
 * gone leaves it to the next kind, at last to the default.
 */
export function chooseTransition(
  { transitions, connections, defaultTransitionId }: TransitionsState,
  fromId: string | null,
  toId: string,
): TransitionState | undefined {
  const exact = findConnection(connections, fromId, toId);
  const wildcard = findWildcardConnection(connections, fromId, toId);
  return (
    find(transitions, exact?.transitionId) ??
    find(transitions, wildcard?.transitionId) ??
    find(transitions, defaultTransitionId)
  );
}
