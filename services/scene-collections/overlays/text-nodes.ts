import type { Settings } from 'obs-api';
import { getOS, OS } from 'services/utils/operating-system';
import { findAsset, saveAsset, saveAssetIfThere, withoutLocalFiles } from './assets';
import { type ContentContext, ContentNode } from './content-node';

interface LetteringData {
  settings?: Settings;
  fontFile?: string;
}

/** The looks of a text, with the file of its font where it has one. */
abstract class LetteringNode<More extends object> extends ContentNode<
  LetteringData & Partial<More>
> {
  readonly sourceType = getOS() === OS.Mac ? 'text_ft2_source' : 'text_gdiplus';

  override get assetNames() {
    return [this.data.fontFile];
  }

  protected async saveLettering(context: ContentContext): Promise<LetteringData> {
    const settings = context.sceneItem.source.getSettings();
    // Without its file the text is drawn by the name of the font, here as there.
    const fontFile = await saveAssetIfThere(settings.custom_font, context);
    return { settings: withoutLocalFiles(settings), fontFile };
  }

  protected loadLettering(context: ContentContext) {
    const { settings, fontFile } = this.data;
    context.sceneItem.source.updateSettings({
      ...withoutLocalFiles(settings),
      custom_font: fontFile && findAsset(fontFile, context),
    });
  }
}

export class TextNode extends LetteringNode<{ filename: string }> {
  override get assetNames() {
    return [...super.assetNames, this.data.filename];
  }

  async save(context: ContentContext) {
    const { read_from_file: readsFile, file } = context.sceneItem.source.getSettings();
    const lettering = await this.saveLettering(context);
    this.data = { ...lettering, filename: await saveAsset(readsFile && file, context) };
  }

  async load(context: ContentContext) {
    this.loadLettering(context);
    const { filename } = this.data;
    if (!filename) return;
    const file = findAsset(filename, context);
    context.sceneItem.source.updateSettings({ read_from_file: true, file });
  }
}

/** Its text stays behind: it tells of the supporters of the one who exports it. */
export class TallylineNode extends LetteringNode<{ statname: unknown }> {
  async save(context: ContentContext) {
    const { statname } = context.sceneItem.propertiesManagerSettings;
    const { settings, fontFile } = await this.saveLettering(context);
    this.data = { settings: { ...settings, text: undefined }, fontFile, statname };
  }

  async load(context: ContentContext) {
    this.loadLettering(context);
    const { statname } = this.data;
    context.sceneItem.source.replacePropertiesManager('tallylines', { statname });
  }
}
