import type { Path } from '../paths';

/** Where in the settings one piece of custom code lies. */
export type CodePlaces = Record<'enabled' | 'html' | 'css' | 'js' | 'json', Path>;

export const widgetCode: CodePlaces = {
  enabled: ['custom_enabled'],
  html: ['custom_html'],
  css: ['custom_css'],
  js: ['custom_js'],
  json: ['custom_json'],
};

export const variationCode = (design: Path): CodePlaces => ({
  enabled: [...design, 'customHtmlEnabled'],
  html: [...design, 'customHtml'],
  css: [...design, 'customCss'],
  js: [...design, 'customJs'],
  json: [...design, 'customJson'],
});
