import { Inject } from 'services/core';
import { $t } from 'services/i18n';
import type { Source, SourcesService } from 'services/sources';
import { getDefined } from 'util/defined';
import { Command } from '../command';

export class RenameSourceCommand extends Command {
  @Inject() private sourcesService!: SourcesService;

  private readonly source: Source;
  private readonly previousName: string;

  constructor(
    sourceId: string,
    private readonly name: string,
  ) {
    super();
    this.source = getDefined(this.sourcesService.views.getSource(sourceId));
    this.previousName = this.source.name;
  }

  get description() {
    return $t('Rename %{sourceName}', { sourceName: this.previousName });
  }

  execute() {
    this.source.setName(this.name);
  }

  rollback() {
    this.source.setName(this.previousName);
  }
}
