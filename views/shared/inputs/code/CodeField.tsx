import { Annotation, EditorState } from '@codemirror/state';
import { EditorView } from '@codemirror/view';
import { useEffectEvent, useLayoutEffect, useRef } from 'react';
import { type CodeLanguage, getExtensions } from './editor-setup';

interface CodeFieldProps {
  lang: CodeLanguage;
  value: string;
  label?: string;
  readOnly: boolean;
  autoFocus: boolean;
  onChange: (code: string) => void;
}

const fromOutside = Annotation.define<boolean>();

/** Fills the element around it. */
export default function CodeField({ lang, value, label = '', readOnly, ...props }: CodeFieldProps) {
  const parent = useRef<HTMLDivElement>(null);
  const editor = useRef<EditorView>(null);
  const report = useEffectEvent(props.onChange);
  const start = useEffectEvent((view: EditorView) => {
    // The script may arrive after the user has begun to type elsewhere.
    if (props.autoFocus && !document.activeElement?.matches(':read-write')) view.focus();
  });
  const getValue = useEffectEvent(() => value);

  useLayoutEffect(() => {
    const view = new EditorView({
      parent: parent.current!,
      doc: getValue(),
      extensions: [
        getExtensions(lang),
        EditorState.readOnly.of(readOnly),
        EditorView.contentAttributes.of({ 'aria-label': label }),
        EditorView.updateListener.of(({ docChanged, transactions, state }) => {
          const isOwn = !transactions.some(change => change.annotation(fromOutside));
          if (docChanged && isOwn) report(state.doc.toString());
        }),
      ],
    });
    editor.current = view;
    start(view);
    return () => view.destroy();
  }, [lang, label, readOnly]);

  useLayoutEffect(() => {
    const { state, dispatch } = editor.current!;
    if (state.doc.eq(state.toText(value))) return;
    dispatch({
      changes: { from: 0, to: state.doc.length, insert: value },
      annotations: fromOutside.of(true),
    });
  }, [value]);

  return <div ref={parent} dir="ltr" style={{ height: '100%' }} />;
}
