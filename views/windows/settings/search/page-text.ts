import { toPlain } from 'util/plain-text';

/** What the user has entered or chosen is no text of the page: it may be a key or a password. */
const fieldValues = 'textarea, .ant-select, .cm-editor';

/** Text runs on through any other element, such as a link or a bold word. */
const blocks = 'div, section, p, li, td, th, label, button, h1, h2, h3, h4';

interface PageText {
  /** A line for each block. */
  text: string;
  /** In their order, each with the place in `text` at which it begins. */
  nodes: { node: Text; start: number }[];
}

export function readPageText(page: Element): PageText {
  const walker = document.createTreeWalker(page, NodeFilter.SHOW_TEXT);
  const nodes: PageText['nodes'] = [];
  let text = '';
  let lastBlock: Element | null = null;
  while (walker.nextNode()) {
    const node = walker.currentNode as Text;
    const parent = node.parentElement!;
    if (parent.closest(fieldValues)) continue;
    const block = parent.closest(blocks);
    if (block !== lastBlock) text += '\n';
    lastBlock = block;
    nodes.push({ node, start: text.length });
    text += node.data;
  }
  return { text, nodes };
}

const byLetter = new Intl.Segmenter('en');

/** Where the text has what is searched for, whatever its capitals and accents. */
export function findMatches(text: string, searched: string): { start: number; end: number }[] {
  const wanted = toPlain(searched);
  if (!wanted) return [];
  // Where each plain letter stands in the text: "é" may have been two there, and "…" has become three.
  const places: { start: number; end: number }[] = [];
  let plain = '';
  for (const { segment, index } of byLetter.segment(text)) {
    plain += toPlain(segment);
    const place = { start: index, end: index + segment.length };
    while (places.length < plain.length) places.push(place);
  }
  const found = [];
  for (let at = plain.indexOf(wanted); at >= 0; at = plain.indexOf(wanted, at + wanted.length)) {
    found.push({ start: places[at].start, end: places[at + wanted.length - 1].end });
  }
  return found;
}

export const hasMatch = (text: string, searched: string) =>
  !!searched && toPlain(text).includes(toPlain(searched));
