import type { ObsFormField, ObsFormValue } from './form-fields';

/** A named group of rows. "Untitled" has no heading. */
export interface ObsFormSection {
  nameSubCategory: string;
  parameters: ObsFormField[];
}

export function findSetting(
  sections: ObsFormSection[],
  sectionName: string,
  fieldName: string,
): ObsFormField | undefined {
  return sections
    .find(({ nameSubCategory }) => nameSubCategory === sectionName)
    ?.parameters.find(({ name }) => name === fieldName);
}

/** A list without a value stands at its first option. */
export function findSettingValue(
  sections: ObsFormSection[],
  sectionName: string,
  fieldName: string,
): ObsFormValue | undefined {
  const field = findSetting(sections, sectionName, fieldName);
  return field?.value ?? field?.options?.[0]?.value;
}

/** The value of a list if it is still offered, else the first option. */
export function findValidListValue(
  sections: ObsFormSection[],
  sectionName: string,
  fieldName: string,
): ObsFormValue | undefined {
  const field = findSetting(sections, sectionName, fieldName);
  const isOffered = field?.options?.some(({ value }) => value === field.value);
  return isOffered ? field?.value : field?.options?.[0]?.value;
}

/** A copy in which every row with one of these names has its new value. */
export function patchValues(
  sections: ObsFormSection[],
  values: Record<string, ObsFormValue>,
): ObsFormSection[] {
  return sections.map(section => ({
    ...section,
    parameters: section.parameters.map(field =>
      Object.hasOwn(values, field.name) ? { ...field, value: values[field.name] } : field,
    ),
  }));
}
