import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { TransitionConnection, TransitionsService } from 'services/transitions';
import { getDefined } from 'util/defined';
import { v4 as uuid } from 'uuid';
import { Command } from '../command';

abstract class ConnectionCommand extends Command {
  @Inject() protected transitionsService!: TransitionsService;

  constructor(protected readonly id: string) {
    super();
  }

  protected get connection(): TransitionConnection {
    return getDefined(this.transitionsService.views.getConnection(this.id));
  }

  protected remove(): () => void {
    const restore = this.remember();
    this.transitionsService.deleteConnection(this.id);
    return restore;
  }

  /**
   * Answers what makes it anew as it is now, once it has been deleted. It comes back to its place: of two
   * between the same scenes the first wins.
   */
  protected remember(): () => void {
    const { transitionsService: service, id } = this;
    const connection = { ...this.connection };
    const index = service.state.connections.findIndex(other => other.id === id);
    return () => service.restoreConnection(connection, index);
  }
}

export class CreateConnectionCommand extends ConnectionCommand {
  private create: () => void;

  constructor(fromSceneId: string, toSceneId: string, transitionId: string) {
    super(uuid());
    this.create = () =>
      this.transitionsService.addConnection(fromSceneId, toSceneId, transitionId, this.id);
  }

  get description() {
    return $t('Create a new connection');
  }

  execute(): TransitionConnection {
    this.create();
    return this.connection;
  }

  rollback() {
    this.create = this.remove();
  }
}

export class RemoveConnectionCommand extends ConnectionCommand {
  private restore!: () => void;

  get description() {
    return $t('Remove a connection');
  }

  execute() {
    this.restore = this.remove();
  }

  rollback() {
    this.restore();
  }
}

export class EditConnectionCommand extends ConnectionCommand {
  private restore!: () => void;

  constructor(
    id: string,
    private readonly patch: Partial<Omit<TransitionConnection, 'id'>>,
  ) {
    super(id);
  }

  get description() {
    return $t('Edit a connection');
  }

  execute() {
    this.restore = this.remember();
    this.transitionsService.updateConnection(this.id, this.patch);
  }

  rollback() {
    this.transitionsService.deleteConnection(this.id);
    this.restore();
  }
}
