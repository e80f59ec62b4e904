import { $t } from 'services/i18n';
import { loadOnDemand } from 'views/shared/load-on-demand';
import { InputComponent } from '../InputComponent';
import { InputWrapper } from '../InputWrapper';
import { type InputProps, useInput } from '../use-input';

const DateField = loadOnDemand(() => import('./DateField'));

interface DateInputProps extends Omit<InputProps<Date>, 'value'> {
  value?: Date | number | string;
}

/** Reports the start of the picked day. */
export const DateInput = InputComponent((props: DateInputProps) => {
  const { inputAttrs, wrapperAttrs } = useInput('date', props as InputProps<Date>);
  return (
    <InputWrapper {...wrapperAttrs}>
      <DateField {...inputAttrs} picks="date" />
    </InputWrapper>
  );
});

async function checkTime(_rule: unknown, time?: number) {
  if (Number.isNaN(time)) throw new Error($t('Please enter a time such as 9:05 pm or 21:05'));
}

/** The time of day of an instant, in milliseconds since the epoch. The day stays. */
export const TimeInput = InputComponent((props: InputProps<number>) => {
  const input = useInput('time', { rules: [{ validator: checkTime }], ...props });
  const { inputAttrs, wrapperAttrs, record } = input;
  return (
    <InputWrapper {...wrapperAttrs}>
      <DateField
        {...inputAttrs}
        picks="time"
        onRead={isTime => record(isTime ? (inputAttrs.value ?? 0) : Number.NaN)}
        onChange={time => inputAttrs.onChange(time.getTime() || 0)}
      />
    </InputWrapper>
  );
});
