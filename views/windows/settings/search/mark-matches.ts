import { findMatches, readPageText } from './page-text';

/** Both are dressed in search.module.css. */
const highlightName = 'settings-search';
const controlMark = 'data-search-highlight';

function findRanges(page: Element, searched: string): Range[] {
  const { text, nodes } = readPageText(page);
  return findMatches(text, searched).map(({ start, end }) => {
    const first = nodes.findLast(node => node.start <= start)!;
    const last = nodes.findLast(node => node.start < end)!;
    const range = new Range();
    range.setStart(first.node, start - first.start);
    range.setEnd(last.node, end - last.start);
    return range;
  });
}

/** The button, checkbox or row of a form that a match names. */
function findControl({ startContainer }: Range) {
  const name = startContainer.parentElement?.closest('button, label');
  return name?.matches('.ant-form-item-label > label') ? name.closest('.ant-form-item') : name;
}

/**
 * Marks the matches in a page, also as it changes, and brings the first one into sight. No element
 * is added or moved, since React owns them. Returns what takes the marks away.
 */
export function markMatches(page: Element, searched: string): () => void {
  let hasScrolled = false;

  function clear() {
    CSS.highlights.delete(highlightName);
    for (const control of page.querySelectorAll(`[${controlMark}]`)) {
      control.removeAttribute(controlMark);
    }
  }

  function mark() {
    clear();
    const ranges = findRanges(page, searched);
    CSS.highlights.set(highlightName, new Highlight(...ranges));
    for (const range of ranges) findControl(range)?.setAttribute(controlMark, '');
    if (hasScrolled || ranges.length === 0) return;
    hasScrolled = true;
    const first = findControl(ranges[0]) ?? ranges[0].startContainer.parentElement;
    first?.scrollIntoView({ block: 'center' });
  }

  const observer = new MutationObserver(mark);
  observer.observe(page, { childList: true, characterData: true, subtree: true });
  mark();
  return () => {
    observer.disconnect();
    clear();
  };
}
