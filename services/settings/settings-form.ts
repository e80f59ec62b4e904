import type { SavedSection, SettingsParameter } from 'obs-api';
import { $translateIfExist } from 'services/i18n';
import type { ObsFormField } from './form-fields';

const bitmaskSize = 6;

/** Rows of a settings category of the engine, as a form shows them. */
export function obsValuesToInputValues(
  parameters: SettingsParameter[],
  hiddenFields: string[] = [],
): ObsFormField[] {
  return parameters.map(parameter => {
    const { name, type, subType, currentValue, enabled, masked } = parameter;
    const field: ObsFormField = {
      name,
      description: $translateIfExist(parameter.description),
      type,
      subType,
      value: currentValue,
      currentValue,
      enabled,
      visible: parameter.visible && !hiddenFields.includes(name),
      masked,
    };
    switch (type) {
      case 'OBS_PROPERTY_LIST':
      case 'OBS_INPUT_RESOLUTION_LIST':
        field.options = parameter.values.map(entry => {
          const [[description, value]] = Object.entries(entry);
          return { value, description };
        });
        break;
      case 'OBS_PROPERTY_INT':
      case 'OBS_PROPERTY_UINT':
      case 'OBS_PROPERTY_DOUBLE':
        if (subType === 'OBS_NUMBER_SLIDER') field.type = 'OBS_PROPERTY_SLIDER';
        field.minVal = parameter.minVal;
        field.maxVal = parameter.maxVal;
        field.stepVal = parameter.stepVal;
        break;
      case 'OBS_PROPERTY_BITMASK':
        field.size = bitmaskSize;
        field.showDescription = true;
        break;
    }
    return field;
  });
}

/** The way back, for a save. */
export function inputValuesToObsValues(fields: ObsFormField[]): SavedSection['parameters'] {
  return fields.map(({ name, value }) => ({ name, currentValue: value }));
}
