/*
 * Declares what the remote control stores: a list of connected devices and the flag that switches
 * the feature on. The list refers to its element class by the schema name 'ConnectedDevice', so
 * the two texts have to agree.
 */
import { type ObjectSchema, RealmObject } from 'services/realm';

/** As the relay reports it. */
export interface Device {
  socketId: string;
  deviceName: string;
  clientType: string;
}

export class ConnectedDevice extends RealmObject implements Device {
  socketId!: string;
  deviceName!: string;
  clientType!: string;

  /**
   * Being embedded, a device exists only within the list that holds it and goes when that list is
   * replaced.
   */
  static override schema: ObjectSchema = {
    name: 'ConnectedDevice',
    embedded: true,
    properties: { socketId: 'string', deviceName: 'string', clientType: 'string' },
  };
}

ConnectedDevice.register();

export class RemoteControlEphemeralState extends RealmObject {
  devices!: Device[];

  static override schema: ObjectSchema = {
    name: 'RemoteControlEphemeralState',
    properties: { devices: { type: 'list', objectType: 'ConnectedDevice', default: [] } },
  };
}

RemoteControlEphemeralState.register();

export class RemoteControlPersistentState extends RealmObject {
  /** The user accepts connections of the controller app. */
  enabled!: boolean;

  static override schema: ObjectSchema = {
    name: 'RemoteControlPersistentState',
    properties: { enabled: { type: 'bool', default: false } },
  };
}

// The only one registered to persist: the choice outlasts a restart, the devices don't.
RemoteControlPersistentState.register({ persist: true });
