import { Subscription } from 'rxjs';
import { Inject, Service } from 'services/core';
import type { PageHoldsService } from 'services/page-holds';
import { isOutputRunning, outputChanges } from 'services/scene-collections/is-output-running';
import type { ScenesService } from 'services/scenes';
import type { SettingsService } from 'services/settings';
import type { TransitionsService } from 'services/transitions';
import { pmap } from 'util/pmap';
import { MediaFileReader } from './media-file-reader';

export interface MediaFigures {
  width: number;
  height: number;
  /** Seconds. This and the rate are 0 when the file doesn't say. */
  duration: number;
  fps: number;
}

/** Of one scene item. It has no figures when its file can't be read. */
export interface MediaFact {
  itemId: string;
  /** Of the source, as is the name. */
  id: string;
  name: string;
  sceneId: string;
  figures?: MediaFigures;
}

const probesAtATime = 4;

async function readFigures(path: string): Promise<MediaFigures | undefined> {
  try {
    const { width, height, duration = '', fps } = await new MediaFileReader(path).readInfo();
    const [frames, seconds] = fps.split('/').map(Number);
    return { width, height, duration: Number(duration) || 0, fps: seconds ? frames / seconds : 0 };
  } catch (error) {
    console.warn(`The theme audit can't read a file: ${(error as Error).message}`);
  }
}

/** What the audit's page needs of the worker. What it changes ends with a hold of that page. */
export class ThemeAuditService extends Service {
  @Inject() private pageHoldsService!: PageHoldsService;
  @Inject() private scenesService!: ScenesService;
  @Inject() private settingsService!: SettingsService;
  @Inject() private transitionsService!: TransitionsService;

  async readMediaFacts(): Promise<MediaFact[]> {
    const items = this.scenesService.views
      .getSceneItems()
      .filter(item => item.type === 'ffmpeg_source')
      .map(({ id: itemId, sourceId: id, sceneId, source }) => ({
        fact: { itemId, id, sceneId, name: source.name },
        path: String(source.getSettings().local_file ?? ''),
      }));
    const paths = [...new Set(items.map(({ path }) => path))];
    const figures = await pmap(paths, readFigures, { concurrency: probesAtATime });
    return items.map(({ fact, path }) => ({ ...fact, figures: figures[paths.indexOf(path)] }));
  }

  suspendFileCaching(holdId: string) {
    const set = (fileCaching: boolean) =>
      this.settingsService.setSettingsPatch({ Advanced: { fileCaching } });
    const before = !!this.settingsService.views.values.Advanced.fileCaching;
    set(false);
    this.pageHoldsService.add(holdId, () => set(before));
  }

  /** Somebody gets the program, which an inspection would take over. */
  isOnAir(): boolean {
    return isOutputRunning();
  }

  /** Puts the source alone onto the program. Who has agreed to that sends it; an output that starts doesn't. */
  inspect(holdId: string, sourceId: string) {
    const isAgreed = this.isOnAir();
    this.transitionsService.inspectSource(sourceId);
    const end = new Subscription(() => this.transitionsService.cancelInspectSource());
    if (!isAgreed) end.add(outputChanges().subscribe(() => end.unsubscribe()));
    this.pageHoldsService.add(holdId, () => end.unsubscribe());
  }
}
