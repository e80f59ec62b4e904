import { Button } from 'antd';
import cx from 'classnames';
import { Children, type ReactNode } from 'react';
import { $t } from 'services/i18n';
import { Form } from 'views/shared/inputs';
import { ModalLayout } from 'views/shared/ModalLayout';
import { Scrollable } from 'views/shared/Scrollable';
import columns from 'views/shared/WidgetLayout.module.css';
import { Loading } from '../common/Loading';
import { PreviewCopy } from '../common/PreviewCopy';
import { BrowserSourceSettings, CustomCodeSection, CustomFieldsSection } from './panels';
import { useWidget } from './widget-module';
import styles from './window.module.css';

interface WidgetLayoutProps {
  /** A long menu has the whole height, with the preview beside it. */
  layout?: 'basic' | 'long-menu';
  /** The settings, or a menu and the settings. Neither is drawn before they are loaded. */
  children?: ReactNode;
}

function getLayoutPanels(children: ReactNode) {
  const panels = Children.toArray(children);
  return { content: panels.pop(), menu: panels.pop() };
}

/** The frame of the short window: the preview, a kind's own inputs, and what all kinds have. */
export function WidgetLayout({ layout = 'basic', children }: WidgetLayoutProps) {
  const { isLoading, sourceId, shouldCreatePreviewSource } = useWidget();
  const { menu, content } = getLayoutPanels(children);
  return (
    <ModalLayout bodyStyle={{ padding: 0 }} footer={<ModalFooter />}>
      <div className={cx(styles.frame, { [styles.longMenu]: layout === 'long-menu' })}>
        <div className={styles.preview}>
          {shouldCreatePreviewSource && <PreviewCopy sourceId={sourceId} hidden={isLoading} />}
        </div>
        {menu && (
          <div className={cx(columns.menu, styles.menu)}>
            <Scrollable style={{ flex: 1 }}>{!isLoading && menu}</Scrollable>
          </div>
        )}
        <div className={styles.settings}>
          <ModalContent>{content}</ModalContent>
        </div>
      </div>
    </ModalLayout>
  );
}

function ModalContent({ children }: { children: ReactNode }) {
  const { isLoading, hasFailedToLoad, reload, selectedTab, config, hasCustomFields } = useWidget();
  if (isLoading) return <Loading hasFailed={hasFailedToLoad} onRetry={reload} />;
  return (
    <Scrollable key={selectedTab} className={columns.content}>
      <Form layout="horizontal">
        {children}
        {selectedTab === 'general' && <BrowserSourceSettings />}
        {config.customCodeAllowed && <CustomCodeSection />}
        {hasCustomFields && <CustomFieldsSection />}
      </Form>
    </Scrollable>
  );
}

function ModalFooter() {
  const { canRevert, isLoading, revertChanges, close } = useWidget();
  return (
    <>
      {canRevert && (
        <Button
          type="text"
          className={styles.revert}
          icon={<i className="icon-reset" aria-hidden />}
          disabled={isLoading}
          onClick={() => revertChanges()}
        >
          {$t('Revert Changes')}
        </Button>
      )}
      <Button onClick={() => close()}>{$t('Close')}</Button>
    </>
  );
}
