import { Button, Input, Space } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { writeClipboardText } from 'shell/client/clipboard';
import { Services } from 'views/services';
import { alertAsync, showMessageBox } from 'views/shared/modals';
import { ObsSettingsSection } from '../../ObsSettingsSection';
import { areSettingsOpen } from './are-settings-open';
import styles from './Support.module.css';

/** An upload goes on when the settings are closed. Its outcome then belongs in the main window. */
function showCode(code: string) {
  const title = $t('Diagnostic Report Uploaded Successfully');
  if (!areSettingsOpen()) {
    return showMessageBox({ type: 'info', title, message: `${$t('Report ID')}: ${code}` });
  }
  return alertAsync({
    title,
    type: 'success',
    width: 550,
    content: (
      <>
        {$t(
          'The diagnostic report was securely uploaded, and the Report ID below has been copied to your clipboard. Please provide the Report ID to the Quillmarch Brellow Team.',
        )}
        <Space.Compact className={styles.code}>
          <Input readOnly value={code} aria-label={$t('Report ID')} />
          <Button onClick={() => writeClipboardText(code)}>{$t('Copy')}</Button>
        </Space.Compact>
      </>
    ),
  });
}

function showFailure() {
  const title = $t('Error Uploading Diagnostic Report');
  const message = $t(
    'There was an error uploading the diagnostic report. Please try again, and let the Quillmarch Brellow team know if the issue persists.',
  );
  if (!areSettingsOpen()) return showMessageBox({ type: 'error', title, message });
  return alertAsync({ type: 'error', title, content: message });
}

export function DiagnosticReport() {
  const [uploading, setUploading] = useState(false);

  async function upload() {
    setUploading(true);
    try {
      const answer = await Services.DiagnosticsService.actions.return.uploadReport();
      await writeClipboardText(answer.report_code);
      void showCode(answer.report_code);
    } catch (error) {
      console.error('Error generating diagnostic report', error);
      void showFailure();
    }
    setUploading(false);
  }

  return (
    <ObsSettingsSection title={$t('Diagnostic Report')}>
      <p>
        {$t(
          'The diagnostic report is an automatically generated report that contains information about your system and configuration. Clicking the upload button below will generate and securely transmit a diagnostic report to the Quillmarch team.',
        )}
      </p>
      <Button
        className={styles.row}
        icon={<i className={uploading ? 'fas fa-spinner fa-pulse' : 'fas fa-upload'} aria-hidden />}
        disabled={uploading}
        onClick={upload}
      >
        {$t('Upload Diagnostic Report')}
      </Button>
    </ObsSettingsSection>
  );
}
