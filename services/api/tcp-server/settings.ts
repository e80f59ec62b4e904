import { $t } from 'services/i18n';
import { createSwitchField } from 'services/settings/form-fields';
import type { ObsFormSection } from 'services/settings/form-sections';

export interface TcpServerSettings {
  /** What the clients of the websockets must present. Empty admits nobody. */
  token: string;
  /** On Linux a Unix socket in the folder of the user's data. */
  namedPipe: { enabled: boolean; pipeName: string };
  websockets: { enabled: boolean; port: number; allowRemote: boolean };
}

export const defaultSettings: TcpServerSettings = {
  token: '',
  namedPipe: { enabled: true, pipeName: 'tarvo' },
  websockets: { enabled: false, port: 59650, allowRemote: false },
};

/** Its code names a group of the settings, and each row a field of that group. */
export interface ApiSettingsSection extends ObsFormSection {
  codeSubCategory: 'namedPipe' | 'websockets';
}

export const toFormData = ({ namedPipe, websockets }: TcpServerSettings): ApiSettingsSection[] => [
  {
    nameSubCategory: 'Named Pipe',
    codeSubCategory: 'namedPipe',
    parameters: [
      createSwitchField('enabled', $t('Enabled'), namedPipe.enabled),
      {
        name: 'pipeName',
        description: $t('Pipe Name'),
        type: 'OBS_PROPERTY_TEXT',
        value: namedPipe.pipeName,
        enabled: namedPipe.enabled,
        visible: true,
      },
    ],
  },
  {
    nameSubCategory: 'Websockets',
    codeSubCategory: 'websockets',
    parameters: [
      createSwitchField('enabled', $t('Enabled'), websockets.enabled),
      {
        ...createSwitchField('allowRemote', $t('Allow Remote Connections'), websockets.allowRemote),
        enabled: websockets.enabled,
      },
      {
        name: 'port',
        description: $t('Port'),
        type: 'OBS_PROPERTY_INT',
        value: websockets.port,
        minVal: 0,
        maxVal: 65535,
        enabled: websockets.enabled,
        visible: true,
      },
    ],
  },
];

export const fromFormData = (sections: ApiSettingsSection[]): Partial<TcpServerSettings> =>
  Object.fromEntries(
    sections.map(({ codeSubCategory, parameters }) => [
      codeSubCategory,
      Object.fromEntries(parameters.map(({ name, value }) => [name, value])),
    ]),
  );
