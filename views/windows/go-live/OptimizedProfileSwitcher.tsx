import { $t } from 'services/i18n';
import { Services } from 'views/services';
import { CheckboxInput, InputWrapper } from 'views/shared/inputs';
import { injectQuery, injectWatch } from 'views/store';
import { useGoLiveSettings } from './go-live-settings-module';

/** Finds the encoder profile for the game, and lets the user take it. */
export function OptimizedProfileSwitcher() {
  const { VideoEncodingOptimizationService: service } = Services;
  const { game, optimizedProfile, query, isOn } = useGoLiveSettings().extend(settings => {
    const query = injectQuery(
      (game: string) => service.actions.return.fetchOptimizedProfile(game),
      () => settings.game,
    );
    injectWatch(
      () => (query.isLoading ? undefined : query.data),
      optimizedProfile => settings.updateSettings({ optimizedProfile }),
    );
    return {
      query,
      get isOn() {
        return service.state.useOptimizedProfile;
      },
    };
  });
  const isForGame = optimizedProfile?.game && optimizedProfile.game !== 'DEFAULT';
  return (
    <InputWrapper>
      {query.isLoading ? (
        $t('Checking optimized setting for %{game}', { game })
      ) : (
        <CheckboxInput
          name="optimizedProfile"
          label={
            isForGame
              ? $t('Use optimized encoder settings for %{game}', { game })
              : $t('Use optimized encoder settings')
          }
          tooltip={$t(
            'Optimized encoding provides better quality and/or lower cpu/gpu usage. Depending on the game, resolution may be changed for a better quality of experience',
          )}
          value={isOn}
          onChange={service.actions.useOptimizedProfile}
        />
      )}
    </InputWrapper>
  );
}
