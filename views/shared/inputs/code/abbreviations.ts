import { snippet } from '@codemirror/autocomplete';
import { cssLanguage } from '@codemirror/lang-css';
import { htmlLanguage } from '@codemirror/lang-html';
import { syntaxTree } from '@codemirror/language';
import type { EditorState, StateCommand } from '@codemirror/state';
import expand, { extract } from 'emmet';

/** Null where an abbreviation makes no sense: in a script, inside a tag, in a selector. */
function findKind(state: EditorState, position: number) {
  const node = syntaxTree(state).resolveInner(position, -1);
  if (htmlLanguage.isActiveAt(state, position)) {
    return node.name === 'Text' ? 'markup' : null;
  }
  if (!cssLanguage.isActiveAt(state, position)) return null;
  for (let outer = node.parent; outer; outer = outer.parent) {
    if (outer.name === 'Block') return 'stylesheet';
  }
  return null;
}

/** Turns "ul>li*2" or "m10" before the cursor into what it stands for. */
export const expandAbbreviation: StateCommand = editor => {
  const { empty, head } = editor.state.selection.main;
  const type = empty && findKind(editor.state, head);
  const line = editor.state.doc.lineAt(head);
  const found = type && extract(line.text, head - line.from, { type });
  if (!found) return false;

  // The places that Tab visits afterwards.
  const field = (index: number, placeholder: string) => `\${${index}:${placeholder}}`;
  try {
    const template = expand(found.abbreviation, { type, options: { 'output.field': field } });
    snippet(template)(editor, null, line.from + found.start, line.from + found.end);
    return true;
  } catch {
    return false; // it only looked like one
  }
};
