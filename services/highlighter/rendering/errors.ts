import { $t } from 'services/i18n/translator';

/** A failure of the rendering that the user is told about in words of its own. */
export abstract class HighlighterError extends Error {
  abstract readonly userMessage: string;

  /** @param file The clip that is concerned. */
  constructor(
    readonly file = '',
    cause?: unknown,
  ) {
    super(cause instanceof Error ? cause.message : `${cause ?? file}`);
    this.name = new.target.name;
  }
}

export class FrameWriteError extends HighlighterError {
  get userMessage() {
    return $t('An error occurred while writing the video file');
  }
}

export class FrameReadError extends HighlighterError {
  get userMessage() {
    return $t('An error occurred while reading %{file}', { file: this.file });
  }
}

export class AudioReadError extends HighlighterError {
  get userMessage() {
    return $t('An error occurred while reading audio from %{file}', { file: this.file });
  }
}

export class AudioMixError extends HighlighterError {
  get userMessage() {
    return $t('An error occurred while mixing audio');
  }
}

/** For the user. ffmpeg and the system have the same words for a full disk. Encrypted ones take only short names. */
export function toUserMessage(error: unknown) {
  if (/no space left on device/i.test(`${error}`)) {
    return $t('The disk is full, so the video could not be exported');
  }
  if (`${error}`.includes('ENAMETOOLONG')) {
    return $t('The name of the file is too long for this disk');
  }
  if (error instanceof HighlighterError) return error.userMessage;
  return $t('An error occurred while exporting the video');
}

/** An error as it travels from the rendering process to the worker. */
export interface Failure {
  name: string;
  message: string;
  file?: string;
}

export function toFailure(error: unknown): Failure {
  if (!(error instanceof HighlighterError)) return { name: 'Error', message: `${error}` };
  return { name: error.name, message: error.message, file: error.file };
}

export function fromFailure({ name, message, file }: Failure): Error {
  const kinds = [FrameWriteError, FrameReadError, AudioReadError, AudioMixError];
  const Kind = kinds.find(kind => kind.name === name);
  return Kind ? new Kind(file, message) : new Error(message);
}
