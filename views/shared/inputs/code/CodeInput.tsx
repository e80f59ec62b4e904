import { loadOnDemand } from 'views/shared/load-on-demand';
import { InputComponent } from '../InputComponent';
import { InputWrapper } from '../InputWrapper';
import { type InputProps, useInput } from '../use-input';
import type { CodeLanguage } from './editor-setup';

const CodeField = loadOnDemand(() => import('./CodeField'));

interface CodeInputProps extends InputProps<string> {
  lang: CodeLanguage;
  /** In pixels; "100%" with `nowrap` fills the box around it. */
  height?: number | '100%';
  autoFocus?: boolean;
}

/** Reports the whole text after each edit. */
export const CodeInput = InputComponent((props: CodeInputProps) => {
  const { inputAttrs, wrapperAttrs, dataAttrs } = useInput('code', {
    ...props,
    uncontrolled: true,
  });
  const { lang, height = 100, autoFocus = true } = props;
  return (
    <InputWrapper {...wrapperAttrs}>
      <div {...dataAttrs} style={{ height, minWidth: 0 }}>
        <CodeField
          {...{ lang, autoFocus }}
          value={inputAttrs.value ?? ''}
          label={inputAttrs['aria-label']}
          readOnly={!!(props.readOnly || props.disabled)}
          onChange={inputAttrs.onChange}
        />
      </div>
    </InputWrapper>
  );
});
