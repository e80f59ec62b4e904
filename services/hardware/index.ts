export { DefaultHardwareService } from './default-hardware';
export { EDeviceType, type HardwareDevice, HardwareService } from './hardware';
