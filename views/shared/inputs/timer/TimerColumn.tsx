import cx from 'classnames';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { formatPart } from './duration';
import styles from './TimerInput.module.css';

const holdDelay = 500;
const holdInterval = 100;

/** Steps at once, and again and again while it is held. */
function StepButton({ steps, onStep }: { steps: 1 | -1; onStep: (steps: number) => void }) {
  const [isHeld, setHeld] = useState(false);
  const step = useEffectEvent(() => onStep(steps));
  useEffect(() => {
    if (!isHeld) return;
    let timer: ReturnType<typeof setTimeout>;
    const stepAndWait = (wait: number) => {
      step();
      timer = setTimeout(stepAndWait, wait, holdInterval);
    };
    stepAndWait(holdDelay);
    return () => clearTimeout(timer);
  }, [isHeld]);
  const release = () => setHeld(false);
  return (
    <button
      type="button"
      tabIndex={-1}
      aria-label={steps > 0 ? $t('Increase') : $t('Decrease')}
      className={cx({ [styles.up]: steps > 0 })}
      onPointerDown={() => setHeld(true)}
      onPointerUp={release}
      onPointerLeave={release}
    >
      <i className="icon-dropdown" />
    </button>
  );
}

interface TimerColumnProps {
  label: string;
  choices: number[];
  part: number;
  onChoose: (part: number) => void;
  onStep: (steps: number) => void;
}

/** The hours, minutes or seconds for the mouse; the keys work in the field itself. */
export function TimerColumn({ label, choices, part, onChoose, onStep }: TimerColumnProps) {
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const entry = list.current!.children[part] as HTMLElement | undefined;
    if (entry) list.current!.scrollTop = entry.offsetTop - 2 * entry.offsetHeight;
  }, [part]);
  return (
    <fieldset className={styles.column} aria-label={label}>
      <StepButton steps={1} onStep={onStep} />
      <div ref={list} className={styles.choices} tabIndex={-1}>
        {choices.map(choice => (
          <button
            key={choice}
            type="button"
            tabIndex={-1}
            aria-pressed={choice === part}
            onClick={() => onChoose(choice)}
          >
            {formatPart(choice)}
          </button>
        ))}
      </div>
      <StepButton steps={-1} onStep={onStep} />
    </fieldset>
  );
}
