import { NodeObs } from 'obs-api';
import { Inject } from 'services/core';
import type { CustomizationService } from 'services/customization';
import type { GameOverlayService } from 'services/game-overlay';
import { $t } from 'services/i18n';
import type { MarkersService } from 'services/markers';
import type { RecentEventsService } from 'services/recent-events';
import type { ScenesService } from 'services/scenes';
import type { SourcesService } from 'services/sources';
import type { StreamingService } from 'services/streaming';
import type { TransitionsService } from 'services/transitions';
import { getOS, OS } from 'services/utils/operating-system';
import type { VirtualWebcamService } from 'services/virtual-webcam';
import { warnOfFailure } from 'util/requests';
import type { HotkeysService } from '.';

/** What a key can do. Each function gets the id of the source, scene or item that it is about. */
export interface HotkeyAction {
  name: string;
  description(entityId: string): string;
  down(entityId: string): unknown;
  up?(entityId: string): unknown;
  /** Over once the key is let go. Within a shortcut such as Alt+F4, a bare F4 does nothing else. */
  lastsWhileHeld?: boolean;
  /** `up` puts something on air, so it takes a key that was really let go. */
  upReveals?: boolean;
  /** Muted or hidden as it is. A shortcut that the key is a part of leaves it so. */
  isOffAir?(entityId: string): boolean;
  /** What the key would bring about is so already: it does nothing. */
  isActive?(entityId: string): boolean;
  /** Whether the action is offered at all. */
  shouldApply?(entityId: string): boolean;
}

type Unnamed = Omit<HotkeyAction, 'name'>;

class ActingServices {
  @Inject('CustomizationService') customization!: CustomizationService;
  @Inject('GameOverlayService') gameOverlay!: GameOverlayService;
  @Inject('HotkeysService') hotkeys!: HotkeysService;
  @Inject('MarkersService') markers!: MarkersService;
  @Inject('RecentEventsService') recentEvents!: RecentEventsService;
  @Inject('ScenesService') scenes!: ScenesService;
  @Inject('SourcesService') sources!: SourcesService;
  @Inject('StreamingService') streaming!: StreamingService;
  @Inject('TransitionsService') transitions!: TransitionsService;
  @Inject('VirtualWebcamService') virtualWebcam!: VirtualWebcamService;
}

const services = new ActingServices();

/** `common` holds for each action of the table. */
const createTable = (
  actions: Record<string, Unnamed>,
  common: Partial<Unnamed> = {},
): Record<string, HotkeyAction> =>
  Object.fromEntries(
    Object.entries(actions).map(([name, action]) => [name, { name, ...common, ...action }]),
  );

const hasGameOverlay = () => getOS() !== OS.Mac;

export const GENERAL_ACTIONS = createTable({
  TOGGLE_START_STREAMING: {
    description: () => $t('Start Streaming'),
    down: () => services.streaming.toggleStreaming(),
    isActive: () => services.streaming.isStreaming,
  },
  TOGGLE_STOP_STREAMING: {
    description: () => $t('Stop Streaming'),
    down: () => services.streaming.toggleStreaming(),
    isActive: () => !services.streaming.isStreaming,
  },
  TOGGLE_START_RECORDING: {
    description: () => $t('Start Recording'),
    down: () => services.streaming.toggleRecording(),
    isActive: () => services.streaming.isRecording,
  },
  TOGGLE_STOP_RECORDING: {
    description: () => $t('Stop Recording'),
    down: () => services.streaming.toggleRecording(),
    isActive: () => !services.streaming.isRecording,
  },
  ENABLE_STUDIO_MODE: {
    description: () => $t('Enable Studio Mode'),
    down: () => services.transitions.enableStudioMode(),
    isActive: () => services.transitions.state.studioMode,
  },
  DISABLE_STUDIO_MODE: {
    description: () => $t('Disable Studio Mode'),
    down: () => services.transitions.disableStudioMode(),
    isActive: () => !services.transitions.state.studioMode,
  },
  TRANSITION_STUDIO_MODE: {
    description: () => $t('Transition (Studio Mode)'),
    down: () => services.transitions.executeStudioModeTransition(),
  },
  SAVE_REPLAY: {
    description: () => $t('Save Replay'),
    down: () => services.streaming.saveReplay(),
  },
  SPLIT_FILE: {
    description: () => $t('Split Recording File'),
    down: () => services.streaming.splitFile(),
  },
  TOGGLE_OVERLAY: {
    description: () => $t('Toggle in-game overlay'),
    down: () => services.gameOverlay.toggleOverlay(),
    shouldApply: hasGameOverlay,
  },
  TOGGLE_OVERLAY_POSITIONING: {
    description: () => $t('Toggle overlay positioning mode'),
    down: () => services.gameOverlay.setPreviewMode(!services.gameOverlay.state.previewMode),
    shouldApply: hasGameOverlay,
  },
  TOGGLE_PERFORMANCE_MODE: {
    description: () => $t('Toggle Performance Mode'),
    down: () => services.customization.togglePerformanceMode(),
  },
  SKIP_ALERT: {
    description: () => $t('Skip Alert'),
    down: () =>
      services.recentEvents
        .skipAlert()
        .catch(failure => warnOfFailure('No alert was skipped', failure)),
  },
  TOGGLE_VIRTUAL_CAMERA_ON: {
    description: () => $t('Start Virtual Camera'),
    down: () => services.virtualWebcam.start(),
    isActive: () => services.virtualWebcam.state.running,
  },
  TOGGLE_VIRTUAL_CAMERA_OFF: {
    description: () => $t('Stop Virtual Camera'),
    down: () => services.virtualWebcam.stop(),
    isActive: () => !services.virtualWebcam.state.running,
  },
});

