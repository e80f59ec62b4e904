export { ObsForm } from './ObsForm';
export { ObsCollapsibleFormGroup, ObsFormGroup, type SectionsProps } from './ObsFormGroup';
export { useLiveRows } from './use-live-rows';
