/*
 * Puts the filter window together: the preset and the list in the menu, the settings of the
 * selected filter beside them, and a dialog for adding another. The filters come from the store,
 * while the window itself keeps just the chosen name and whether the dialog is open. That name
 * links the parts: the list reports it, the settings are shown for it, and a newly added filter is
 * selected by it.
 */
import { Modal } from 'antd';
import cx from 'classnames';
import { useState } from 'react';
import { $t } from 'services/i18n';
import { useCloseOnSourceRemoval } from 'views/hooks/use-close-on-source-removal';
import { useStoreState } from 'views/hooks/use-store-state';
import { useChildWindowParams } from 'views/hooks/use-window-params';
import { Services } from 'views/services';
import Display from 'views/shared/Display';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Scrollable } from 'views/shared/Scrollable';
import layout from 'views/shared/WidgetLayout.module.css';
import { AddFilterForm } from './AddFilterForm';
import { FilterList } from './FilterList';
import { FilterSettings } from './FilterSettings';
import { PresetInput } from './PresetInput';
import styles from './SourceFilters.module.css';

interface Params {
  sourceId: string;
  selectedFilterName?: string;
}

/** The filters of one source or scene, under its picture. */
export default function SourceFilters() {
  const { SourcesService, SourceFiltersService } = Services;
  const { sourceId, selectedFilterName } = useChildWindowParams<Params>();
  const { filters, isVisual } = useStoreState(() => ({
    filters: SourceFiltersService.views
      .filtersBySourceId(sourceId)
      .map(({ name, visible }) => ({ name, visible })),
    isVisual: SourcesService.views.getSource(sourceId)?.video,
  }));
  // The parameter gives the first selection only, as `useState` ignores its argument on later
  // renders.
  const [chosen, choose] = useState(selectedFilterName);
  // Falls back on the first filter when the chosen one is gone or none was given: with A and B
  // listed and B chosen, removing B selects A. Without filters it is undefined, and no settings
  // are shown.
  const selected = (filters.find(({ name }) => name === chosen) ?? filters.at(0))?.name;
  // The first one stays selected when it is moved down.
  if (selected !== chosen) choose(selected);
  const [isAdding, setAdding] = useState(false);
  useCloseOnSourceRemoval(sourceId);

  // Called after the add command has completed. That order matters, because a chosen name that
  // isn't among `filters` is replaced by the first filter's at the next render.
  function showAdded(name: string) {
    setAdding(false);
    choose(name);
  }

  // `destroyOnHidden` discards the form after closing, so each opening starts with a fresh
  // suggestion and can be submitted again.
  return (
    <ModalLayout fixedChild={<Display sourceId={sourceId} />} bodyStyle={{ padding: 0 }}>
      <div className={layout.layout}>
        <div className={layout.menu}>
          {isVisual && <PresetInput sourceId={sourceId} />}
          <div className={cx(layout.item, styles.add)}>
            <button type="button" className={styles.name} onClick={() => setAdding(true)}>
              <i className="icon-add" aria-hidden />
              {$t('Add Filter')}
            </button>
          </div>
          <Scrollable style={{ flex: 1 }}>
            <FilterList {...{ sourceId, filters, selected }} onSelect={choose} />
          </Scrollable>
        </div>
        <Scrollable className={layout.content}>
          {selected && <FilterSettings key={selected} sourceId={sourceId} name={selected} />}
        </Scrollable>
      </div>
      <Modal
        title={$t('Add New Filter')}
        open={isAdding}
        footer={null}
        centered
        destroyOnHidden
        onCancel={() => setAdding(false)}
      >
        <AddFilterForm sourceId={sourceId} onAdded={showAdded} />
      </Modal>
    </ModalLayout>
  );
}
