import { Tabs } from 'antd';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Scrollable } from 'views/shared/Scrollable';
import { useModule } from 'views/store';
import { DemoForm } from './DemoForm';
import { Examples } from './Examples';
import { SharedComponentsModule } from './gallery-module';
import { PropertyFormExample } from './PropertyFormExample';
import { SettingsPanel } from './SettingsPanel';
import styles from './SharedComponentsLibrary.module.css';

const tabs = [
  { key: 'examples', label: 'Shared Components', children: <Examples /> },
  { key: 'demo', label: 'Demo Form', children: <DemoForm /> },
  { key: 'properties', label: 'Property Form', children: <PropertyFormExample /> },
];

/** For the studio's developers: every shared control, in any theme and layout. */
export default function SharedComponentsLibrary() {
  useModule(SharedComponentsModule, true);
  return (
    <ModalLayout bodyStyle={{ padding: 0 }}>
      <div className={styles.columns}>
        <Scrollable className={styles.examples}>
          <Tabs items={tabs} />
        </Scrollable>
        <SettingsPanel />
      </div>
    </ModalLayout>
  );
}
