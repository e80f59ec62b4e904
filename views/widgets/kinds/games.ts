import { $t } from 'services/i18n';
import { metadata } from 'views/shared/inputs';
import type { Fields } from './DescribedSettings';

const color = (label: string, tooltip?: string) => metadata.color({ label, tooltip });
const text = (label: string, tooltip?: string) => metadata.text({ label, tooltip });

/** The games that the studio has inputs for, by their keys. */
export function getGames(): Record<string, { label: string; options: Fields } | undefined> {
  const won = text($t('Chat Won'), $t('Message displayed to let everyone know chat won'));
  const lost = text($t('Chat Lost'), $t('Message displayed to let everyone know chat lost'));
  const endDuration = metadata.seconds({
    label: $t('Game End Message Duration'),
    tooltip: $t('Display the game ended message for these many seconds'),
    min: 3000,
    max: 5000,
  });
  const ticTacToe = {
    background_color: color($t('Background Color')),
    border_color: color($t('Border Color')),
    chat_marker: text(
      $t('Chat Marker'),
      $t(
        "Marker used to display where chat played their turn. Please make sure it's not more than 1 character",
      ),
    ),
    chat_turn_message: text(
      $t("Chat's Turn"),
      $t("Message to let everyone know that it's chat's turn to play"),
    ),
    chat_marker_color: color($t('Chat Marker Color')),
    chat_win_marker_color: color($t('Chat Win Color')),
    ai_marker: text(
      $t('AI Marker'),
      $t(
        "Marker used to display where AI played it's turn. Please make sure it's not more than 1 character",
      ),
    ),
    ai_turn_message: text(
      $t("AI's Turn"),
      $t("Message to let everyone know that it's AI's turn to play"),
    ),
    ai_marker_color: color($t('AI Marker Color')),
    ai_win_marker_color: color($t('AI Win Color')),
    chat_won_game_message: won,
    chat_lost_game_message: lost,
    draw_game_message: text(
      $t('Draw Game'),
      $t('Message displayed to let everyone know the game was a draw'),
    ),
    cannot_play_here: text(
      $t('Cannot Play Here'),
      $t('Message to let chat know that they cannot play the current move'),
    ),
    game_ended_message_duration: endDuration,
  };
  const chatWord = {
    character_misplaced_tile_color: color(
      $t('Misplaced Character Tile'),
      $t(
        'Change the color of the tile to this color when a character is present in the word but is misplaced',
      ),
    ),
    character_misplaced_color: color(
      $t('Misplaced Character'),
      $t('Change the color of the character to this if it is present in the word but is misplaced'),
    ),
    character_correct_tile_color: color(
      $t('Correct Character Tile'),
      $t(
        'Change the color of the tile to this color when a character is present in the correct location in the word',
      ),
    ),
    character_correct_color: color(
      $t('Correct Character'),
      $t(
        'Change the color of the character to this if it is present in the correct location in the word',
      ),
    ),
    character_wrong_tile_color: color(
      $t('Wrong Character Tile'),
      $t('Change the color of the tile to this color when a character is not present in the word'),
    ),
    character_wrong_color: color(
      $t('Wrong Character'),
      $t('Change the color of the character to this if it is not present in the word'),
    ),
    chat_won_game_title: text($t('Chat Won Title')),
    chat_won_game_message: won,
    chat_lost_game_title: text($t('Chat Lost Title')),
    chat_lost_game_message: lost,
    chat_turn_message: text($t("Chat's Turn")),
    chat_wrong_word_chosen: text(
      $t('Wrong Word Chosen Message'),
      $t(
        "Message to let the chat know they chose the wrong word. The word will still get evaluated, it's just an announcement",
      ),
    ),
    chat_response_invalid: text(
      $t('Invalid Response Message'),
      $t(
        'Message to let the chat know that the chosen word is not valid. Reason for invalidation can include wrong character length and more',
      ),
    ),
    game_ended_message_duration: endDuration,
  };
  return {
    'tic-tac-toe': { label: $t('Tic Tac Toe'), options: ticTacToe },
    'chat-word': { label: $t('Chat Word'), options: chatWord },
  };
}

export function getGeneralFields(availableGames: string[]): Fields {
  const games = getGames();
  return {
    current_game: metadata.list({
      label: $t('Current Game'),
      options: availableGames.map(value => ({ value, label: games[value]?.label ?? value })),
    }),
    decision_poll_timer: metadata.seconds({
      label: $t('Chat Decision Time'),
      tooltip: {
        title: $t(
          "The duration in seconds to collect chat's responses before passing them to the game",
        ),
        placement: 'bottom',
      },
      min: 3000,
      max: 15_000,
    }),
    trigger_command: text(
      $t('Trigger Command'),
      $t('Command used by the chat to provide their response'),
    ),
    no_input_received_message: text(
      $t('No Input Recieved'),
      $t("Message displayed to let the chat know they didn't provide any input"),
    ),
    restarting_game_message: text(
      $t('Restarting Game'),
      $t('Message displayed to let the chat know the game is restarting'),
    ),
  };
}
