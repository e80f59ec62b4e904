import { Button, Flex, Input } from 'antd';
import { $t } from 'services/i18n';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';
import { InputWrapper } from 'views/shared/inputs';

/** The token of the control API, hidden until the user asks, and the button that replaces it. */
export function ApiTokenField({ buttonText }: { buttonText: string }) {
  const { TcpServerService } = Services;
  const token = useStoreState(() => TcpServerService.views.token);
  const label = $t('API Token');
  return (
    <InputWrapper label={label}>
      <Flex gap={8}>
        <Input.Password readOnly aria-label={label} value={token} />
        <Button onClick={() => TcpServerService.actions.generateToken()}>{buttonText}</Button>
      </Flex>
    </InputWrapper>
  );
}
