/** The virtual camera on Linux: a device of the kernel module v4l2loopback, which other programs open as a camera. */
import { execFile } from 'node:child_process';
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { promisify } from 'node:util';
import { type CameraDevice, virtualCameraLabel as label } from '../protocol';

const run = promisify(execFile);

const virtualDevices = '/sys/devices/virtual/video4linux';
/** The exit code of `pkexec` when the user closes its question. */
const dismissed = 126;

/** Ours, or any other when the module was loaded without us. The lists are in the kernel's memory: no disk is asked. */
export function findLoopbackDevice(): CameraDevice | null {
  const testFile = process.env.TARVO_ENGINE_TEST_CAMERA;
  if (testFile) return existsSync(testFile) ? { kind: 'file', path: testFile } : null;

  const loopbacks = (existsSync(virtualDevices) ? readdirSync(virtualDevices) : []).filter(name =>
    existsSync(`${virtualDevices}/${name}/max_openers`),
  );
  const isOurs = (name: string) =>
    readFileSync(`${virtualDevices}/${name}/name`, 'utf8').includes(label);
  const name = loopbacks.find(isOurs) ?? loopbacks[0];
  return name ? { kind: 'loopback', path: `/dev/${name}` } : null;
}

/** False when the user declined to give the rights. */
async function modprobe(...options: string[]): Promise<boolean> {
  try {
    await run('pkexec', ['modprobe', ...options]);
    return true;
  } catch (error) {
    const { code, stderr, message } = error as Error & { code: unknown; stderr?: string };
    if (code === dismissed) return false;
    throw new Error(stderr?.trim() || message);
  }
}

/** Browsers list only devices that claim to be nothing but a camera. */
export const loadLoopback = () =>
  modprobe('v4l2loopback', 'exclusive_caps=1', `card_label=${label}`);

export const unloadLoopback = () => modprobe('-r', 'v4l2loopback');
