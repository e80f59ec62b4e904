import { Alert } from 'antd';
import { $t } from 'services/i18n';
import type { InstagramGoLiveSettings } from 'services/platforms/instagram';
import { Form, TextInput } from 'views/shared/inputs';
import { useEditedEntry } from './edited-entry';
import styles from './forms.module.css';
import { PasteButton } from './PasteButton';
import type { EntryProps } from './platform-form';

interface InstagramEditStreamInfoProps<Entry> extends EntryProps<Entry> {
  isStreamSettingsWindow?: boolean;
}

/** The user copies server and key of each broadcast from Instagram. */
export function InstagramEditStreamInfo<Entry extends InstagramGoLiveSettings>({
  value,
  onChange,
  isStreamSettingsWindow,
}: InstagramEditStreamInfoProps<Entry>) {
  const { update } = useEditedEntry({ value, onChange });
  function bind(name: 'streamUrl' | 'streamKey') {
    const change = (text: string) => update({ [name]: text } as Partial<Entry>);
    const addonAfter = <PasteButton onPaste={change} />;
    return { name, value: value[name], onChange: change, required: true, addonAfter };
  }

  return (
    <Form name="instagram-settings" layout={isStreamSettingsWindow ? 'vertical' : undefined}>
      <TextInput
        {...bind('streamUrl')}
        label={isStreamSettingsWindow ? $t('Stream URL') : $t('Instagram Stream URL')}
      />
      <TextInput
        {...bind('streamKey')}
        label={isStreamSettingsWindow ? $t('Stream Key') : $t('Instagram Stream Key')}
        placeholder={$t('Remember to update your Stream Key')}
        isPassword
      />
      {!isStreamSettingsWindow && (
        <Alert
          type="warning"
          className={styles.notice}
          title={$t(
            'Remember to open Instagram in browser and click "Go Live" to start streaming!',
          )}
          showIcon
          closable
        />
      )}
    </Form>
  );
}
