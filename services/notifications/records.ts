import type { JsonRpcRequest } from 'services/api/jsonrpc';

export enum ENotificationType {
  INFO = 'INFO',
  WARNING = 'WARNING',
  SUCCESS = 'SUCCESS',
}

export enum ENotificationSubType {
  DEFAULT = 'DEFAULT',
  DISCONNECTED = 'DISCONNECTED',
  DROPPED = 'DROPPED',
  LAGGED = 'LAGGED',
  SKIPPED = 'SKIPPED',
  NEWS = 'NEWS',
  CPU = 'CPU',
}

export interface NotificationRecord {
  id: number;
  type: ENotificationType;
  subType: ENotificationSubType;
  /** Translated by who raises it. */
  message: string;
  unread: boolean;
  date: number;
  /** How long the footer shows it. With -1, until it is clicked or read. */
  lifeTime: number;
  showTime: boolean;
  playSound: boolean;
  /** Runs on a click. */
  action?: JsonRpcRequest;
  /** Refused when this run has had the same message before. */
  singleton?: boolean;
  /** The troubleshooter finds a warning by it. */
  code?: string;
  /** What was measured. */
  data?: number;
}

export type NewNotification = Pick<NotificationRecord, 'message'> &
  Partial<Omit<NotificationRecord, 'id' | 'unread' | 'date'>>;

export interface NotificationSettings {
  enabled: boolean;
  playSound: boolean;
}