const getSource = (id: string) => services.sources.views.getSource(id);
const mute = (id: string) => services.sources.setMuted(id, true);
const unmute = (id: string) => services.sources.setMuted(id, false);

/** What the engine carries out itself, for sources of one type. */
function createEngineActions(type: string, descriptions: Record<string, () => string>) {
  const actions = Object.entries(descriptions).map(([name, description]) => {
    const tellEngine = (pressed: boolean) => (sourceId: string) => {
      // Looked up now: a source that comes back after its removal has other numbers.
      const hotkeys = services.hotkeys.getSourceHotkeys(sourceId);
      const hotkeyId = hotkeys.find(({ actionName }) => actionName === name)?.hotkeyId;
      if (hotkeyId !== undefined) NodeObs.OBS_API_ProcessHotkeyStatus(hotkeyId, pressed);
    };
    return [name, { description, down: tellEngine(true), up: tellEngine(false) }];
  });
  return createTable(Object.fromEntries(actions), {
    shouldApply: id => getSource(id)?.type === type,
  });
}

export const SOURCE_ACTIONS = {
  ...createTable(
    {
      TOGGLE_MUTE: {
        description: () => $t('Mute'),
        down: mute,
        isActive: id => getSource(id)?.muted === true,
      },
      TOGGLE_UNMUTE: {
        description: () => $t('Unmute'),
        down: unmute,
        isActive: id => getSource(id)?.muted === false,
      },
      PUSH_TO_MUTE: {
        description: () => $t('Push to Mute'),
        down: mute,
        up: unmute,
        upReveals: true,
        isOffAir: id => getSource(id)?.muted === true,
        lastsWhileHeld: true,
      },
      PUSH_TO_TALK: {
        description: () => $t('Push to Talk'),
        down: unmute,
        up: mute,
        lastsWhileHeld: true,
      },
    },
    { shouldApply: id => getSource(id)?.audio === true },
  ),
  ...createEngineActions('game_capture', {
    GAME_CAPTURE_HOTKEY_START: () => $t('Capture Foreground Window'),
    GAME_CAPTURE_HOTKEY_STOP: () => $t('Deactivate Capture'),
  }),
  ...createEngineActions('slideshow', {
    SLIDESHOW_PLAYPAUSE: () => $t('Play/Pause'),
    SLIDESHOW_RESTART: () => $t('Restart'),
    SLIDESHOW_STOP: () => $t('Stop'),
    SLIDESHOW_NEXTSLIDE: () => $t('Next Slide'),
    SLIDESHOW_PREVIOUSSLIDE: () => $t('Previous Slide'),
  }),
  ...createEngineActions('ffmpeg_source', { FFMPEG_SOURCE_RESTART: () => $t('Restart') }),
};

export const SCENE_ACTIONS = createTable({
  SWITCH_TO_SCENE: {
    description: () => $t('Switch to scene'),
    down: id => services.scenes.makeSceneActive(id),
  },
});

const getItem = (id: string) => services.scenes.views.getSceneItem(id);
const show = (id: string) => getItem(id)?.setVisibility(true);
const hide = (id: string) => getItem(id)?.setVisibility(false);

export const SCENE_ITEM_ACTIONS = createTable(
  {
    TOGGLE_SOURCE_VISIBILITY_SHOW: {
      description: id => $t('Show %{sourcename}', { sourcename: getItem(id)?.name }),
      down: show,
      isActive: id => getItem(id)?.visible === true,
    },
    TOGGLE_SOURCE_VISIBILITY_HIDE: {
      description: id => $t('Hide %{sourcename}', { sourcename: getItem(id)?.name }),
      down: hide,
      isActive: id => getItem(id)?.visible === false,
    },
    PUSH_TO_SOURCE_SHOW: {
      description: id => $t('Push to Show %{sourcename}', { sourcename: getItem(id)?.name }),
      down: show,
      up: hide,
      lastsWhileHeld: true,
    },
    PUSH_TO_SOURCE_HIDE: {
      description: id => $t('Push to Hide %{sourcename}', { sourcename: getItem(id)?.name }),
      down: hide,
      up: show,
      upReveals: true,
      isOffAir: id => getItem(id)?.visible === false,
      lastsWhileHeld: true,
    },
  },
  { shouldApply: id => getItem(id)?.video === true },
);

export const MARKERS_ACTIONS = createTable(
  Object.fromEntries(
    ['MARKER_1', 'MARKER_2', 'MARKER_3', 'MARKER_4'].map(name => [
      name,
      {
        description: () => services.markers.views.getLabel(name) ?? name,
        down: () => services.markers.addMarker(name),
      },
    ]),
  ),
);

export const ACTIONS: Record<string, HotkeyAction> = {
  ...GENERAL_ACTIONS,
  ...SOURCE_ACTIONS,
  ...SCENE_ACTIONS,
  ...SCENE_ITEM_ACTIONS,
  ...MARKERS_ACTIONS,
};

export function getActionFromName(name: string): HotkeyAction | undefined {
  return Object.hasOwn(ACTIONS, name) ? { ...ACTIONS[name] } : undefined;
}
