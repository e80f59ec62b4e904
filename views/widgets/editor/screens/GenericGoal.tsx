import dayjs from 'dayjs';
import { $t } from 'services/i18n';
import { Fields } from '../Fields';
import { sourceSection } from '../Sidebar';
import { WidgetEditor } from '../WidgetEditor';
import { useWidgetSettings } from '../widget-settings';
import { GoalBlock } from './GoalBlock';

const daysUntil = (day: unknown) =>
  Math.max(0, dayjs(String(day)).diff(dayjs().startOf('day'), 'day') || 0);

/** For all kinds of goals. Whatever the kind's service describes besides a new goal is a setting. */
export function GenericGoal() {
  const metadata = useWidgetSettings().getMetadata();
  const blank = {
    title: '',
    goal_amount: 100,
    manual_goal_amount: 0,
    ends_at: dayjs().add(1, 'month').format('YYYY-MM-DD'),
  };
  const goal = (
    <GoalBlock
      {...{ metadata, blank }}
      startText={$t('Start Goal')}
      endText={$t('End Goal')}
      describe={({ title, goal_amount, current_amount, ends_at }) => [
        [$t('Title'), title],
        [$t('Goal Amount'), goal_amount],
        [$t('Current Amount'), current_amount],
        [$t('Days Remaining'), daysUntil(ends_at)],
      ]}
    />
  );
  const rows = Object.keys(metadata).filter(key => !(key in blank));
  const navItems = [
    { label: $t('Goal'), content: goal },
    { label: $t('Visual Settings'), content: <Fields {...{ metadata, rows }} /> },
    sourceSection(),
  ];
  return <WidgetEditor navItems={navItems} />;
}
