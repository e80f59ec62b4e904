import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { ObsFormField } from 'services/settings/form-fields';
import type { ETransitionType, TransitionState, TransitionsService } from 'services/transitions';
import { getDefined } from 'util/defined';
import { v4 as uuid } from 'uuid';
import { Command } from '../command';

/**
 * A transition can also change without a command, as by an app. So it is noted each time that it goes,
 * and comes back as it was then.
 */
abstract class TransitionCommand extends Command {
  @Inject() protected transitionsService!: TransitionsService;

  constructor(protected readonly id: string) {
    super();
  }

  protected get transition(): TransitionState {
    return getDefined(this.transitionsService.getTransition(this.id));
  }

  /** Answers what makes the transition anew as it is now, once it has been deleted. */
  protected remember(): () => void {
    const { transitionsService: service, id } = this;
    const { name, type, duration } = this.transition;
    const isDefault = service.state.defaultTransitionId === id;
    const options = {
      id,
      index: service.state.transitions.findIndex(other => other.id === id),
      settings: service.getSettings(id),
      propertiesManagerSettings: service.getPropertiesManagerSettings(id),
    };
    return () => {
      const made = service.createTransition(type, name, options);
      // Only a change gives it a type that this system doesn't offer.
      if (made.type !== type) service.changeTransitionType(id, type);
      // Not among the options, which take 0 for none.
      service.setDuration(id, duration);
      if (isDefault) service.setDefaultTransition(id);
    };
  }
}

export class CreateTransitionCommand extends TransitionCommand {
  private create: () => void;

  constructor(
    type: ETransitionType,
    private readonly name: string,
  ) {
    super(uuid());
    this.create = () => this.transitionsService.createTransition(type, name, { id: this.id });
  }

  get description() {
    return $t('Create %{transitionName}', { transitionName: this.name });
  }

  execute(): TransitionState {
    this.create();
    return this.transition;
  }

  rollback() {
    this.create = this.remember();
    this.transitionsService.deleteTransition(this.id);
  }
}

export class RemoveTransitionCommand extends TransitionCommand {
  private readonly name = this.transition.name;
  private restore!: () => void;

  get description() {
    return $t('Remove %{transitionName}', { transitionName: this.name });
  }

  execute() {
    this.restore = this.remember();
    this.transitionsService.deleteTransition(this.id);
  }

  rollback() {
    this.restore();
  }
}

export class EditTransitionCommand extends TransitionCommand {
  private readonly name = this.transition.name;
  private restore!: () => void;

  constructor(
    id: string,
    private readonly changes: Partial<Omit<TransitionState, 'id'>> & { form?: ObsFormField[] },
  ) {
    super(id);
  }

  get description() {
    return $t('Edit %{transitionName}', { transitionName: this.name });
  }

  execute() {
    const { transitionsService: service, id } = this;
    const { name, type, duration, form } = this.changes;
    this.restore = this.remember();
    if (name !== undefined) service.renameTransition(id, name);
    if (duration !== undefined) service.setDuration(id, duration);
    if (type && type !== this.transition.type) service.changeTransitionType(id, type);
    if (form) service.setPropertiesFormData(id, form);
  }

  rollback() {
    this.transitionsService.deleteTransition(this.id);
    this.restore();
    this.transitionsService.transitionPropertiesChanged.next(this.id);
  }
}

export class SetDefaultTransitionCommand extends TransitionCommand {
  private readonly previousId = getDefined(this.transitionsService.state.defaultTransitionId);

  get description() {
    return $t('Change default transition');
  }

  execute() {
    this.transitionsService.setDefaultTransition(this.id);
  }

  rollback() {
    this.transitionsService.setDefaultTransition(this.previousId);
  }
}
