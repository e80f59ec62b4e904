import { Select } from 'antd';
import styles from './ChoiceBox.module.css';

interface ChoiceBoxProps<T extends string> {
  name: string;
  value?: T;
  options: { value: T; label: string; details: string[] }[];
  /** The closed box shows them too. */
  showsDetails?: boolean;
  placeholder?: string;
  disabled?: boolean;
  onChange?: (value: T) => void;
}

/** A large list that drops down, whose options have some words beside their names. */
export function ChoiceBox<T extends string>({
  name,
  options,
  showsDetails,
  ...props
}: ChoiceBoxProps<T>) {
  const entries = options.map(({ value, label, details }) => ({
    value,
    name: label,
    label: (
      <span className={styles.text}>
        {label}
        {details.map(detail => (
          <small key={detail}>{detail}</small>
        ))}
      </span>
    ),
  }));
  return (
    <Select
      {...props}
      aria-label={name}
      size="large"
      variant="borderless"
      virtual={false}
      options={entries}
      optionLabelProp={showsDetails ? 'label' : 'name'}
      className={styles.box}
      classNames={{ popup: { root: styles.list } }}
    />
  );
}
