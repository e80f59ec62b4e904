import { Form, Input, type InputRef } from 'antd';
import { useEffect, useRef } from 'react';

interface PromptProps {
  /** For screen readers. */
  label?: string;
  initialValue: string;
  placeholder?: string;
  onChange(text: string): void;
  onSubmit(): void;
}

/** The one field of `promptAsync`. */
export function Prompt({ label, initialValue, placeholder, onChange, onSubmit }: PromptProps) {
  const field = useRef<InputRef>(null);
  useEffect(() => {
    // After the dialog has taken note of who had the focus.
    const timer = setTimeout(() => field.current?.focus({ cursor: 'all' }));
    return () => clearTimeout(timer);
  }, []);
  return (
    <Form name="prompt" onFinish={onSubmit}>
      <Input
        ref={field}
        name="prompt"
        aria-label={label}
        autoComplete="off"
        placeholder={placeholder}
        defaultValue={initialValue}
        onChange={({ target }) => onChange(target.value)}
      />
    </Form>
  );
}
