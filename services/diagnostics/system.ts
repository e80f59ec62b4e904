import { execFile } from 'node:child_process';
import { arch, cpus, freemem, release, totalmem } from 'node:os';
import { promisify } from 'node:util';
import { getOS, OS } from 'services/utils/operating-system';
import { listGraphicsAdapters, type ScreenDisplay } from 'shell/client/desktop';
import { humanFileSize } from 'util/file-size';
import { within } from 'util/time';
import { formatDate } from './section';

/** The report does without what takes longer. */
const timeout = 15_000;

const adapterClass = 'Win32_VideoController';

/** What only other programs can tell. */
export interface SystemAnswers {
  graphics: object | string;
  /** Only Windows is asked. */
  isAdmin?: boolean;
}

const run = (command: string, ...args: string[]) =>
  promisify(execFile)(command, args, { timeout, windowsHide: true });

const numbered = (adapters: object[]) =>
  Object.fromEntries(adapters.map((adapter, index) => [`GPU ${index + 1}`, adapter]));

function reviveDate(_name: string, value: unknown) {
  const time = typeof value === 'string' && /\/Date\((-?\d+)/.exec(value)?.[1];
  return time ? formatDate(Number(time)) : value;
}

async function askWindowsForAdapters() {
  try {
    const pipeline = `Get-CimInstance -ClassName ${adapterClass} | Select-Object Name, DriverVersion, DriverDate | ConvertTo-JSON`;
    const { stdout } = await run('powershell', '-NoProfile', '-Command', pipeline);
    return [JSON.parse(stdout, reviveDate)].flat().map(({ Name, DriverVersion, DriverDate }) => ({
      Name,
      'Driver Version': DriverVersion,
      'Driver Date': DriverDate,
    }));
  } catch (error) {
    console.error(`Error fetching WMI class ${adapterClass} for diagnostics`, error);
    return [];
  }
}

async function askBrowserForAdapters() {
  try {
    const adapters = await within(timeout, listGraphicsAdapters());
    return adapters.map(({ name, driverVersion }) => ({
      Name: name,
      'Driver Version': driverVersion,
    }));
  } catch (error) {
    console.error('Error fetching the graphics adapters for diagnostics', error);
    return [];
  }
}

const isRunningAsAdmin = () =>
  run('net', 'session').then(
    () => true,
    () => false,
  );

/** Never fails. */
export async function askSystem(): Promise<SystemAnswers> {
  if (getOS() === OS.Mac) return { graphics: 'This information is not available on macOS reports' };
  if (getOS() === OS.Linux) return { graphics: numbered(await askBrowserForAdapters()) };
  const [adapters, isAdmin] = await Promise.all([askWindowsForAdapters(), isRunningAsAdmin()]);
  return { graphics: numbered(adapters), isAdmin };
}

export function describeSystem(
  { graphics, isAdmin }: SystemAnswers,
  displays: readonly ScreenDisplay[],
) {
  const processors = cpus();
  return {
    'Operating System': `${getOS()} ${release()}`,
    Architecture: arch(),
    CPU: { Model: processors[0]?.model, Cores: processors.length },
    Memory: { Total: humanFileSize(totalmem(), true), Free: humanFileSize(freemem(), true) },
    Graphics: graphics,
    'Running as Admin': isAdmin ?? 'N/A',
    Monitors: displays.map(({ bounds, scaleFactor, refreshRate, internal, rotation }) => ({
      Resolution: `${bounds.width}x${bounds.height}`,
      Scaling: scaleFactor,
      Refresh: refreshRate,
      Internal: internal,
      Rotation: rotation,
    })),
  };
}
