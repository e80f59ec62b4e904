import { getAddress } from 'services/hosts/addresses';

export interface OverlayTheme {
  id: number;
  name: string;
  /** Addresses of pictures and films. */
  custom_images: Record<string, string>;
  designer?: { avatar: string; name: string; website?: string };
}

/** What the store answers for one id. */
export interface OverlayThemeRecord {
  data?: OverlayTheme;
}

export const featuredThemeId = 2183;

export const getPreviews = (theme: OverlayTheme) =>
  Object.values(theme.custom_images ?? {}).slice(0, 3);

export const getThumbnail = (theme: OverlayTheme) =>
  getPreviews(theme).find(address => /\.(png|jpe?g)$/.test(address));

/** Those that can be shown: a theme without previews would leave no way back to the others. */
export const listThemes = (records: OverlayThemeRecord[]) =>
  records.flatMap(({ data }) => (data && getPreviews(data).length > 0 ? [data] : []));

const archive = (designer: number, name: string) =>
  getAddress('cdn', `/marketplace/overlays/${designer}/${name}/${name}.overlay`);

/** The themes that new users are offered: the address of each one's archive, by its id. */
export const THEME_METADATA = (): Record<number, string | undefined> => ({
  1289: archive(7684923, 'c5f35e1'),
  1445: archive(7684923, 'fdb4d16'),
  2183: archive(439338, '8164789'),
  3010: archive(7684923, '30a5873'),
  3287: archive(7684923, 'de716b6'),
  3872: archive(60327649, '249fcfe'),
});
