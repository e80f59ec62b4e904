import { AddTabModal } from './AddTabModal';
import { DisplayedLayout } from './DisplayedLayout';
import { ElementDrags } from './ElementDrags';
import styles from './LayoutEditor.module.css';
import { SideBar } from './SideBar';
import { TopBar } from './TopBar';
import { useLayoutEditor } from './use-layout-editor';

/** The page on which the editor's tabs are made, and their elements dragged into place. */
export default function LayoutEditor() {
  const { showModal } = useLayoutEditor();
  return (
    <div className={styles.page}>
      <TopBar />
      <div className={styles.body}>
        <ElementDrags>
          <SideBar />
          <DisplayedLayout />
        </ElementDrags>
      </div>
      {showModal && <AddTabModal />}
    </div>
  );
}
