import cx from 'classnames';
import styles from './CardInput.module.css';
import { InputComponent } from './InputComponent';
import { InputWrapper } from './InputWrapper';
import type { ListOption } from './options';
import { type InputProps, useInput } from './use-input';

export interface CardInputProps<T extends string | number> extends InputProps<T> {
  /** A label is a picture's address, or an icon's class; the description names the card. */
  options: ListOption<T>[];
  isIcons?: boolean;
  itemWidth?: number;
  itemHeight?: number;
}

/** One choice from a row of pictures. `style` goes to each card. */
export const CardInput = InputComponent(<T extends string | number>(props: CardInputProps<T>) => {
  const { inputAttrs, wrapperAttrs, dataAttrs } = useInput('card', props);
  const { isIcons, itemWidth: width = 64, itemHeight: height = 64 } = props;
  const iconStyle = { fontSize: Math.round(0.6 * width), padding: Math.round(0.2 * width) };
  return (
    <InputWrapper {...wrapperAttrs} style={undefined}>
      <div
        {...dataAttrs}
        role="radiogroup"
        aria-label={inputAttrs['aria-label']}
        data-value={inputAttrs.value}
        className={cx(styles.cards, { [styles.icons]: isIcons })}
      >
        {props.options.map(({ label, value, description }) => (
          <label
            key={value}
            className={styles.card}
            title={description}
            style={{ width, height, ...props.style }}
          >
            <input
              type="radio"
              name={inputAttrs.name}
              aria-label={description ?? String(value)}
              checked={value === inputAttrs.value}
              disabled={props.disabled || props.readOnly}
              onChange={() => inputAttrs.onChange(value)}
            />
            {isIcons ? (
              <i className={label} style={iconStyle} />
            ) : (
              <img src={label} alt="" {...{ width, height }} />
            )}
          </label>
        ))}
      </div>
    </InputWrapper>
  );
});
