/*
 * Holds the frame rates on offer and the checks for typed ones. The checks return a translated
 * message, or undefined for a value that can be written. A fraction has one check for its
 * numerator and one for its denominator, so that the message can stand at the field it is about.
 */
import { $t } from 'services/i18n';

/** Each value is a numerator and a denominator. */
export const FPS_OPTIONS = [
  { label: '10', value: '10-1' },
  { label: '20', value: '20-1' },
  { label: '24 NTSC', value: '24000-1001' },
  { label: '25', value: '25-1' },
  { label: '29.97', value: '30000-1001' },
  { label: '30', value: '30-1' },
  { label: '48', value: '48-1' },
  { label: '59.94', value: '60000-1001' },
  { label: '60', value: '60-1' },
];

export const fpsTypes = { common: 0, integer: 1, fractional: 2 };

const highestRate = 1000;

function findNumberError(value: number, fieldName: string) {
  // Written as a negation so that NaN, which fails any comparison, is refused here too.
  if (!(value > 0)) return $t('%{fieldName} must be greater than 0', { fieldName });
  if (!Number.isSafeInteger(value)) return $t('%{fieldName} must be a whole number', { fieldName });
}

export function findIntegerError(fps: number): string | undefined {
  if (!(fps >= 1 && fps <= highestRate)) return $t('FPS Value must be between 1 and 1000');
  return findNumberError(fps, $t('FPS Value'));
}

/**
 * The ratio is judged only with a positive denominator. 60000 over 1 is above 1000 and gives the
 * message, while 60000 over 1001 is about 59.94 and passes.
 */
export function findNumeratorError(fpsNum: number, fpsDen: number): string | undefined {
  const error = findNumberError(fpsNum, $t('FPS Numerator'));
  if (error || fpsDen <= 0 || fpsNum / fpsDen <= highestRate) return error;
  return $t(
    'This number is too large for a FPS Denominator of %{fpsDen}, please decrease it or increase the Denominator',
    { fpsDen },
  );
}

export function findDenominatorError(fpsNum: number, fpsDen: number): string | undefined {
  const error = findNumberError(fpsDen, $t('FPS Denominator'));
  if (error || fpsNum <= 0 || fpsNum / fpsDen >= 1) return error;
  return $t(
    'This number is too large for a FPS Numerator of %{fpsNum}, please decrease it or increase the Numerator',
    { fpsNum },
  );
}
