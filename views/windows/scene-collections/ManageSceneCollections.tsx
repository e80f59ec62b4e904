import { useState } from 'react';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import { TextInput } from 'views/shared/inputs';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Scrollable } from 'views/shared/Scrollable';
import { CollectionNode } from './CollectionNode';
import { listCollections } from './list-collections';
import styles from './ManageSceneCollections.module.css';
import { NewCollectionTiles } from './NewCollectionTiles';

/** So many rows at the top say when they were changed. */
const datedRows = 2;

/** Loading a collection makes the view anew. The parameters last as long as the dialog does. */
const searches = new WeakMap<object, string>();

function useSearch() {
  const dialog = useChildWindowParams();
  const [search, setSearch] = useState(searches.get(dialog) ?? '');
  function change(text: string) {
    searches.set(dialog, text);
    setSearch(text);
  }
  return [search, change] as const;
}

export default function ManageSceneCollections() {
  const { SceneCollectionsService, SceneCollectionsStateService, WindowsService } = Services;
  const { collections, activeId } = useStoreState(() => ({
    collections: SceneCollectionsService.collections,
    activeId: SceneCollectionsService.activeCollection?.id,
  }));
  const [search, setSearch] = useSearch();
  const listed = listCollections(collections, search);

  function close() {
    SceneCollectionsStateService.flushManifestFile();
    WindowsService.actions.closeChildWindow();
  }

  return (
    <ModalLayout onCancel={close}>
      <div className={styles.columns}>
        <section className={styles.column}>
          <h2>{$t('Your Scene Collections:')}</h2>
          <TextInput
            nowrap
            uncontrolled={false}
            prefix={<i className="icon-search" aria-hidden />}
            placeholder={$t('Search Scene Collections')}
            value={search}
            onChange={setSearch}
          />
          <Scrollable style={{ flex: 1, marginTop: 16 }}>
            {listed.length === 0 && (
              <p className="whisper">{$t('No collection has such a name')}</p>
            )}
            <ul className={styles.list}>
              {listed.map((collection, index) => (
                <CollectionNode
                  key={collection.id}
                  collection={collection}
                  isActive={collection.id === activeId}
                  showsTime={index < datedRows}
                />
              ))}
            </ul>
          </Scrollable>
        </section>
        <section className={styles.column}>
          <h2>{$t('Add New Scene Collection:')}</h2>
          <Scrollable style={{ flex: 1 }}>
            <NewCollectionTiles />
          </Scrollable>
        </section>
      </div>
    </ModalLayout>
  );
}
