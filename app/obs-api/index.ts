/**
 * The way of all services to the media engine. They load in every window, but the engine is the
 * worker's alone: in the bundle of the pages each of these names is a guard that fails on any use.
 */
export * from 'velmora';
