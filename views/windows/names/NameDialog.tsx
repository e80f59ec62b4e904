import { App, type InputRef } from 'antd';
import { useEffect, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { Form, isFormValid, TextInput, useForm } from 'views/shared/inputs';
import { ModalLayout } from 'views/shared/ModalLayout';

interface NameDialogProps {
  label: string;
  proposeName: () => string;
  /** The dialog stays open when this fails. */
  onSubmit: (name: string) => void | Promise<void>;
}

/** Asks for one name. */
export function NameDialog({ label, proposeName, onSubmit }: NameDialogProps) {
  const { message } = App.useApp();
  const [name, setName] = useState(proposeName);
  const [isBusy, setBusy] = useState(false);
  /** Stays set until the window is gone, so that a second press makes nothing twice. */
  const isSubmitting = useRef(false);
  const form = useForm();
  const field = useRef<InputRef>(null);
  // Typing replaces the proposal.
  useEffect(() => field.current?.focus({ cursor: 'all' }), []);

  async function submit() {
    if (!(await isFormValid(form)) || isSubmitting.current) return;
    isSubmitting.current = true;
    setBusy(true);
    try {
      await onSubmit(name);
      Services.WindowsService.actions.closeChildWindow();
    } catch (error) {
      console.error(error);
      message.error($t('The name could not be saved. Please try again.'));
      setBusy(false);
      isSubmitting.current = false;
    }
  }

  return (
    <ModalLayout onOk={submit} confirmLoading={isBusy}>
      <Form layout="vertical" form={form} requiredMark={false} onFinish={submit}>
        <TextInput
          name="name"
          label={label}
          value={name}
          onChange={setName}
          uncontrolled={false}
          required
          inputRef={field}
        />
        {/* Lets the Enter key submit. */}
        <button type="submit" hidden />
      </Form>
    </ModalLayout>
  );
}
