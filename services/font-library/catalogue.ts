/** In the order of lists. Each is the package `@expo-google-fonts/` and its name in lower case. */
export const libraryFamilies = [
  'Bangers',
  'Bebas Neue',
  'Lato',
  'Merriweather',
  'Montserrat',
  'Open Sans',
  'Oswald',
  'Pacifico',
  'Permanent Marker',
  'Playfair Display',
  'Press Start 2P',
  'Roboto',
];

export interface FontStyle {
  name: string;
  /** The name of its font file, which no other style has. */
  file: string;
}

export interface FontFamily {
  name: string;
  /** The first is the default. */
  styles: FontStyle[];
}
