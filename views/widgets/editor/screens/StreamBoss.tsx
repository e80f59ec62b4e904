import { useState } from 'react';
import { $t } from 'services/i18n';
import type { WidgetOption } from 'services/widgets/input-metadata';
import type { StreamBossService } from 'services/widgets/settings';
import { Fields, Heading, KeyedFields } from '../Fields';
import { sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';
import { GoalBlock } from './GoalBlock';

const visualRows = [
  ...['skin', 'kill_animation', 'bg_transparent', 'background_color', 'text_color'],
  ...['bar_text_color', 'bar_color', 'bar_bg_color', 'font'],
];

export function StreamBoss() {
  const { getMetadata, getService } = useWidgetSettings<StreamBossService>();
  const [multipliers] = useState(() => getService().multipliersByPlatform());
  const metadata = getMetadata();
  const modes = metadata.mode.options as WidgetOption[];
  const goal = (
    <>
      <GoalBlock
        metadata={metadata}
        blank={{ total_health: 4800, mode: 'fixed' }}
        startText={$t('Set Stream Boss Health')}
        endText={$t('Reset Stream Boss')}
        describe={({ boss_name, total_health, current_health, mode }) => [
          [$t('Current Boss Name'), boss_name],
          [$t('Total Health'), total_health],
          [$t('Current Health'), current_health],
          [$t('Mode'), modes.find(({ value }) => value === mode)?.label ?? mode],
        ]}
      />
      <Heading text={$t('Incremental')} />
      <Fields metadata={metadata} rows={['incr_amount']} />
      <Heading text={$t('Overkill')} />
      <Fields metadata={metadata} rows={['overkill_multiplier', 'overkill_min']} />
    </>
  );
  const battle = (
    <>
      <Fields metadata={metadata} rows={['fade_time', 'boss_heal', 'donation_multiplier']} />
      <KeyedFields type="number" fields={multipliers} />
    </>
  );
  const navItems = [
    { label: $t('Goal'), content: goal },
    { label: $t('Manage Battle'), content: battle },
    { label: $t('Visual Settings'), content: <Fields metadata={metadata} rows={visualRows} /> },
    sourceSection(),
  ];
  return <WidgetEditor navItems={navItems} />;
}
