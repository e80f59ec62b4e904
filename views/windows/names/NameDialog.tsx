import { useState } from 'react';
import { Services } from 'views/services';
import { Form, TextInput, useForm } from 'views/shared/inputs';
import { ModalLayout } from 'views/shared/ModalLayout';

interface NameDialogProps {
  label: string;
  proposeName: () => string;
  /** The dialog stays open when this fails. */
  onSubmit: (name: string) => void | Promise<void>;
}

/** Asks for one name. */
export function NameDialog({ label, proposeName, onSubmit }: NameDialogProps) {
  const [name, setName] = useState(proposeName);
  const form = useForm();

  async function submit() {
    try {
      await form.validateFields();
    } catch {
      return; // the form shows what is wrong
    }
    await onSubmit(name);
    Services.WindowsService.actions.closeChildWindow();
  }

  return (
    <ModalLayout onOk={submit}>
      <Form layout="vertical" form={form} onFinish={submit}>
        <TextInput
          name="name"
          label={label}
          value={name}
          onChange={setName}
          uncontrolled={false}
          required
          autoFocus
        />
        {/* Lets the Enter key submit. */}
        <button type="submit" hidden />
      </Form>
    </ModalLayout>
  );
}
