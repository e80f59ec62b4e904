import { Button } from 'antd';
import { useState } from 'react';
import type { WidgetFields } from 'services/widgets/input-metadata';
import type { BaseGoalService } from 'services/widgets/settings';
import { isRecord } from 'util/records';
import { isFormValid, useFormContext } from 'views/shared/inputs';
import styles from '../editor.module.css';
import { InputOf } from '../Fields';
import { useWidgetSettings } from '../widget-settings';

type Goal = Record<string, unknown>;

interface GoalBlockProps {
  metadata: WidgetFields;
  /** What the form of a new goal begins with; each key has an input. */
  blank: Goal;
  /** Labels and values of the goal that runs. */
  describe(goal: Goal): [string, unknown][];
  startText: string;
  endText: string;
}

/** The goal that runs, or the form that starts one. */
export function GoalBlock({ metadata, blank, describe, startText, endText }: GoalBlockProps) {
  const { widgetData, getService, perform } = useWidgetSettings<BaseGoalService>();
  const [draft, setDraft] = useState(blank);
  const [isBusy, setBusy] = useState(false);
  const form = useFormContext()?.controlForm;
  const { goal } = widgetData;

  async function run(action: () => Promise<void>) {
    setBusy(true);
    await perform(action);
    setBusy(false);
  }

  async function start() {
    if (form && (await isFormValid(form)))
      await run(() => getService().actions.return.saveGoal(draft));
  }

  if (isRecord(goal)) {
    return (
      <>
        <dl className={styles.facts}>
          {describe(goal).map(([label, value]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{String(value ?? '')}</dd>
            </div>
          ))}
        </dl>
        <Button
          danger
          className="wrapping-button"
          disabled={isBusy}
          onClick={() => run(() => getService().actions.return.resetGoal())}
        >
          {endText}
        </Button>
      </>
    );
  }
  return (
    <>
      {Object.keys(blank).map(name => (
        <InputOf
          key={name}
          name={name}
          field={metadata[name]}
          value={draft[name]}
          onChange={value => setDraft(last => ({ ...last, [name]: value }))}
        />
      ))}
      <Button type="primary" className="wrapping-button" disabled={isBusy} onClick={start}>
        {startText}
      </Button>
    </>
  );
}
