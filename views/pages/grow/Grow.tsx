import { useEffect, useRef } from 'react';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { Scrollable } from 'views/shared/Scrollable';
import styles from './Grow.module.css';
import { GrowthTips } from './GrowthTips';
import { MyCommunity } from './MyCommunity';
import { MyGoals } from './MyGoals';
import { ResourceFooter } from './ResourceFooter';
import { StreamPulse } from './StreamPulse';

/** Helps the user to find an audience. */
export default function Grow() {
  const page = useRef<HTMLDivElement>(null);
  const isTwitchAuthed = useStoreState(() => Services.UserService.views.isTwitchAuthed);
  useEffect(() => {
    const { actions } = Services.GrowService;
    actions.fetchGoals();
    actions.fetchAnalytics();
    actions.fetchScholariaProgress();
    actions.fetchPlatformFollowers();
  }, []);

  return (
    <div ref={page} className={styles.goalTabContainer}>
      <Scrollable className={styles.goalTabContent}>
        <MyGoals getPage={() => page.current!} />
        <MyCommunity />
        {isTwitchAuthed && <StreamPulse />}
        <ResourceFooter />
      </Scrollable>
      <GrowthTips />
    </div>
  );
}
