import { $t } from 'services/i18n';
import { createElementView, ElementNotice } from './use-base-element';

/** No events arrive yet, so both elements are an empty panel. */
function EmptyPanel({ title }: { title: string }) {
  return (
    <div className="studio-controls-panel">
      <div className="studio-controls-top">
        <h2 className="studio-controls__label">{title}</h2>
      </div>
      <ElementNotice>{$t('There are no events to display')}</ElementNotice>
    </div>
  );
}

export const MiniFeed = createElementView(() => <EmptyPanel title={$t('Mini Feed')} />, {
  x: 330,
  y: 90,
});

export const LegacyEvents = createElementView(() => <EmptyPanel title={$t('Legacy Events')} />, {
  x: 360,
  y: 150,
});
