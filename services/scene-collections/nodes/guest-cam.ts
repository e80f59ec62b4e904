import { Node } from './node';

/** The place for what a collection keeps of the guest camera. While there are no guests it is empty. */
export class GuestCamNode extends Node {
  readonly schemaVersion = 1;

  async save() {}

  async load() {}
}
