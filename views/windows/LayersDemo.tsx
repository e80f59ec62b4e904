import { Button, Flex, Input } from 'antd';
import { useState } from 'react';
import { WindowsService } from 'services/windows';
import { getFilePaths } from 'shell/client/files';
import { useOneOffWindowParams } from 'views/hooks/use-window-params';
import BrowserView from 'views/shared/BrowserView';
import { Menu } from 'views/shared/menus/menu';
import {
  alertAsync,
  confirmAsync,
  promptAction,
  promptAsync,
  showMessageBox,
} from 'views/shared/modals';

type Report = (result: unknown) => void;

function popUpMenu(report: Report) {
  const entry = (label: string) => ({ label, click: () => report(label) });
  const scenes = new Menu();
  for (let number = 1; number <= 60; number++) scenes.append(entry(`Scene ${number}`));
  const menu = new Menu();
  menu.append({ ...entry('Undo'), enabled: false, accelerator: 'CommandOrControl+Z' });
  menu.append({ ...entry('Remove'), accelerator: 'Delete' });
  menu.append({ type: 'separator' });
  menu.append({ label: 'Move to', submenu: scenes.menu });
  menu.append({ ...entry('Performance Mode'), type: 'checkbox', checked: true });
  menu.popup();
}

const layers: Record<string, (report: Report) => unknown> = {
  Menu: popUpMenu,
  Question: report =>
    showMessageBox({
      type: 'warning',
      message: 'Are you sure you want to log out?',
      buttons: ['Yes', 'No'],
      cancelId: 1,
    }).then(report),
  Confirm: report => confirmAsync('Remove this scene?').then(report),
  Alert: report => alertAsync('The scene was removed').then(() => report('read')),
  Prompt: report => promptAsync('Name of the scene', 'Intro').then(report),
  Proposal: report =>
    promptAction({
      title: 'Connect your account',
      message: 'Your chat can then be shown beside the preview.',
      btnText: 'Connect',
      fn: () => report('connected'),
    }),
  Layer: () => WindowsService.showMessageBox(() => 'The settings were saved.'),
};

/**
 * For developers, in a window of its own: all that can lie over a view, and a page of the web for it
 * to lie over, if the window's parameters name one. It tells the paths of files dropped onto it.
 */
export default function LayersDemo() {
  const { src, partition } = useOneOffWindowParams<{ src?: string; partition?: string }>();
  const [result, setResult] = useState('');
  const report: Report = value => setResult(String(value));
  return (
    <Flex
      vertical
      style={{ height: '100%' }}
      onDrop={({ dataTransfer }) => getFilePaths(dataTransfer.files).then(report)}
    >
      <Flex wrap gap={8} align="center" style={{ padding: 16 }}>
        {Object.entries(layers).map(([name, open]) => (
          <Button key={name} onClick={() => open(report)}>
            {name}
          </Button>
        ))}
        <Input aria-label="Text" style={{ width: 120 }} />
      </Flex>
      <output style={{ flex: '0 0 26px', padding: '0 16px' }}>{result}</output>
      {src && <BrowserView src={src} options={{ partition }} emitUrlChange={report} />}
    </Flex>
  );
}
