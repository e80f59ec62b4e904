import { getResource, getStore } from 'services/core';
import { listSecrets } from 'services/secrets/secret-fields';
import type { ServicesManager } from 'services/services-manager';

/** Clients read and write these back, as the settings and addresses that they are part of. */
const settingFields = ['streamKey', 'verticalStreamKey', 'widgetToken'];

/** One that is shorter, as a developer may give to an app, is a part of ordinary words. */
const shortestSecret = 5;

/** A platform's answer brings a token under this name before any state has it. */
const answerField = 'access_token';

/** Addresses of the maker's pages can hold one that logs in whoever opens them. */
const loginParameter = 'login_token=';
const loginToken = new RegExp(`(?<=${loginParameter})[^&#\\s]*`, 'g');

/** Keeps what services call secret from other programs: tokens, invitations, also the earlier ones. */
export class BlankedSecrets {
  private readonly known = new Set<string>();
  private readonly places = getResource<ServicesManager>('ServicesManager')
    .listSecretFields()
    .map(
      ([name, fields]) => [name, fields.filter(field => !settingFields.includes(field))] as const,
    )
    .filter(([, fields]) => fields.length > 0);

  constructor() {
    const read = () => this.read();
    this.learn(getStore().watch(read, secrets => this.learn(secrets)).value);
  }

  /** For what leaves in the middle of a change, before the watch has seen it. */
  catchUp() {
    this.learn(this.read());
  }

  /** The JSON text of a message, with nothing in the place of each secret. */
  stringify(message: object): string {
    const text = JSON.stringify(message);
    if (!this.mayHoldSecret(text)) return text;
    return JSON.stringify(message, (name, value: unknown) => {
      if (typeof value !== 'string') return value;
      if (name === answerField) return '';
      const withoutLogin = value.replace(loginToken, '');
      return [...this.known].reduce((rest, secret) => rest.replaceAll(secret, ''), withoutLogin);
    });
  }

  private mayHoldSecret(text: string) {
    for (const secret of this.known) if (text.includes(secret)) return true;
    return text.includes(answerField) || text.includes(loginParameter);
  }

  private read() {
    return this.places.flatMap(([name, fields]) => listSecrets(getStore().read(name), fields));
  }

  private learn(secrets: string[]) {
    for (const secret of secrets.filter(({ length }) => length >= shortestSecret)) {
      this.known.add(secret).add(encodeURIComponent(secret));
    }
  }
}
