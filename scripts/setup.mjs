/** What a machine with nothing but Node, npm and git still lacks. Needs no package itself. */
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Debian packages by the file that shows they are there: a command, or an absolute path. */
const packagesToCaptureOnWayland = {
  'gst-launch-1.0': 'gstreamer1.0-tools',
  // Their files lie elsewhere on each kind of processor.
  '/usr/share/doc/gstreamer1.0-plugins-good/copyright': 'gstreamer1.0-plugins-good',
  '/usr/share/doc/gstreamer1.0-pipewire/copyright': 'gstreamer1.0-pipewire',
};
const packagesToStart = {
  // The sandbox is a package of its own, which only users other than root need.
  chromium: 'chromium chromium-sandbox',
  ffmpeg: 'ffmpeg',
  zenity: 'zenity',
  'xdg-open': 'xdg-utils',
  'secret-tool': 'libsecret-tools',
  pactl: 'pulseaudio-utils',
  '/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf': 'fonts-noto-color-emoji',
  ...(process.env.WAYLAND_DISPLAY && packagesToCaptureOnWayland),
};
const packagesToTest = {
  ...packagesToStart,
  ...packagesToCaptureOnWayland,
  pipewire: 'pipewire',
  'pw-dump': 'pipewire-bin',
  'pipewire-pulse': 'pipewire-pulse',
  wireplumber: 'wireplumber',
  Xvfb: 'xvfb',
  openbox: 'openbox',
  xcompmgr: 'xcompmgr',
  xdotool: 'xdotool',
  xclip: 'xclip',
  xprop: 'x11-utils',
  xrandr: 'x11-xserver-utils',
  pulseaudio: 'pulseaudio',
  'dbus-daemon': 'dbus-daemon',
  'dbus-monitor': 'dbus-bin',
  ps: 'procps',
  openssl: 'openssl',
  nginx: 'nginx',
  '/usr/lib/nginx/modules/ngx_rtmp_module.so': 'libnginx-mod-rtmp',
};

export function setUp({ forTests = false } = {}) {
  installNpmPackages();
  installDebianPackages(forTests ? packagesToTest : packagesToStart);
}

function installNpmPackages() {
  if (hasLockedPackages()) return;
  console.log('Installing npm packages');
  // `npm ci` begins by deleting the folder, from which another studio may be running.
  const command = existsSync(join(root, 'node_modules')) ? 'install' : 'ci';
  const { status } = run('npm', [command, '--no-audit', '--no-fund']);
  if (status !== 0) fail('npm could not install the packages that package-lock.json names.');
}

/** Compares with npm's own record of what it installed. */
function hasLockedPackages() {
  const installedFile = join(root, 'node_modules/.package-lock.json');
  if (!existsSync(installedFile)) return false;
  const installed = JSON.parse(readFileSync(installedFile, 'utf8')).packages;
  const locked = JSON.parse(readFileSync(join(root, 'package-lock.json'), 'utf8')).packages;
  return Object.entries(locked).every(
    ([path, { version, optional }]) =>
      path === '' || installed[path]?.version === version || (optional && !installed[path]),
  );
}

function installDebianPackages(packages) {
  const missing = Object.entries(packages)
    .filter(([file]) => !isInstalled(file))
    .map(([, name]) => name);
  if (missing.length === 0) return;

  const isRoot = process.getuid?.() === 0;
  const install = `apt-get install -y --no-install-recommends ${missing.join(' ')}`;
  const byHand = missing.includes('nginx')
    ? `sudo ${install} && sudo systemctl disable --now nginx`
    : `sudo ${install}`;
  if (!isInstalled('apt-get')) {
    fail(`These programs are missing, please install them: ${missing.join(', ')}`);
  }
  if (!isRoot && run('sudo', ['-n', 'true'], 'ignore').status !== 0) {
    fail(`Some programs are missing. Please run this command, then try again:\n\n  ${byHand}`);
  }

  console.log(`Installing ${missing.join(', ')}`);
  const script = missing.includes('nginx') ? withoutService('nginx', install) : install;
  const command = ['sh', '-ec', `export DEBIAN_FRONTEND=noninteractive; apt-get update; ${script}`];
  const { status } = isRoot ? run(command[0], command.slice(1)) : run('sudo', ['-n', ...command]);
  if (status !== 0)
    fail(`The installation failed. Please run this command, then try again:\n\n  ${byHand}`);
}

/** Debian starts a service with its package, now and at each boot. The tests start their own. */
function withoutService(service, install) {
  const policy = '/usr/sbin/policy-rc.d';
  return `
    if [ ! -e ${policy} ]; then
      trap 'rm -f ${policy}' EXIT
      printf '#!/bin/sh\\nexit 101\\n' > ${policy}
      chmod +x ${policy}
    fi
    ${install}
    if [ -d /run/systemd/system ]; then systemctl disable --now ${service}; fi`;
}

function isInstalled(file) {
  if (file.startsWith('/')) return existsSync(file);
  const folders = [...(process.env.PATH ?? '').split(delimiter), '/usr/sbin'];
  return folders.some(folder => existsSync(join(folder, file)));
}

function run(command, args, stdio = 'inherit') {
  return spawnSync(command, args, { cwd: root, stdio });
}

function fail(message) {
  console.error(message);
  process.exit(1);
}
