import { Services } from 'views/services';

/** The sources that have a row in the mixer, top first. */
export const getShownSources = () =>
  Services.AudioService.views.sourcesForCurrentScene.filter(
    ({ mixerHidden, isControlledViaObs }) => !mixerHidden && isControlledViaObs,
  );

export const getShownSourceIds = () => getShownSources().map(({ sourceId }) => sourceId);
