/*
 * Starts the updater's page: connects it to the shell, adds the theme's styles and renders the
 * window.
 */
import '@fontsource/roboto/latin-400.css';
import { createRoot } from 'react-dom/client';
import { attachShell } from 'shell/client/ipc';
import { connectPage } from 'shell/client/page';
import { getThemeSheet } from 'styles/themes';
import { UpdaterWindow } from './UpdaterWindow';

const { ipc, record } = connectPage();
// Before rendering, because the window calls `getIpc` once it is mounted.
attachShell(ipc, record);
document.head.appendChild(document.createElement('style')).textContent = getThemeSheet();
createRoot(document.getElementById('app')!).render(<UpdaterWindow />);
