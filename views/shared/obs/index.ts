export { ObsForm } from './ObsForm';
export { ObsCollapsibleFormGroup, ObsFormGroup } from './ObsFormGroup';
export { useLiveRows } from './use-live-rows';
