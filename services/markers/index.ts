import { mutation, PersistentStatefulService, ViewHandler } from 'services/core';

/** By the name of the hotkey's action. */
type MarkerLabels = Record<string, string>;

class MarkersServiceViews extends ViewHandler<MarkerLabels> {
  getLabel(id: string): string | undefined {
    return this.state[id];
  }
}

/** Marks moments of a recording. So far it only knows the labels: no marker is set. */
export class MarkersService extends PersistentStatefulService<MarkerLabels> {
  static override defaultState: MarkerLabels = {
    MARKER_1: 'Marker 1',
    MARKER_2: 'Marker 2',
    MARKER_3: 'Marker 3',
    MARKER_4: 'Marker 4',
  };

  override get views() {
    return new MarkersServiceViews(this.state);
  }

  addMarker(_id: string) {}

  setMarkerName(marker: string, value: string) {
    this.SET_MARKER_NAME(marker, value);
  }

  @mutation()
  private SET_MARKER_NAME(marker: string, value: string) {
    this.state[marker] = value;
  }
}
