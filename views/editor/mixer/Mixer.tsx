import cx from 'classnames';
import { type ReactNode, useRef, useState } from 'react';
import { $t } from 'services/i18n';
import { useNearSight } from 'views/hooks/use-near-sight';
import { useRealmObject } from 'views/hooks/use-realm-object';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { IconButton } from 'views/shared/IconButton';
import { Menu } from 'views/shared/menus/menu';
import { Scrollable } from 'views/shared/Scrollable';
import { createElementView } from '../elements/use-base-element';
import { EmptyList, PanelHeader, PanelSpacer, PanelTitle } from '../panel/Panel';
import { GLVolmeters } from './gpu/GLVolmeters';
import styles from './Mixer.module.css';
import { MixerItem } from './MixerItem';
import { getShownSourceIds } from './shown-sources';

function showListMenu() {
  const menu = new Menu();
  menu.append({
    label: $t('Unhide All'),
    click: () => Services.EditorCommandsService.actions.executeCommand('UnhideMixerSourcesCommand'),
  });
  menu.popup();
}

/** As many as a usual window shows. */
const rowsInSight = 8;

interface RowProps {
  beginsInSight: boolean;
  hasMeter: boolean;
  children: ReactNode;
}

/** Keeps the place of a row, which exists only near what the user sees of the list. */
function Row({ beginsInSight, hasMeter, children }: RowProps) {
  const place = useRef<HTMLDivElement>(null);
  const isNear = useNearSight(place, beginsInSight);
  return (
    <div ref={place} className={cx(styles.row, { [styles.withMeter]: hasMeter })}>
      {isNear && children}
    </div>
  );
}

function MixerPanel() {
  const { AudioService, CustomizationService } = Services;
  const sourceIds = useStoreState(getShownSourceIds);
  const { performanceMode } = useRealmObject(CustomizationService.state);
  const [hasGpu, setHasGpu] = useState(true);
  return (
    <>
      <PanelHeader>
        <PanelTitle
          tooltip={$t('Monitor audio levels. If the bars are moving you are outputting audio.')}
        >
          {$t('Mixer')}
        </PanelTitle>
        <PanelSpacer />
        <IconButton
          icon="icon-settings"
          title={$t('Open advanced audio settings')}
          placement="left"
          large
          onClick={() => AudioService.actions.showAdvancedSettings()}
        />
      </PanelHeader>
      <Scrollable className="studio-controls-selector" onContextMenu={showListMenu}>
        {sourceIds.length === 0 ? (
          <EmptyList>{$t('Sources with sound appear here.')}</EmptyList>
        ) : (
          <div className={styles.rows}>
            {hasGpu && !performanceMode && <GLVolmeters onFailure={() => setHasGpu(false)} />}
            {sourceIds.map((id, index) => (
              <Row key={id} beginsInSight={index < rowsInSight} hasMeter={!performanceMode}>
                <MixerItem audioSourceId={id} volmetersEnabled={!hasGpu} />
              </Row>
            ))}
          </div>
        )}
      </Scrollable>
    </>
  );
}

/** A fader and a meter for each source that is heard in the active scene. */
export const Mixer = createElementView(MixerPanel, { x: 150, y: 120 });
