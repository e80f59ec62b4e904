import { Service } from 'services/core';

export enum WidgetType {
  AlertBox = 0,
}

/** Pages of the user's account as sources. Without accounts, none is created yet. */
export class WidgetsService extends Service {
  createWidget(_type: WidgetType, _name: string) {}
}
