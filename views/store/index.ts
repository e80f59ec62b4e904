/**
 * State that views share and no other window sees: in view modules, and in the controllers of some
 * older views. New state takes a module.
 */
export * from './controller';
export { mutation } from './fields';
export * from './form-binding';
export * from './hooks';
export { merge } from './merge';
export {
  inject,
  injectChild,
  injectQuery,
  injectWatch,
  type Query,
} from './module';
export { injectState, type ViewState } from './state';
export * from './use-module';
