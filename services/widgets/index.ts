import { Service } from 'services/core';
import type { SceneItem } from 'services/scenes';
import { WidgetDisplayData } from './widget-display-data';
import { WidgetType } from './widgets-data';

export * from './widget-display-data';
export * from './widgets-data';

interface WidgetConfig {
  settingsWindowSize?: { width: number; height: number };
}

/** Alerts, goals and chat as web pages in a scene. They can't be made yet, and have no addresses. */
export class WidgetsService extends Service {
  get widgetDisplayData() {
    return WidgetDisplayData();
  }

  get widgetsConfig(): Partial<Record<WidgetType, WidgetConfig>> {
    return {};
  }

  /** Nothing for a user who isn't logged in. */
  createWidget(_type: WidgetType, _name: string): SceneItem | undefined {
    return undefined;
  }

  async loadWidgetFile(_path: string, _sceneId: string) {
    throw new Error("Widgets can't be imported yet");
  }

  async saveWidgetFile(_path: string, _itemId: string) {
    throw new Error("Widgets can't be exported yet");
  }

  /** The name of the kind's settings window. */
  getWidgetComponent(type: WidgetType): string | undefined {
    return WidgetType[type];
  }

  /** -1 for an address that is none of the user's widgets. */
  getWidgetTypeByUrl(_url: string): WidgetType | -1 {
    return -1;
  }

  /** The page of that kind for the user who is logged in. */
  getWidgetUrl(_type: WidgetType): string | undefined {
    return undefined;
  }
}
