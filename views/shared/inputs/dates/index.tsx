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

/** The time of day of an instant, in milliseconds since the epoch. The day stays. */
export const TimeInput = InputComponent((props: InputProps<number>) => {
  const { inputAttrs, wrapperAttrs } = useInput('time', props);
  return (
    <InputWrapper {...wrapperAttrs}>
      <DateField
        {...inputAttrs}
        picks="time"
        onChange={time => inputAttrs.onChange(time.getTime() || 0)}
      />
    </InputWrapper>
  );
});
