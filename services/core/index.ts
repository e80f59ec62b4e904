export * from './execution';
export * from './mutations';
export * from './output-signals';
export * from './persistent-stateful-service';
export * from './registry';
export * from './service';
export * from './service-helper';
export * from './stateful-service';
export type * from './store';
