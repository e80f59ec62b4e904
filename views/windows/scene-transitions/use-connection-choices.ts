import { $t } from 'services/i18n';
import { anyScene } from 'services/transitions';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

interface Choice {
  value: string;
  label: string;
}

const toChoice = ({ id, name }: { id: string; name: string }) => ({ value: id, label: name });

/** What each field of a connection can name. */
export function useConnectionChoices() {
  const { ScenesService, TransitionsService } = Services;
  const { scenes, transitions } = useStoreState(() => ({
    scenes: ScenesService.views.scenes.map(toChoice),
    transitions: TransitionsService.state.transitions.map(toChoice),
  }));
  const ends = [{ value: anyScene, label: $t('All') }, ...scenes];
  return [
    { field: 'fromSceneId', title: $t('Beginning Scene'), choices: ends },
    { field: 'transitionId', title: $t('Transition Name'), choices: transitions },
    { field: 'toSceneId', title: $t('Ending Scene'), choices: ends },
  ] as const;
}

/** A connection outlives its scenes and its transition. */
export const findChoice = (choices: Choice[], id: string): Choice =>
  choices.find(({ value }) => value === id) ?? { value: id, label: `<${$t('Deleted')}>` };
