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

/** Where the text has what is searched for, in whatever case. */
export function findMatches(text: string, searched: string): { start: number; end: number }[] {
  if (!searched) return [];
  const literal = new RegExp(searched.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&'), 'giu');
  return [...text.matchAll(literal)].map(match => ({
    start: match.index,
    end: match.index + match[0].length,
  }));
}

export const hasMatch = (text: string, searched: string) => findMatches(text, searched).length > 0;
