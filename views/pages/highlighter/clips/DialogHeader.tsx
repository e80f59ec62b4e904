import { Flex } from 'antd';
import { $t } from 'services/i18n';
import { IconButton } from 'views/shared/IconButton';

export function DialogHeader({ title, onClose }: { title: string; onClose: () => void }) {
  return (
    <Flex align="center" justify="space-between">
      <h2 style={{ margin: 0 }}>{title}</h2>
      <IconButton icon="icon-close" title={$t('Close')} placement={false} onClick={onClose} />
    </Flex>
  );
}
