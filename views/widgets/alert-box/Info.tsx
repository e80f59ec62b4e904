import { Button } from 'antd';
import { $t } from 'services/i18n';
import { InfoBanner } from 'views/shared/InfoBanner';

export const Link = ({ text, onClick }: { text: string; onClick: () => void }) => (
  <Button
    type="link"
    style={{ height: 'auto', padding: 0, font: 'inherit', textDecoration: 'underline' }}
    onClick={() => onClick()}
  >
    {text}
  </Button>
);

export const Info = ({ message, onClick }: { message: string; onClick: () => void }) => (
  <InfoBanner
    style={{ marginBottom: 8 }}
    message={
      <>
        {message} <Link text={$t('Click here')} onClick={onClick} />
      </>
    }
  />
);
