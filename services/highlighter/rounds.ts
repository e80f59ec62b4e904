import { clamp } from 'util/clamp';
import { type HighlighterClip, isAiClip, type RoundDetails } from './models';

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);

const playedLength = ({ duration, startTrim, endTrim }: HighlighterClip) =>
  duration ? duration - startTrim - endTrim : 0;

/** What the detector's clips hold of each round of the game, the first round first. */
export function getRoundDetails(clips: HighlighterClip[]): RoundDetails[] {
  const found = clips.filter(isAiClip).filter(({ aiInfo }) => aiInfo?.inputs);
  return [...new Set(found.flatMap(({ aiInfo }) => aiInfo.metadata?.round || []))]
    .sort((one, other) => one - other)
    .map(round => {
      const members = found.filter(({ aiInfo }) => aiInfo.metadata?.round === round);
      const score = sum(members.map(({ aiInfo }) => aiInfo.score)) / members.length;
      return {
        round,
        inputs: members.flatMap(({ aiInfo }) => aiInfo.inputs),
        duration: sum(members.map(playedLength)),
        hypeScore: Math.ceil(5 * clamp(score, 0, 1)),
      };
    });
}
