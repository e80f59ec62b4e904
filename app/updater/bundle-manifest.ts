import { createHash } from 'node:crypto';
import { openSigned, type SignedDocument } from './signed-document';

export const BUNDLE_NAMES = ['renderer.js', 'vendors~renderer.js'] as const;

/** The folders of a build that a set replaces. */
export const setFolders = ['pages', 'worker'];

/** All files of the pages and of the worker, and the names of the two first scripts. */
export type BundleManifest = Record<(typeof BUNDLE_NAMES)[number], string> & {
  version: string;
  /** SHA-256 by path. */
  files: Record<string, string>;
};

const entries = ['pages/index.html', 'worker/main.js'];

export const idOf = (manifestBytes: Buffer) =>
  createHash('sha256').update(manifestBytes).digest('hex').slice(0, 16);

function staysInside(path: string) {
  const [folder, ...names] = path.split('/');
  const isPlain = (name: string) => !/^[. ]*$|[\\:]/.test(name);
  return setFolders.includes(folder) && names.length > 0 && names.every(isPlain);
}

/** Throws for one that this program must not use. */
export function openManifest(document: SignedDocument, version: string): BundleManifest {
  const manifest = openSigned<BundleManifest>(document);
  if (manifest.version !== version) {
    throw new Error(`The manifest is that of version ${manifest.version}`);
  }
  const paths = Object.keys(manifest.files ?? {});
  if (!BUNDLE_NAMES.every(name => manifest[name]) || !entries.every(path => paths.includes(path))) {
    throw new Error('The manifest names no whole set');
  }
  const outside = paths.find(path => !staysInside(path));
  if (outside !== undefined) throw new Error(`The path ${outside} leaves its folder`);
  return manifest;
}
