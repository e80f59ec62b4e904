import type {
  CameraState,
  Change,
  ContextState,
  DisplayState,
  GlobalState,
  Handle,
  ItemState,
  SourceState,
} from 'engine/protocol';

/** The studio's objects as the binding last described them. */
export class Model {
  readonly sources = new Map<Handle, SourceState>();
  readonly contexts = new Map<number, ContextState>();
  readonly displays = new Map<string, DisplayState>();
  global: GlobalState = { channels: [], backstage: [], multipleRendering: false };
  camera: CameraState | null = null;

  /** What the virtual camera shows in the program's place. Of two with its name the newer one has it. */
  get cameraSource(): Handle | null {
    const name = this.camera?.source;
    if (!name) return null;
    return [...this.sources].findLast(([, state]) => state.name === name)?.[0] ?? null;
  }

  apply(change: Change) {
    switch (change.op) {
      case 'put-source':
        this.sources.set(change.handle, change.state);
        break;
      case 'put-item':
        this.putItem(change.scene, change.item);
        break;
      case 'drop-source':
        this.sources.delete(change.handle);
        break;
      case 'put-context':
        this.contexts.set(change.state.contextId, change.state);
        break;
      case 'drop-context':
        this.contexts.delete(change.contextId);
        break;
      case 'put-display':
        this.displays.set(change.state.name, change.state);
        break;
      case 'drop-display':
        this.displays.delete(change.name);
        break;
      case 'put-camera':
        this.camera = change.state;
        break;
      case 'put-global':
        this.global = change.state;
        break;
    }
  }

  private putItem(handle: Handle, item: ItemState) {
    const scene = this.sources.get(handle);
    if (scene?.kind !== 'scene') return;
    const items = scene.items.map(known => (known.id === item.id ? item : known));
    this.sources.set(handle, { ...scene, items });
  }
}
