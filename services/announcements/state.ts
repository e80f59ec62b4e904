import { storage } from 'services/core/storage';
import { type ObjectSchema, RealmObject } from 'services/realm';
import type { Announcement } from './announcement';

export class AnnouncementInfo extends RealmObject implements Announcement {
  id!: number;
  header!: string;
  subHeader!: string;
  linkTitle!: string;
  thumbnail!: string;
  link!: string;
  linkTarget!: string;
  type!: number;
  params!: Record<string, string>;
  closeOnLink!: boolean;

  static override schema: ObjectSchema = {
    name: 'AnnouncementInfo',
    embedded: true,
    properties: {
      id: 'int',
      header: 'string',
      subHeader: 'string',
      linkTitle: 'string',
      thumbnail: 'string',
      link: 'string',
      linkTarget: 'string',
      type: { type: 'int', default: 0 },
      params: { type: 'dictionary', objectType: 'string', default: {} },
      closeOnLink: { type: 'bool', default: false },
    },
  };
}

AnnouncementInfo.register();

export class AnnouncementsServiceEphemeralState extends RealmObject {
  news!: Announcement[];
  banner!: Announcement | null;

  static override schema: ObjectSchema = {
    name: 'AnnouncementsServiceEphemeralState',
    properties: {
      news: { type: 'list', objectType: 'AnnouncementInfo', default: [] },
      banner: { type: 'object', objectType: 'AnnouncementInfo', default: null, optional: true },
    },
  };
}

AnnouncementsServiceEphemeralState.register();

export class AnnouncementsServicePersistedState extends RealmObject {
  /** The newest item of the news that the user has seen. */
  lastReadId!: number;

  static override schema: ObjectSchema = {
    name: 'AnnouncementsServicePersistedState',
    properties: { lastReadId: { type: 'int', default: 145 } },
  };

  protected override onCreated() {
    this.takeOver(storage.getRecord('PersistentStatefulService-AnnouncementsService'));
  }
}

AnnouncementsServicePersistedState.register({ persist: true });
