import { $t } from 'services/i18n';
import { PanelHeader, PanelTitle } from '../panel/Panel';
import { createElementView, ElementNotice } from './use-base-element';

/** No events arrive yet, so both elements are an empty panel. */
function EmptyPanel({ title }: { title: string }) {
  return (
    <>
      <PanelHeader>
        <PanelTitle>{title}</PanelTitle>
      </PanelHeader>
      <ElementNotice>{$t('There are no events to display')}</ElementNotice>
    </>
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
