import { $t } from 'services/i18n';

export const countClips = ({ length }: readonly unknown[]) =>
  length === 1
    ? $t('%{clipsAmount} clip', { clipsAmount: length })
    : $t('%{clipsAmount} clips', { clipsAmount: length });
