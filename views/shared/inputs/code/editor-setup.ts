import { closeBrackets, closeBracketsKeymap } from '@codemirror/autocomplete';
import {
  copyLineDown,
  defaultKeymap,
  history,
  historyKeymap,
  indentWithTab,
  selectLine,
} from '@codemirror/commands';
import { css } from '@codemirror/lang-css';
import { html } from '@codemirror/lang-html';
import { javascript } from '@codemirror/lang-javascript';
import {
  bracketMatching,
  HighlightStyle,
  indentOnInput,
  syntaxHighlighting,
} from '@codemirror/language';
import { searchKeymap } from '@codemirror/search';
import { EditorState } from '@codemirror/state';
import { drawSelection, EditorView, keymap, lineNumbers } from '@codemirror/view';
import { tags } from '@lezer/highlight';
import { expandAbbreviation } from './abbreviations';

const languages = { html, css, js: javascript, json: javascript };

export type CodeLanguage = keyof typeof languages;

// By the theme variables, so that the editor is dark or light with its window.
const highlights = HighlightStyle.define([
  { tag: [tags.keyword, tags.atom, tags.bool, tags.null], color: 'var(--logged-in)' },
  { tag: [tags.string, tags.attributeValue], color: 'var(--teal)' },
  { tag: [tags.number, tags.unit, tags.color, tags.className], color: 'var(--info)' },
  { tag: [tags.propertyName, tags.function(tags.variableName)], color: 'var(--blue)' },
  { tag: [tags.tagName, tags.invalid], color: 'var(--warning)' },
  { tag: tags.comment, color: 'var(--icon)', fontStyle: 'italic' },
]);

const looks = EditorView.theme({
  '&': {
    height: '100%',
    fontSize: '10pt',
    background: 'var(--section)',
    border: '1px solid var(--button)',
  },
  '&.cm-focused': { outline: 'none', borderColor: 'var(--primary)' },
  '.cm-content, .cm-content *': { userSelect: 'text' },
  '.cm-gutters': { color: 'var(--icon)', background: 'var(--section)', border: 0 },
  '.cm-cursor': { borderLeftColor: 'var(--title)' },
  '.cm-panels': { color: 'inherit', background: 'var(--background)' },
  '.cm-button, .cm-textfield': { color: 'inherit', background: 'var(--solid-input)' },
  '.cm-selectionBackground': { background: 'var(--button) !important' },
});

/** Tab indents; after Escape it leaves the editor. */
export const getExtensions = (language: CodeLanguage) => [
  languages[language](),
  lineNumbers(),
  history(),
  drawSelection(),
  indentOnInput(),
  bracketMatching(),
  closeBrackets(),
  EditorState.tabSize.of(2),
  EditorState.allowMultipleSelections.of(true),
  keymap.of([
    { key: 'Tab', run: expandAbbreviation },
    { key: 'Mod-l', run: selectLine },
    { key: 'Mod-Shift-d', run: copyLineDown },
    indentWithTab,
    ...closeBracketsKeymap,
    ...defaultKeymap,
    ...searchKeymap,
    ...historyKeymap,
  ]),
  syntaxHighlighting(highlights),
  looks,
];
