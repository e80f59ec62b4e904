import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { Portal } from 'util/desktop/portal';
import { SessionBus } from 'util/desktop/session-bus';

/** Debian packages by the part of GStreamer that is in them. */
const packages = {
  multifilesink: 'gstreamer1.0-plugins-good',
  pipewiresrc: 'gstreamer1.0-pipewire',
};

async function hasPortal(): Promise<boolean> {
  const bus = await SessionBus.open().catch(() => null);
  if (!bus) return false;
  const version = await new Portal(bus, 'ScreenCast').property('version').catch(() => null);
  bus.close();
  return version !== null;
}

/** What capturing by the desktop's portal still needs, if anything. */
export async function findMissingPackages(): Promise<string | undefined> {
  const inspect = (name: string) =>
    promisify(execFile)('gst-inspect-1.0', [name]).then(
      () => true,
      () => false,
    );
  const missing = (await hasPortal()) ? [] : ['xdg-desktop-portal'];
  if (!(await inspect('--version'))) missing.push('gstreamer1.0-tools');
  for (const [element, name] of Object.entries(packages))
    if (!(await inspect(element))) missing.push(name);
  return missing.join(', ') || undefined;
}
