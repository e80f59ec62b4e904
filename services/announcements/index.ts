import { Service } from 'services/core';
import { type ObjectSchema, RealmObject } from 'services/realm';

export class AnnouncementInfo extends RealmObject {
  id!: number;
  header!: string;
  subHeader!: string;
  linkTitle!: string;
  thumbnail!: string;
  link!: string;
  /** With "tarvo" the link names a page of the studio. */
  linkTarget!: string;
  params!: Record<string, string>;
  /** Following the link closes the banner too. */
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
      params: { type: 'dictionary', objectType: 'string', default: {} },
      closeOnLink: { type: 'bool', default: false },
    },
  };
}

AnnouncementInfo.register();

class AnnouncementsServiceEphemeralState extends RealmObject {
  banner!: AnnouncementInfo | null;

  static override schema: ObjectSchema = {
    name: 'AnnouncementsServiceEphemeralState',
    properties: {
      banner: { type: 'object', objectType: 'AnnouncementInfo', default: null, optional: true },
    },
  };
}

AnnouncementsServiceEphemeralState.register();

/** What the maker has to say. Nothing is fetched from there or reported to there yet. */
export class AnnouncementsService extends Service {
  currentAnnouncements = AnnouncementsServiceEphemeralState.inject();

  setBanner(banner: Omit<AnnouncementInfo, keyof RealmObject> | null) {
    const { currentAnnouncements: record } = this;
    record.db.write(() => {
      record.banner = banner as AnnouncementInfo | null;
    });
  }

  closeBanner(_clickType: 'action' | 'dismissal') {
    this.setBanner(null);
  }
}
