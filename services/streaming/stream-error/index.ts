export { errorTypes, type StreamErrorType } from './error-types';
export * from './messages';
export * from './stream-error';
