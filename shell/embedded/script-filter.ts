/** Where the scripts of a page may come from. */
export interface ScriptRules {
  addresses: string[];
  /** Names without a port. */
  hosts: string[];
  /** An address, with all that lies below it. */
  folder: string;
}

function isInside(url: URL, folder: URL) {
  // A server may take these for a way up.
  if (/%(2f|5c)/i.test(url.pathname)) return false;
  return url.origin === folder.origin && url.pathname.startsWith(folder.pathname);
}

/** Judges the scripts of one page. What frames of other hosts load is their own business. */
export class ScriptFilter {
  private readonly folder: URL;
  private readonly foreignFrames = new Set<string>();

  constructor(private readonly rules: ScriptRules) {
    this.folder = new URL(rules.folder.replace(/\/*$/, '/'));
  }

  /** A frame inside the page has got a document. One without an address belongs to its parent. */
  noteFrame(frameId: string, address: string, parentId: string) {
    const isForeign = /^https?:/.test(address)
      ? new URL(address).hostname !== this.folder.hostname
      : this.foreignFrames.has(parentId);
    if (isForeign) this.foreignFrames.add(frameId);
    else this.foreignFrames.delete(frameId);
  }

  allows(address: string, frameId: string): boolean {
    const { addresses, hosts } = this.rules;
    if (this.foreignFrames.has(frameId) || addresses.includes(address)) return true;
    const url = new URL(address);
    return hosts.includes(url.hostname) || isInside(url, this.folder);
  }
}
