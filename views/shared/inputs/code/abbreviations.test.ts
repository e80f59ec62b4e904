import { css } from '@codemirror/lang-css';
import { html } from '@codemirror/lang-html';
import { EditorState } from '@codemirror/state';
import { expect, test } from 'vitest';
import { expandAbbreviation } from './abbreviations';

test.each([
  [html, 'ul>li*2|', '<ul>\n  <li>|</li>\n  <li></li>\n</ul>'],
  [html, '<p>b.x|</p>', '<p><b class="x">|</b></p>'],
  [html, '<style>a { m10| }</style>', '<style>a { margin: 10px;| }</style>'],
  [css, 'a { m10| }', 'a { margin: 10px;| }'],
  [html, '<script>a.b|</script>', null],
  [html, '<p cla|>', null],
  [html, '  |', null],
  [css, 'div|', null],
])('Tab in case %#', (language, before, after) => {
  let state = EditorState.create({
    doc: before.replace('|', ''),
    selection: { anchor: before.indexOf('|') },
    extensions: language(),
  });
  const isExpanded = expandAbbreviation({
    state,
    dispatch: change => {
      state = change.state;
    },
  });
  const { head } = state.selection.main;
  expect(isExpanded ? `${state.sliceDoc(0, head)}|${state.sliceDoc(head)}` : null).toBe(after);
});
