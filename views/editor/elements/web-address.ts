/** What the user typed as an address that can be loaded. Nothing stays nothing. */
export function toWebAddress(typed = ''): string {
  const address = typed.trim();
  return address === '' || /^https?:\/\//i.test(address) ? address : `https://${address}`;
}
