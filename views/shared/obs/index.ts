export { ObsForm } from './ObsForm';
export { ObsCollapsibleFormGroup, ObsFormGroup } from './ObsFormGroup';
