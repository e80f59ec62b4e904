import { Button, Flex, Menu, Timeline } from 'antd';
import { alertAsync, confirmAsync } from 'views/shared/modals';
import PlatformLogo from 'views/shared/PlatformLogo';
import { Example } from './Example';
import { useSharedComponentsLibrary } from './gallery-module';

const download = <i className="icon-download" aria-hidden />;
const menuItems = ['Item 1', 'Item 2', 'Item 3'].map(label => ({ key: label, label }));
const platforms = ['twitch', 'youtube', 'facebook', 'quillmarch', 'dlive', 'nimotv'] as const;
const timeline = [
  { content: '2030-01-13 Scenes set up' },
  { content: '2030-01-14 Sound checked' },
  { content: '2030-01-15 Went live' },
  { content: 'Recording...', loading: true },
];

async function showConfirm() {
  const isConfirmed = await confirmAsync('This is Alert');
  await alertAsync(isConfirmed ? 'Confirmed' : 'Not confirmed');
}

/** What the gallery shows beside inputs. */
export function ControlExamples() {
  const { controlSize: size } = useSharedComponentsLibrary();
  const primary = { type: 'primary', size } as const;
  return (
    <>
      <Example title="Buttons">
        <Flex vertical align="start" gap={8}>
          <Button {...primary}>Primary</Button>
          <Button size={size}>Default</Button>
          <Button size={size} type="dashed">
            Dashed
          </Button>
          <Button size={size} type="link">
            Link
          </Button>
          <Button {...primary} icon={download} aria-label="Download" />
          <Button {...primary} icon={download} aria-label="Download" shape="circle" />
          <Button {...primary} icon={download} aria-label="Download" shape="round" />
          <Button {...primary} icon={download} shape="round">
            Download
          </Button>
          <Button {...primary} icon={download}>
            Download
          </Button>
          <Button type="primary" loading>
            Loading
          </Button>
          <Button type="primary" ghost>
            Primary Ghost
          </Button>
          <Button ghost>Default Ghost</Button>
          <Button type="dashed" ghost>
            Dashed Ghost
          </Button>
          <Button type="primary" danger>
            Primary Danger
          </Button>
          <Button danger>Default Danger</Button>
          <Button type="dashed" danger>
            Dashed Danger
          </Button>
          <Button type="text" danger>
            Text Danger
          </Button>
          <Button type="link" danger>
            Link Danger
          </Button>
        </Flex>
      </Example>
      <Example title="Menu">
        <Flex gap={16}>
          <Menu theme="light" aria-label="Light menu" items={menuItems} style={{ flex: 1 }} />
          <Menu theme="dark" aria-label="Dark menu" items={menuItems} style={{ flex: 1 }} />
        </Flex>
      </Example>
      <Example title="Modals">
        <Flex gap={8}>
          <Button onClick={() => alertAsync('This is Alert')}>Show Alert</Button>
          <Button onClick={showConfirm}>Show Confirm</Button>
        </Flex>
      </Example>
      <Example title="Platform Logo">
        <Flex gap={16} align="center">
          {platforms.map(platform => (
            <PlatformLogo key={platform} platform={platform} />
          ))}
        </Flex>
      </Example>
      <Example title="Timeline">
        <Timeline items={timeline} />
      </Example>
    </>
  );
}
