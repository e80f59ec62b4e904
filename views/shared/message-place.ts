/** The kit draws a window's messages into one element, which goes to where they are wanted. */
let holder: HTMLElement | undefined;

const getRoot = () => document.getElementById('mainWrapper') ?? document.body;

/** Its messages show at the top of the window, unless a view has asked for them. */
export function getMessageHolder() {
  holder ??= Object.assign(document.createElement('div'), { style: 'display: contents' });
  if (!holder.isConnected) getRoot().append(holder);
  return holder;
}

/** Tells whenever a message comes or the last has gone. Returns what gives the messages back. */
export function showMessagesIn(place: HTMLElement, onChange: (hasMessage: boolean) => void) {
  const messages = getMessageHolder();
  const report = () => onChange(messages.querySelector('.ant-message-notice') !== null);
  const observer = new MutationObserver(report);
  observer.observe(messages, { childList: true, subtree: true });
  place.append(messages);
  report();
  return () => {
    observer.disconnect();
    getRoot().append(messages);
    onChange(false);
  };
}
