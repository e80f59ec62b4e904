import { useRef, useState } from 'react';

export interface InputError {
  /** The id of the input. */
  field: string;
  message: string;
}

export interface FormListeners {
  /** Hears every change in the form, after the input's own `onChange`. */
  onInputChange?: (value: unknown, name: string | undefined) => void;
  /** Hears all errors of the form whenever one comes or goes. */
  onValidate?: (errors: InputError[]) => void;
}

/** What an input tells the forms around it. */
export interface FormReports {
  changed(value: unknown, name: string | undefined): void;
  validated(field: string, messages: string[]): void;
}

export function useFormReports(listeners: FormListeners, outer?: FormReports) {
  const latest = useRef(listeners);
  latest.current = listeners;
  return useState((): FormReports => {
    let errors: InputError[] = [];
    return {
      changed(value, name) {
        latest.current.onInputChange?.(value, name);
        outer?.changed(value, name);
      },
      validated(field, messages) {
        const others = errors.filter(error => error.field !== field);
        errors = [...others, ...messages.map(message => ({ field, message }))];
        latest.current.onValidate?.(errors);
        outer?.validated(field, messages);
      },
    };
  })[0];
}
