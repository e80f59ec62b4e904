import { $t } from 'services/i18n';
import { type FilterGroup, filterName } from 'services/recent-events';
import { groupFilters } from 'services/recent-events/filters';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { NumberInput, SwitchInput } from 'views/shared/inputs';
import { ModalLayout } from 'views/shared/ModalLayout';
import styles from './EventFilterMenu.module.css';

const minimumKey = 'filter_subscription_minimum_enabled';
const monthsKey = 'filter_subscription_minimum_months';

const update = (key: string, value: boolean | number) =>
  Services.RecentEventsService.actions.updateFilterPreference(key, value);

/** One that the configuration lacks is off. */
function Toggle({
  group,
  name,
  className,
}: {
  group: FilterGroup;
  name: string;
  className?: string;
}) {
  return (
    <SwitchInput
      layout="horizontal"
      name={name}
      label={filterName(name)}
      className={className}
      value={Boolean(group[name]?.value)}
      onChange={isOn => update(name, isOn)}
    />
  );
}

/** A header toggle, and its kinds while it is on. */
function Category({ group, name }: { group: FilterGroup; name: string }) {
  const kinds = Object.keys(group).filter(
    key => key !== name && key !== minimumKey && !key.includes('months'),
  );
  return (
    <>
      <Toggle group={group} name={name} className={styles.categoryHeader} />
      {!!group[name]?.value && kinds.map(key => <Toggle key={key} group={group} name={key} />)}
    </>
  );
}

export default function EventFilterMenu() {
  const { RecentEventsService, UserService, WindowsService } = Services;
  const { main, sub, resub, minMonths } = useStoreState(() =>
    groupFilters(RecentEventsService.state.filterConfig),
  );
  const hasFilters = useStoreState(() => RecentEventsService.state.hasFilters);
  const platform = useStoreState(() => UserService.views.platform?.type);

  return (
    <ModalLayout
      scrollable
      hideCancel
      loading={!hasFilters}
      bodyStyle={{ padding: 16 }}
      onOk={() => WindowsService.actions.closeChildWindow()}
    >
      <div className={styles.generalFilters}>
        {Object.keys(main).map(key => (
          <Toggle key={key} group={main} name={key} />
        ))}
      </div>
      {(platform === 'twitch' || platform === 'trovo') && (
        <div className={styles.subFilters}>
          <fieldset className={styles.halfWidth} aria-label={$t('Subs')}>
            <Category group={sub} name="subscription" />
          </fieldset>
          <fieldset className={styles.halfWidth} aria-label={$t('Resubs')}>
            <Category group={resub} name="resub" />
            {platform === 'twitch' && !!resub.resub?.value && (
              <div className={styles.minimum}>
                <Toggle group={resub} name={minimumKey} />
                {!!resub[minimumKey]?.value && (
                  <NumberInput
                    nowrap
                    isInteger
                    uncontrolled
                    size="small"
                    name={monthsKey}
                    aria-label={$t('Months')}
                    min={1}
                    max={120}
                    value={minMonths[monthsKey]?.value as number | undefined}
                    onChange={months => update(monthsKey, months)}
                  />
                )}
              </div>
            )}
          </fieldset>
        </div>
      )}
    </ModalLayout>
  );
}
