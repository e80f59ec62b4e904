import { getStore } from 'services/core';
import { listSecrets } from 'services/secrets/secret-fields';

/** Where the state holds them. Widget tokens and stream keys are settings, which clients write back. */
const places = { UserService: ['apiToken', 'token'], FacebookService: ['access_token'] };

/** A platform's answer brings a token under this name before any state has it. */
const answerField = 'access_token';

/** Addresses of the maker's pages can hold one that logs in whoever opens them. */
const loginParameter = 'login_token=';
const loginToken = new RegExp(`(?<=${loginParameter})[^&#\\s]*`, 'g');

const readTokens = () =>
  Object.entries(places).flatMap(([name, fields]) => listSecrets(getStore().read(name), fields));

/** Keeps the tokens of the account and its platforms, also the earlier ones, from other programs. */
export class AccountTokens {
  private readonly known = new Set<string>();

  constructor() {
    this.learn(getStore().watch(readTokens, tokens => this.learn(tokens)).value);
  }

  /** For what leaves in the middle of a change, before the watch has seen it. */
  catchUp() {
    this.learn(readTokens());
  }

  /** The JSON text of a message, with nothing in the place of each token. */
  stringify(message: object): string {
    const text = JSON.stringify(message);
    if (!this.mayHoldToken(text)) return text;
    return JSON.stringify(message, (name, value: unknown) => {
      if (typeof value !== 'string') return value;
      if (name === answerField) return '';
      const withoutLogin = value.replace(loginToken, '');
      return [...this.known].reduce((rest, token) => rest.replaceAll(token, ''), withoutLogin);
    });
  }

  private mayHoldToken(text: string) {
    for (const token of this.known) if (text.includes(token)) return true;
    return text.includes(answerField) || text.includes(loginParameter);
  }

  private learn(tokens: string[]) {
    for (const token of tokens) this.known.add(token).add(encodeURIComponent(token));
  }
}
