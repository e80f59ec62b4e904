import { isRecord } from 'util/records';

export type GalleryFilter = 'image' | 'audio';

/** With whatever else the service says of it. */
export interface GalleryFile {
  /** Its public address, by which it is known. */
  href: string;
  filename: string;
  /** A video counts as an image. */
  type?: GalleryFilter;
  /** In bytes. */
  size?: number;
  /** False for an upload; anything else is stock. */
  isStock?: boolean;
}

export interface GalleryInfo {
  files: GalleryFile[];
  /** Of the uploads, in bytes, as the two limits. */
  totalUsage: number;
  maxUsage: number;
  maxFileSize: number;
}

const fileTypeMap = new Map<string, GalleryFilter | 'video'>([
  ...['mp3', 'wav', 'ogg'].map(extension => [extension, 'audio'] as const),
  ...['jpg', 'png', 'gif', 'jpeg', 'webm', 'svg'].map(extension => [extension, 'image'] as const),
  ['mp4', 'video'],
]);

const extensionOf = (name: string) => name.split('.').at(-1)!.toLowerCase();

/** The service's own kind of type: "image/jpg", "audio/mp3". */
export function getContentType(path: string) {
  const extension = extensionOf(path);
  const kind = fileTypeMap.get(extension);
  return kind ? `${kind}/${extension}` : 'application/octet-stream';
}

function nameOf(href: string) {
  const name = href.split(/[\\/]/).at(-1)!;
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

/** The items of a list of the service that have an address. */
export function readFiles(list: unknown): GalleryFile[] {
  if (!Array.isArray(list)) throw new Error('The answer has no list of files');
  const files = list.filter(item => isRecord(item) && typeof item.href === 'string');
  if (files.length < list.length) console.warn('A file of the gallery has no address');
  return files;
}

export function describeUpload(item: GalleryFile): GalleryFile {
  const filename = nameOf(item.href);
  const kind = fileTypeMap.get(extensionOf(filename));
  const type = kind === 'video' ? 'image' : kind;
  return { ...item, filename, type, size: Number(item.size) || 0, isStock: false };
}
