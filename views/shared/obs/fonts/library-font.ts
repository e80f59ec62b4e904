import { getFailureText } from 'services/api/failure-text';
import type { FontFamily } from 'services/font-library/catalogue';
import { $t } from 'services/i18n';
import type { FormFont } from 'services/settings/form-fields';
import { Services } from 'views/services';
import { injectState } from 'views/store';
import { boldFlag, italicFlag } from './font-flags';

const fallbackFace = 'Arial';

export type ChosenFont = Omit<FormFont, 'size'>;

/** A choice from the font library, from its lists to the font's file. */
export class LibraryFontModule {
  state = injectState({
    families: [] as FontFamily[],
    family: '',
    style: '',
    isLoading: true,
    error: '',
  });

  private library = Services.FontLibraryService.actions.return;
  /** Only the last choice is reported, however long an earlier one takes. */
  private lastChoice = 0;
  private applied = { family: '', style: '' };

  constructor(
    private path: string | undefined,
    private onChosen: (font: ChosenFont) => void,
  ) {}

  async init() {
    try {
      const { families } = await this.library.getManifest();
      // A font that came with an overlay is none of the library's.
      const known = this.path && (await this.library.lookupFontInfo(this.path).catch(() => null));
      if (known) this.applied = known;
      this.state.update({ families, ...this.applied, isLoading: false });
    } catch (error) {
      console.error(error);
      this.state.update({ isLoading: false, error: $t('The fonts could not be loaded.') });
    }
  }

  destroy() {
    this.lastChoice++;
  }

  getStyles(name = this.state.family) {
    return this.state.families.find(family => family.name === name)?.styles ?? [];
  }

  /** Without a style, the family's default. */
  async choose(family: string, style = this.getStyles(family)[0].name) {
    const choice = ++this.lastChoice;
    this.state.update({ family, style, isLoading: true, error: '' });
    try {
      const font = await this.loadFont(family, style);
      if (choice !== this.lastChoice) return;
      this.applied = { family, style };
      this.state.setIsLoading(false);
      this.onChosen(font);
    } catch (error) {
      console.error(error);
      if (choice !== this.lastChoice) return;
      const reason = getFailureText(error);
      this.state.update({
        ...this.applied,
        isLoading: false,
        error: $t('The font could not be loaded: %{reason}', { reason }),
      });
    }
  }

  private async loadFont(family: string, style: string): Promise<ChosenFont> {
    const { file } = await this.library.findStyle(family, style);
    const path = await this.library.downloadFont(file);
    const info = await this.library.readFontFile(path);
    const flags = (info?.bold ? boldFlag : 0) | (info?.italic ? italicFlag : 0);
    return { path, face: info?.family ?? fallbackFace, flags };
  }
}
