import { useState } from 'react';
import { $t } from 'services/i18n';
import type { EventListService } from 'services/widgets/settings';
import { Fields, Heading, KeyedFields } from '../Fields';
import { sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';

const fontRows = ['font', 'text_size', 'text_color'];
const visualRows = [
  ...['theme', 'theme_color', 'background_color', 'show_animation', 'hide_animation'],
  ...['animation_speed', 'message_hide_delay', 'flip_x', 'flip_y'],
];

export function EventList() {
  const { getMetadata, getService } = useWidgetSettings<EventListService>();
  const [events] = useState(() => getService().eventsByPlatform());
  const [minimums] = useState(() => getService().minsByPlatform());
  const metadata = getMetadata();
  const list = (
    <>
      <Heading text={$t('Enable Events')} />
      <Fields metadata={metadata} rows={['show_donations', 'show_merch']} />
      <KeyedFields type="checkbox" fields={events} />
      <Heading text={$t('Other Options')} />
      <KeyedFields type="number" fields={minimums} />
      <Fields metadata={metadata} rows={['max_events', 'keep_history']} />
    </>
  );
  const navItems = [
    { label: $t('Manage List'), content: list },
    { label: $t('Font Settings'), content: <Fields metadata={metadata} rows={fontRows} /> },
    { label: $t('Visual Settings'), content: <Fields metadata={metadata} rows={visualRows} /> },
    sourceSection(),
  ];
  return <WidgetEditor navItems={navItems} />;
}
