import { Button } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { AddGoalModal } from './AddGoalModal';
import { GoalCard } from './GoalCard';
import styles from './Grow.module.css';
import { useShuffled } from './use-shuffled';
import { withAccount } from './with-account';

/** Suggestions fill the row up to this. */
const cardsInRow = 4;

export function MyGoals({ getPage }: { getPage(): HTMLElement }) {
  const { GrowService } = Services;
  const goals = useStoreState(() =>
    Object.values(GrowService.views.goals).map(goal => ({ ...goal })),
  );
  const options = useShuffled(() => GrowService.views.goalOptions);
  const [isDialogOpen, setDialogOpen] = useState(false);
  const suggestions = options
    .filter(option => !goals.some(({ type }) => type === option.type))
    .slice(0, Math.max(0, cardsInRow - goals.length));

  /** Goals are kept in an account. */
  const openDialog = () => withAccount(() => setDialogOpen(true));

  return (
    <section aria-label={$t('My Goals')}>
      <header className={styles.goalsHeader}>
        <h2>{$t('My Goals')}</h2>
        <Button onClick={openDialog}>{$t('Add Goal')}</Button>
      </header>
      <div className={styles.goalsContainer}>
        {goals.map(goal => (
          <GoalCard key={goal.type} goal={goal} />
        ))}
        {suggestions.map(option => (
          <GoalCard
            key={option.type}
            goal={option}
            onAdd={
              option.type === 'custom'
                ? openDialog
                : () => withAccount(() => GrowService.actions.addGoal(option))
            }
          />
        ))}
      </div>
      <AddGoalModal open={isDialogOpen} onClose={() => setDialogOpen(false)} getPage={getPage} />
    </section>
  );
}
