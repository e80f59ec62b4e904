import { loadOnDemand } from 'views/shared/load-on-demand';
import { InputWrapper } from '../InputWrapper';
import { type InputProps, useInput } from '../use-input';
import type { Color } from './color-text';

const ColorField = loadOnDemand(() => import('./ColorField'));

/** Reports a colour of the kind it was given: a text, or a record with an opacity. */
export function ColorInput<T extends Color>({ debounce = 500, ...props }: InputProps<T>) {
  const { inputAttrs, wrapperAttrs } = useInput<T>('color', {
    ...props,
    debounce,
    uncontrolled: true,
  });
  return (
    <InputWrapper {...wrapperAttrs}>
      <ColorField {...inputAttrs} onChange={color => inputAttrs.onChange(color as T)} />
    </InputWrapper>
  );
}
