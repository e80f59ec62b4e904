export type CodeKind = 'json' | 'html' | 'css' | 'js';

/** A value that the widget's own code reads, and that the user sets with an input. */
export interface CustomFieldRecord {
  label: string;
  type: string;
  value: unknown;
  min?: number;
  max?: number;
  steps?: number;
  options?: Record<string, string>;
}

export type CustomFields = Record<string, CustomFieldRecord>;

export interface CustomCode {
  custom_enabled?: boolean;
  custom_html?: string;
  custom_css?: string;
  custom_js?: string;
  custom_json?: CustomFields | '' | null;
}

export const DEFAULT_CUSTOM_FIELDS: CustomFields = {
  customField1: { label: 'Color Picker Example', type: 'colorpicker', value: '#000EF0' },
  customField2: {
    label: 'Slider Example',
    type: 'slider',
    value: 100,
    max: 200,
    min: 100,
    steps: 4,
  },
  customField3: { label: 'Textfield Example', type: 'textfield', value: 'Hi There' },
  customField4: { label: 'Font Picker Example', type: 'fontpicker', value: 'Open Sans' },
  customField5: {
    label: 'Dropdown Example',
    type: 'dropdown',
    options: { optionA: 'Option A', optionB: 'Option B', optionC: 'Option C' },
    value: 'optionB',
  },
  customField6: { label: 'Image Input Example', type: 'image-input', value: null },
  customField7: { label: 'Sound Input Example', type: 'sound-input', value: null },
};

export const writeCustomFields = (fields: CustomCode['custom_json']) =>
  fields ? JSON.stringify(fields, null, 2) : '';
