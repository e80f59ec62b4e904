import { getAddress } from 'services/hosts/addresses';

export interface OverlayThemeRecord {
  id: number;
  name: string;
  /** Addresses of pictures and films. */
  custom_images: Record<string, string>;
  designer?: { avatar: string; name: string; website?: string };
}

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
