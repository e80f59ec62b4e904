import { filter, firstValueFrom, race, timer } from 'rxjs';
import { getServiceInstance } from 'services/core';
import type { Source, SourcesService } from '.';

const longestWait = 5000;

/** Until the engine has seen the source's first picture. A missing file has none, so it also ends without. */
export async function waitForSize(source: Source): Promise<void> {
  if (source.width > 0) return;
  const { sourceUpdated } = getServiceInstance<SourcesService>('SourcesService');
  const sized = sourceUpdated.pipe(
    filter(({ sourceId, width }) => sourceId === source.sourceId && width > 0),
  );
  await firstValueFrom(race(sized, timer(longestWait)));
}
