import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { hasPortal } from 'util/desktop/portal';
import { settlesWithin } from 'util/time';

/** The user waits for the list of all windows meanwhile. */
const patienceMs = 2000;

/** Debian packages by the part of GStreamer that is in them. */
const packages = {
  multifilesink: 'gstreamer1.0-plugins-good',
  pipewiresrc: 'gstreamer1.0-pipewire',
};

/** Each desktop has a portal of its own. Those without one of these names are mostly of the third kind. */
function portalPackage() {
  const desktop = process.env.XDG_CURRENT_DESKTOP ?? '';
  const kind = ['GNOME', 'KDE'].find(name => desktop.includes(name)) ?? 'wlr';
  return `xdg-desktop-portal-${kind.toLowerCase()}`;
}

/** What capturing by the desktop's portal still needs, if anything. */
export async function findMissingPackages(): Promise<string | undefined> {
  const inspect = (name: string) =>
    promisify(execFile)('gst-inspect-1.0', [name]).then(
      () => true,
      () => false,
    );
  const portal = hasPortal('ScreenCast');
  // One that doesn't answer is there, and says so itself when it is asked for a screen.
  const isLacking = (await settlesWithin(patienceMs, portal)) && !(await portal);
  const missing = isLacking ? [portalPackage()] : [];
  if (!(await inspect('--version'))) missing.push('gstreamer1.0-tools');
  for (const [element, name] of Object.entries(packages))
    if (!(await inspect(element))) missing.push(name);
  return missing.join(', ') || undefined;
}
