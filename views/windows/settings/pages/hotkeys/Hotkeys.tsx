import { useState } from 'react';
import { getAddress, hasHost } from 'services/hosts/addresses';
import type { DescribedHotkey, HotkeySet } from 'services/hotkeys/records';
import { $t } from 'services/i18n';
import { getOS, OS } from 'services/utils';
import { openExternal } from 'shell/client/external';
import { usePromise } from 'views/hooks/timing';
import { usePageHold } from 'views/hooks/use-page-hold';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { HelpMark } from 'views/shared/inputs/HelpMark';
import type { SettingsPageProps } from '../../page-props';
import { DesktopKeysNote } from './DesktopKeysNote';
import { searchHotkeys } from './filter-hotkeys';
import type { OnRebind } from './Hotkey';
import { HotkeyGroup } from './HotkeyGroup';
import styles from './Hotkeys.module.css';

const openMarkersHelp = () => openExternal(getAddress('helpCenter', '/hc/articles/markers'));

function useHotkeySet() {
  const { HotkeysService, SceneCollectionsService } = Services;
  const [set, setSet] = useState<HotkeySet>();
  const [collectionId] = useState(() => SceneCollectionsService.activeCollection?.id ?? '');
  usePromise(
    () => HotkeysService.actions.return.getHotkeysSet(),
    answer => answer.then(setSet),
  );

  const onRebind: OnRebind = (hotkey, bindings) => {
    // Rows come and go with the search and with their group, and begin from the page's own copy.
    hotkey.bindings = bindings;
    const { description: _, ...model } = hotkey;
    HotkeysService.actions.saveHotkey(model, collectionId);
  };
  return { set, onRebind };
}

/** By their ids, the scenes and sources that exist now. */
function useOwners() {
  const { ScenesService, SourcesService } = Services;
  return useStoreState(() => ({
    scenes: Object.fromEntries(
      ScenesService.views.scenes.map(scene => [
        scene.id,
        { title: scene.name, isDualOutputScene: scene.getIsDualOutputScene() },
      ]),
    ),
    sources: Object.fromEntries(
      SourcesService.views.sources.map(({ sourceId, name }) => [sourceId, { title: name }]),
    ),
  }));
}

/** Every action that a key can run. Each edit is kept and works at once. */
export function Hotkeys({ globalSearchStr: text, scanning, hotkeySet }: SettingsPageProps) {
  const { set = hotkeySet, onRebind } = useHotkeySet();
  const owners = useOwners();
  const isDualOutputMode = useStoreState(() => Services.DualOutputService.views.dualOutputMode);
  usePageHold(id => Services.HotkeysService.actions.chooseKeys(id));
  if (!set) return null;

  const common = { isSearch: scanning || text !== '', scanning, isDualOutputMode, onRebind };
  const listGroups = (
    lists: Record<string, DescribedHotkey[]>,
    known: Record<string, { title: string } | undefined>,
  ) =>
    Object.entries(lists).flatMap(([id, all]) => {
      const owner = known[id];
      const hotkeys = owner ? searchHotkeys(all, text, owner.title) : [];
      return hotkeys.length > 0 ? (
        <HotkeyGroup key={id} {...common} {...owner} hotkeys={hotkeys} />
      ) : (
        []
      );
    });
  const general = searchHotkeys(set.general, text);
  const scenes = listGroups(set.scenes, owners.scenes);
  const sources = listGroups(set.sources, owners.sources);
  const markers = searchHotkeys(set.markers, text);

  return (
    <div className={styles.page}>
      <DesktopKeysNote />
      {general.length > 0 && getOS() === OS.Mac && (
        <h2>
          {$t('Hotkeys')}
          <HelpMark
            tooltip={{
              placement: 'left',
              title: $t(
                'To use hotkeys on Mac, go to System Settings > Security > Accessibility and toggle on for Quillmarch Rirevur.',
              ),
            }}
          />
        </h2>
      )}
      <HotkeyGroup {...common} hotkeys={general} />
      {scenes.length > 0 && <h2>{$t('Scenes')}</h2>}
      {scenes}
      {sources.length > 0 && <h2>{$t('Sources')}</h2>}
      {sources}
      {markers.length > 0 && (
        <div className={styles.markersHeading}>
          <h2>{$t('Markers')}</h2>
          {hasHost('helpCenter') && (
            <button type="button" className="link" onClick={openMarkersHelp}>
              {$t('Learn more here')}
            </button>
          )}
        </div>
      )}
      <HotkeyGroup {...common} hotkeys={markers} />
    </div>
  );
}
