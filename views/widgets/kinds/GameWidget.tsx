import { $t } from 'services/i18n';
import { FormFactory } from 'views/shared/inputs';
import { MenuEntry } from '../window/MenuEntry';
import { WidgetLayout } from '../window/WidgetLayout';
import { type Settings, useWidget, type WidgetModule } from '../window/widget-module';
import { getGames, getGeneralFields } from './games';

type GameWidgetModule = WidgetModule<{
  settings: {
    current_game: string;
    available_games?: string[];
    game_options?: Record<string, Settings>;
  };
}>;

function GeneralSettings() {
  const { settings, updateSetting } = useWidget<GameWidgetModule>();
  const fields = getGeneralFields(settings.available_games ?? []);
  return <FormFactory metadata={fields} values={settings} onChange={updateSetting} />;
}

function GameSettings() {
  const { settings, updateSettings } = useWidget<GameWidgetModule>();
  const game = settings.current_game;
  const fields = getGames()[game]?.options;
  if (!fields) return <p>{$t('This game has no settings in the studio.')}</p>;
  const updateGameOption = (key: string) => (value: unknown) =>
    updateSettings({ game_options: { [game]: { [key]: value } } });
  const values = settings.game_options?.[game] ?? {};
  return <FormFactory metadata={fields} values={values} onChange={updateGameOption} />;
}

export function GameWidget() {
  const { selectedTab } = useWidget();
  return (
    <WidgetLayout>
      <nav>
        <MenuEntry tab="general" title={$t('General Settings')} />
        <MenuEntry tab="game" title={$t('Game Settings')} />
      </nav>
      {selectedTab === 'general' ? <GeneralSettings /> : <GameSettings />}
    </WidgetLayout>
  );
}
