import type { AudioSettings } from 'services/audio';
import { useStoreState } from 'views/hooks/use-store-state';
import { Services } from 'views/services';

/** The record of a source with sound, while there is one, and the way to change it so that it can be undone. */
export function useAudioSource(sourceId: string) {
  const { AudioService, EditorCommandsService } = Services;
  const source = useStoreState(() => {
    const audio = AudioService.views.getSource(sourceId);
    if (!audio?.sourceState) return undefined;
    return { ...audio.getModel(), monitoringOptions: audio.monitoringOptions };
  });
  const change = (patch: Partial<AudioSettings>) =>
    EditorCommandsService.actions.executeCommand('SetAudioSettingsCommand', sourceId, patch);
  return { source, change };
}
