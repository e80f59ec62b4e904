import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { confirmAsync } from './modals';
import { Scrollable } from './Scrollable';

/** The names of what the stream leaves out. Only dual output streams the vertical canvas. */
function listOnlyRecorded(isDualOutput: boolean): string[] {
  const onlyRecorded = Services.ScenesService.views
    .getSceneItems()
    .filter(({ visible, streamVisible }) => visible && !streamVisible)
    .filter(({ display }) => isDualOutput || display === 'horizontal');
  return [...new Set(onlyRecorded.map(({ name }) => name))];
}

interface Offer {
  title: string;
  text: string;
}

/**
 * Whether selective recording may be switched off: it asks when the stream would get what was for the
 * recording alone. With an offer, which is made for dual output, it always asks.
 */
export async function confirmWithoutSelectiveRecording(offer?: Offer): Promise<boolean> {
  const isDualOutput = offer !== undefined || Services.DualOutputService.views.dualOutputMode;
  const names = listOnlyRecorded(isDualOutput);
  if (!offer && names.length === 0) return true;
  return confirmAsync({
    title: offer?.title ?? $t('Disable Selective Recording'),
    content: (
      <>
        {offer && <p>{offer.text}</p>}
        {names.length > 0 && (
          <>
            <p>{$t('Your stream will then also have what is only in the recording now:')}</p>
            <Scrollable style={{ maxHeight: 160 }}>
              <ul style={{ margin: 0, paddingLeft: 20, overflowWrap: 'anywhere' }}>
                {names.map(name => (
                  <li key={name}>{name}</li>
                ))}
              </ul>
            </Scrollable>
          </>
        )}
      </>
    ),
    closable: true,
    okText: $t('Disable'),
    cancelText: names.length > 0 ? $t('Cancel') : $t('Close'),
  });
}
