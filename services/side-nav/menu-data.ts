/** Entries of the side navigation that others select. */
export enum ESideNavKey {
  Editor = 'editor',
  Themes = 'themes',
  Scene = 'browse-overlays',
  Widget = 'browse-overlays-widgets',
  Sites = 'browse-overlays-sites',
  AppsStoreHome = 'platform-app-store-home',
}

/** Kinds of library items, as links name them. */
export const ProtocolLinkKeyMap: Record<string, ESideNavKey | undefined> = {
  overlay: ESideNavKey.Scene,
  'widget-theme': ESideNavKey.Widget,
  'site-theme': ESideNavKey.Sites,
};
