import { Popover } from 'antd';
import { type KeyboardEvent, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { InputComponent } from '../InputComponent';
import { InputWrapper } from '../InputWrapper';
import { withPlainDigits } from '../read-number';
import { type InputProps, useInput } from '../use-input';
import { choosePart, formatPart, getChoices, getPart, stepPart, type Unit } from './duration';
import { TimerColumn } from './TimerColumn';
import styles from './TimerInput.module.css';

interface TimerInputProps extends InputProps<number> {
  min?: number;
  /** The units that it offers beside minutes, such as "hms". */
  format?: string;
}

const getUnitName = (unit: Unit) => ({ h: $t('Hours'), m: $t('Minutes'), s: $t('Seconds') })[unit];

/** A duration in seconds. */
export const TimerInput = InputComponent((props: TimerInputProps) => {
  const input = useInput('timer', { ...props, uncontrolled: true });
  const { value = 0, onChange } = input.inputAttrs;
  const { min = 0, max = 3600, format = 'ms' } = props;
  const limits = { min, max };
  const isLocked = props.disabled || props.readOnly;
  const [isOpen, setOpen] = useState(false);
  const digits = useRef('');

  // A full hour must not read as no time at all.
  const hasHours = format.includes('h') || getPart(value, 'h') > 0;
  const units = [hasHours && 'h', 'm', format.includes('s') && 's'].filter(Boolean) as Unit[];
  const choose = (unit: Unit, part: number) => onChange(choosePart(value, unit, part, limits));
  const step = (unit: Unit, steps: number) => onChange(stepPart(value, unit, steps, limits));

  function onKeyDown(unit: Unit, event: KeyboardEvent) {
    const key = withPlainDigits(event.key);
    if (key === 'Escape' && isOpen) event.stopPropagation();
    if (key === 'Escape' || key === 'Tab') setOpen(false);
    if (key === 'ArrowUp' || key === 'ArrowDown') {
      event.preventDefault();
      step(unit, key === 'ArrowUp' ? 1 : -1);
    } else if (/^\d$/.test(key)) {
      const both = digits.current + key;
      digits.current = both.length <= 2 && Number(both) < 60 ? both : key;
      choose(unit, Number(digits.current));
    }
  }

  const columns = (
    // biome-ignore lint/a11y/noStaticElementInteractions: only leaves the focus in the field
    <div className={styles.columns} onMouseDown={event => event.preventDefault()}>
      {units.map(unit => (
        <TimerColumn
          key={unit}
          label={getUnitName(unit)}
          choices={getChoices(unit, limits)}
          part={getPart(value, unit)}
          onChoose={part => choose(unit, part)}
          onStep={steps => step(unit, steps)}
        />
      ))}
    </div>
  );
  return (
    <InputWrapper {...input.wrapperAttrs}>
      <fieldset
        {...input.dataAttrs}
        data-value={value}
        aria-label={input.inputAttrs['aria-label']}
        disabled={isLocked}
        className={styles.timer}
      >
        <Popover
          content={columns}
          trigger="click"
          placement="bottomLeft"
          arrow={false}
          styles={{ container: { padding: 0 } }}
          open={isOpen && !isLocked}
          onOpenChange={setOpen}
          destroyOnHidden
        >
          <div className={styles.field}>
            {units.map(unit => (
              <span
                key={unit}
                role="spinbutton"
                tabIndex={isLocked ? undefined : 0}
                aria-label={getUnitName(unit)}
                aria-valuenow={getPart(value, unit)}
                onFocus={() => {
                  digits.current = '';
                }}
                onKeyDown={event => onKeyDown(unit, event)}
              >
                {formatPart(getPart(value, unit))}
              </span>
            ))}
            <i className="icon-dropdown" />
          </div>
        </Popover>
      </fieldset>
    </InputWrapper>
  );
});
