export * from './labels';
export * from './platform-interface';
export * from './platform-names';
export * from './registry';
export * from './requests';
