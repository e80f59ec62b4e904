import { isRecord } from 'util/records';
import { type AppManifest, EAppPageSlot } from './records';

function requireFields(object: unknown, objName: string, fields: string[]) {
  const missing = fields.find(field => !isRecord(object) || (object[field] ?? null) === null);
  if (missing) {
    throw new Error(`Missing property: ${objName} is missing required field "${missing}"`);
  }
}

/** The studio's views count through these lists and show these texts. */
function requireKinds(object: object, objName: string, texts: string[], lists: string[] = []) {
  for (const [field, value] of Object.entries(object)) {
    if (value === null) continue;
    if (texts.includes(field) && typeof value !== 'string') {
      throw new Error(`Error: ${objName}.${field} must be a text.`);
    }
    if (lists.includes(field) && !Array.isArray(value)) {
      throw new Error(`Error: ${objName}.${field} must be a list.`);
    }
  }
}

function requireNumbers(
  size: Record<string, unknown> | undefined,
  objName: string,
  fields: string[],
) {
  const wrong = fields.find(field => typeof (size?.[field] ?? 0) !== 'number');
  if (wrong) throw new Error(`Error: ${objName}.${wrong} must be a number.`);
}

/**
 * Throws the first fault, in words for the app's developer.
 * @param findMissing Gives the path at which a file of the app was looked for in vain.
 */
export function checkManifest(
  manifest: AppManifest,
  findMissing: (file: string) => string | undefined = () => undefined,
) {
  const requireFile = (file: string, objName: string) => {
    const filePath = findMissing(file);
    if (!filePath) return;
    throw new Error(`Missing file: ${objName}.file does not exist. Searching at path: ${filePath}`);
  };

  const lists = ['permissions', 'sources', 'pages'];
  requireFields(manifest, 'manifest', ['name', 'version', ...lists]);
  requireKinds(
    manifest,
    'manifest',
    ['name', 'buildPath', 'icon'],
    [...lists, 'authorizationUrls'],
  );

  manifest.sources.forEach((source, index) => {
    const objName = `manifest.sources[${index}]`;
    requireFields(source, objName, ['type', 'name', 'id', 'about', 'file']);
    requireFields(source.about, `${objName}.about`, ['description']);
    requireKinds(source, objName, ['name', 'file']);
    requireKinds(source.about, `${objName}.about`, ['description', 'bannerImage'], ['bullets']);
    if (source.about.bullets?.some(bullet => typeof bullet !== 'string')) {
      throw new Error(`Error: ${objName}.about.bullets must be a list of texts.`);
    }
    requireNumbers(source.initialSize, `${objName}.initialSize`, ['width', 'height']);
    requireFile(source.file, objName);
  });

  manifest.pages.forEach((page, index) => {
    const objName = `manifest.pages[${index}]`;
    requireFields(page, objName, ['slot', 'file']);
    requireKinds(page, objName, ['file']);
    requireNumbers(page.popOutSize, `${objName}.popOutSize`, [
      'width',
      'height',
      'minWidth',
      'minHeight',
    ]);
    const slotName = `Error: ${objName}.slot "${page.slot}"`;
    if (!Object.values(EAppPageSlot).includes(page.slot)) {
      throw new Error(`${slotName} is not a valid page slot.`);
    }
    if (manifest.pages.findIndex(({ slot }) => slot === page.slot) < index) {
      throw new Error(`${slotName} is already taken. There can only be 1 page per slot.`);
    }
    requireFile(page.file, objName);
  });
}
