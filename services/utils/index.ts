import { getIpc, getStartRecord } from 'shell/client/ipc';
import {
  getEnvironment,
  isDevelopment,
  isTestRun,
  usesBetaServers,
  usesLocalServers,
} from 'util/build-mode';
import { getChangedParams, getDeepChangedParams } from 'util/records';
import { sleep } from 'util/time';
import { getWindowHandle } from './window-handle';

export { $i } from './media';
export { byOS, getOS, OS } from './operating-system';

const sizeUnits = ['kB', 'MB', 'GB', 'TB', 'PB', 'EB', 'ZB', 'YB'];

/** Which window and which build the code runs in, and small helpers of services and views. */
export class Utils {
  static shouldUseLocalHost = usesLocalServers;
  static shouldUseBeta = usesBetaServers;
  static getChangedParams = getChangedParams;
  static getDeepChangedParams = getDeepChangedParams;
  static sleep = sleep;

  /** The main process's environment. */
  static get env() {
    return getEnvironment();
  }

  static getUrlParams(url: string): Record<string, string> {
    return Object.fromEntries(new URL(url).searchParams);
  }

  /** The worker has no address, and no parameter but its `windowId`. */
  static getCurrentUrlParams(): Record<string, string> {
    const params = globalThis.location ? Utils.getUrlParams(location.href) : {};
    return { ...params, windowId: Utils.getWindowId() };
  }

  static getMainWindow() {
    return getWindowHandle('main');
  }

  static getChildWindow() {
    return getWindowHandle('child');
  }

  static getWindowId() {
    return getStartRecord().windowId;
  }

  static isWorkerWindow() {
    return Utils.getWindowId() === 'worker';
  }

  static isMainWindow() {
    return Utils.getWindowId() === 'main';
  }

  static isChildWindow() {
    return Utils.getWindowId() === 'child';
  }

  static isOneOffWindow() {
    return !['worker', 'main', 'child'].includes(Utils.getWindowId());
  }

  static isDevMode() {
    return isDevelopment();
  }

  static get isProduction() {
    return !isDevelopment();
  }

  static isTestMode() {
    return isTestRun();
  }

  static isPreview() {
    return Boolean(getEnvironment().TARVO_PREVIEW);
  }

  static getHighlighterEnvironment(): 'production' | 'staging' | 'local' {
    if (getStartRecord().argv.includes('--bundle-qa')) return 'staging';
    const { HIGHLIGHTER_ENV } = getEnvironment();
    return HIGHLIGHTER_ENV === 'staging' || HIGHLIGHTER_ENV === 'local'
      ? HIGHLIGHTER_ENV
      : 'production';
  }

  /** Makes the members that a record has now readable on a target, with their current values. */
  static applyProxy(target: object, source: object | (() => object) | null | undefined) {
    const record = typeof source === 'function' ? source() : source;
    for (const key of Object.keys(record ?? {})) {
      Object.defineProperty(target, key, {
        get: () => (record as Record<string, unknown>)[key],
        configurable: true,
      });
    }
  }

  /** A test for lists: objects whose member is there. */
  static propertyExists<K extends string>(key: K) {
    return (record: { [key in K]?: unknown }) => record[key] !== null && record[key] !== undefined;
  }

  /** As the engine keeps a colour: red in the lowest byte, alpha in the highest, signed. */
  static rgbaToInt(r: number, g: number, b: number, a: number): number {
    return r | (g << 8) | (b << 16) | (a << 24);
  }

  static intToRgba(value: number) {
    return {
      r: value & 255,
      g: (value >> 8) & 255,
      b: (value >> 16) & 255,
      a: (value >> 24) & 255,
    };
  }

  /** The lowest bits of a number, the highest of them first. */
  static numberToBinnaryArray(num: number, size: number): number[] {
    const bits = Math.round(num);
    const length = Math.round(size);
    return Array.from({ length }, (_, index) => (bits >> (length - 1 - index)) & 1);
  }

  static binnaryArrayToNumber(bits: number[]): number {
    return bits.reduce((value, bit) => value * 2 + bit, 0);
  }

  static getReadableFileSizeString(bytes: number): string {
    let size = bytes / 1024;
    let unit = 0;
    while (size > 1024 && unit < sizeUnits.length - 1) {
      size /= 1024;
      unit++;
    }
    return `${Math.max(size, 0.1).toFixed(1)} ${sizeUnits[unit]}`;
  }

  /** Logs the time since the last such call. */
  static measure(message: string, time = Date.now()) {
    getIpc().send('measure-time', message, time);
  }
}
