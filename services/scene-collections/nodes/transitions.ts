import type { Settings } from 'obs-api';
import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { PropertiesManagerSettings } from 'services/sources/records';
import type { TransitionState, TransitionsService, TransitionsState } from 'services/transitions';
import { v4 as uuid } from 'uuid';
import { Node } from './node';

interface StoredTransition extends TransitionState {
  settings?: Settings;
  propertiesManagerSettings?: PropertiesManagerSettings;
}

interface TransitionsData extends Pick<TransitionsState, 'connections' | 'defaultTransitionId'> {
  transitions: StoredTransition[];
}

export class TransitionsNode extends Node<TransitionsData> {
  readonly schemaVersion = 2;

  @Inject('TransitionsService') private service!: TransitionsService;

  async save() {
    const { transitions, connections, defaultTransitionId } = this.service.state;
    this.data = structuredClone({
      transitions: transitions.map(transition => ({
        ...transition,
        settings: this.service.getSettings(transition.id),
        propertiesManagerSettings: this.service.getPropertiesManagerSettings(transition.id),
      })),
      connections,
      defaultTransitionId,
    });
  }

  async load() {
    const { transitions, connections, defaultTransitionId } = this.data;
    for (const { type, name, ...options } of transitions) {
      const { id } = this.service.createTransition(type, name, options);
      // The options take it for none.
      if (options.duration === 0) this.service.setDuration(id, 0);
    }
    for (const connection of connections) this.service.restoreConnection(connection);
    if (defaultTransitionId && this.service.getTransition(defaultTransitionId)) {
      this.service.setDefaultTransition(defaultTransitionId);
    }
  }

  override migrate(version: number) {
    if (version >= 2) return;
    // There was one transition, and the node was its record.
    const only = this.data as unknown as Omit<StoredTransition, 'id' | 'name'>;
    const transition = { ...only, id: uuid(), name: $t('Global Transition') };
    this.data = { transitions: [transition], connections: [], defaultTransitionId: transition.id };
  }
}
