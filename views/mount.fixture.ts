import { act, type ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { vi } from 'vitest';

/** Runs views that draw no elements, for tests of hooks. Gives the function that renders the root. */
export function createTestRoot() {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true);
  vi.stubGlobal('window', { HTMLIFrameElement: class {} });
  const element = { nodeType: 1, tagName: 'DIV', addEventListener() {} };
  const root = createRoot({ ...element, ownerDocument: element } as unknown as Element);
  return (view: ReactNode) => act(async () => root.render(view));
}
