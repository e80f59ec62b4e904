import { EGame, getContextEventTypes } from 'services/highlighter/games';
import { type HighlighterClip, isAiClip } from 'services/highlighter/models';
import { getCombinedClipsDuration, sortClipsByOrder } from './clip-order';

export interface AiFilterOptions {
  /** `[allRounds]` for all. */
  rounds: number[];
  /** In seconds. */
  targetDuration: number;
}

export const allRounds = 0;
/** In seconds: by so much a reel may be longer than asked for. */
const tolerance = 10;
const contextScore = 999;

const roundOf = (clip: HighlighterClip) => clip.aiInfo?.metadata?.round;
const scoreOf = (clip: HighlighterClip) => clip.aiInfo?.score ?? 0;

/** Takes whole rounds, the best first, then drops the weakest clips until the reel fits. Weakest first. */
export function aiFilterClips(
  clips: HighlighterClip[],
  streamId: string | undefined,
  { rounds, targetDuration }: AiFilterOptions,
): HighlighterClip[] {
  const found = clips.filter(isAiClip);
  const wantsAll = rounds.length === 1 && rounds[0] === allRounds;
  const bestFirst = (wantsAll ? [...new Set(found.map(roundOf))] : rounds)
    .map(round => found.filter(clip => roundOf(clip) === round))
    .map(members => ({ members, score: members.reduce((sum, clip) => sum + scoreOf(clip), 0) }))
    .sort((a, b) => b.score - a.score);

  const chosen: HighlighterClip[] = [];
  for (const { members } of bestFirst) {
    if (getCombinedClipsDuration(chosen) > targetDuration) break;
    chosen.push(...sortClipsByOrder(members, streamId));
  }

  // That game's list holds those of all others.
  const contextTypes = getContextEventTypes(EGame.FORTNITE);
  const rankOf = (clip: HighlighterClip) =>
    clip.aiInfo?.inputs?.some(({ type }) => contextTypes.includes(type))
      ? contextScore
      : scoreOf(clip);
  chosen.sort((a, b) => rankOf(a) - rankOf(b));
  while (chosen.length > 0 && getCombinedClipsDuration(chosen) > targetDuration + tolerance) {
    chosen.shift();
  }
  return chosen;
}

/** The selection after a click on the box of a round, or on that of all. */
export function toggleRound(selected: number[], round: number): number[] {
  const isOn = selected.includes(round);
  if (round === allRounds) return isOn ? [] : [allRounds];
  const others = selected.filter(other => other !== round && other !== allRounds);
  if (!isOn) return [...others, round];
  return others.length > 0 ? others : [allRounds];
}
