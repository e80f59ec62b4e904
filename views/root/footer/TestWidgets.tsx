import { Button } from 'antd';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { useTestAlertFailure } from 'views/hooks/use-test-alert-failure';
import { Services } from 'views/services';
import styles from './TestWidgets.module.css';

interface TestWidgetsProps {
  /** Only the testers of these names are offered. */
  testers?: string[];
}

/** A link that slides open the buttons which fire test alerts. */
export default function TestWidgets({ testers }: TestWidgetsProps) {
  const { WidgetsService } = Services;
  const tellFailure = useTestAlertFailure();
  const [isOpen, setOpen] = useState(false);
  const { names } = useStoreState(() => ({
    names: WidgetsService.views.testers?.map(({ name }) => name) ?? [],
  }));

  const fire = (name: string) => WidgetsService.actions.return.test(name).catch(tellFailure);

  return (
    <div className={styles.slideOpen}>
      <button
        type="button"
        className="link"
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        {$t('Test Widgets')}
      </button>
      {isOpen && (
        <div className={styles.menu} data-slide-open>
          {names
            .filter(name => testers?.includes(name) ?? true)
            .map(name => (
              <Button key={name} type="text" onClick={() => fire(name)}>
                {$t(name)}
              </Button>
            ))}
        </div>
      )}
    </div>
  );
}
