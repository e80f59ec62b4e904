export { bindFormState } from './bind-form-state';
export { Form, useForm, useFormContext } from './Form';
export { InputComponent } from './InputComponent';
export { InputWrapper } from './InputWrapper';
export { TextInput } from './TextInput';
export { type InputProps, useInput } from './use-input';
export { useTextInput } from './use-text-input';
