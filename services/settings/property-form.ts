import type { ConfiguredObject, Property, Settings } from 'obs-api';
import { $translateIfExist } from 'services/i18n';
import type { FormFont, ObsFormField, ObsFormFieldType, ObsFormValue } from './form-fields';
import { parsePathFilters } from './path-filters';

/** Anything in the engine whose settings a form can edit: an input, a filter or a transition. */
type Configurable = Pick<ConfiguredObject, 'id' | 'properties' | 'settings' | 'update'>;

/** The engine's codes. */
const Kind = { integer: 2, decimal: 3, text: 4, path: 5, list: 6, font: 9, editableList: 10 };

const fieldTypes: Record<number, ObsFormFieldType> = {
  1: 'OBS_PROPERTY_BOOL',
  2: 'OBS_PROPERTY_INT',
  3: 'OBS_PROPERTY_FLOAT',
  4: 'OBS_PROPERTY_TEXT',
  6: 'OBS_PROPERTY_LIST',
  7: 'OBS_PROPERTY_COLOR',
  8: 'OBS_PROPERTY_BUTTON',
  9: 'OBS_PROPERTY_FONT',
  10: 'OBS_PROPERTY_EDITABLE_LIST',
};

const pathTypes: Record<number, ObsFormFieldType> = {
  0: 'OBS_PROPERTY_FILE',
  2: 'OBS_PROPERTY_PATH',
};

/** What depends on the kind of the property. */
function getDetails(
  object: Configurable,
  { type, details, value }: Property,
): Partial<ObsFormField> {
  switch (type) {
    case Kind.integer:
    case Kind.decimal:
      return {
        type: details.type === 1 ? 'OBS_PROPERTY_SLIDER' : fieldTypes[type],
        minVal: details.min,
        maxVal: details.max,
        stepVal: details.step,
      };
    case Kind.text:
      return {
        multiline: details.type === 2,
        infoField: details.type === 3,
        infoType: details.infoType,
      };
    case Kind.path:
    case Kind.editableList:
      return {
        type: type === Kind.path ? pathTypes[details.type ?? -1] : fieldTypes[type],
        filters: parsePathFilters(details.filter ?? ''),
        defaultPath: details.defaultPath,
      };
    case Kind.list:
      return {
        options: details.items?.map(({ name, value }) => ({ value, description: name })),
      };
    case Kind.font:
      return { value: { ...(value as FormFont), path: object.settings.custom_font as string } };
    default:
      return {};
  }
}

/** The object's properties as rows of a form; none when it has nothing to edit. */
export function getPropertiesFormData(object: Configurable): ObsFormField[] {
  const fields: ObsFormField[] = [];
  for (let property = object.properties?.first(); property; property = property.next()) {
    fields.push({
      name: property.name,
      description: $translateIfExist(property.description),
      type: fieldTypes[property.type],
      value: property.value as ObsFormValue,
      enabled: property.enabled,
      visible: property.visible,
      ...getDetails(object, property),
    });
  }
  return fields;
}

function toSettings(fields: ObsFormField[]): Settings {
  const settings: Settings = {};
  for (const { name, type, value, infoField } of fields) {
    if (infoField) continue;
    if (type === 'OBS_PROPERTY_FONT') {
      const { path, ...font } = value as FormFont;
      settings[name] = font;
      settings.custom_font = path;
    } else {
      settings[name] = value;
    }
  }
  return settings;
}

/** Sets each list whose value is no longer offered to its first entry. True when there was one. */
function correctLists(object: Configurable, fields: ObsFormField[]): boolean {
  const wrong = fields.filter(({ type, value, options }) => {
    if (type !== 'OBS_PROPERTY_LIST' || !options?.length) return false;
    // This one marks "no format" in its own way.
    if (object.id === 'av_capture_input' && value === -1) return false;
    return !options.some(option => option.value === value);
  });
  for (const field of wrong) field.value = field.options![0].value;
  return wrong.length > 0;
}

/** Lists can depend on one another, so that one correction asks for the next. */
const mostCorrections = 20;

/**
 * Presses the buttons that were pressed in the form, then writes all other rows. Gives the settings
 * that were written last, null when there were only buttons.
 */
export function setPropertiesFormData(object: Configurable, form: ObsFormField[]): Settings | null {
  const isButton = ({ type }: ObsFormField) => type === 'OBS_PROPERTY_BUTTON';
  const properties = object.properties;
  for (const { name } of form.filter(field => isButton(field) && field.value === true)) {
    properties?.get(name)?.buttonClicked(object as ConfiguredObject);
  }

  let fields = form.filter(field => !isButton(field));
  if (fields.length === 0) return null;
  for (let corrections = 0; ; corrections++) {
    const settings = toSettings(fields);
    object.update(settings);
    fields = getPropertiesFormData(object).filter(field => !isButton(field));
    if (!correctLists(object, fields) || corrections === mostCorrections) return settings;
  }
}
