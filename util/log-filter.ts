const mark = '[hidden]';
/** A shorter text protects nothing, and would take ordinary words out. */
const shortestSecret = 5;
/** One that is shorter than this can be a part of any word, so it counts only by itself. */
const shortestPart = 8;

/** To the end of an address. The backslash of an escaped quote stays, so that JSON is still JSON. */
const rest = /(?:[^\s'"`<>\\]+|\\[^\s"])+/.source;

/** What an address can hold even when nobody knows it as a secret. The first group stays. */
const addressParts = [
  // The login before the host.
  /(:\/\/)[^\s/?#"]+(?=@)/.source,
  // Behind the application of a stream's server comes the key.
  /(\brtmps?:\/\/[^\s/?'"`<>]+\/[^\s/?'"`<>]+\/)/.source + rest,
  // Queries carry tokens, codes and verifiers; the address itself says enough.
  /(\b[a-z][a-z\d+]{1,7}:\/\/[^\s?'"`<>]*\?)/.source + rest,
  // Those of a fragment, or of an address without its scheme.
  /([?&#][\w-]{0,30}(?:token|password|passphrase|pass|pwd|secret|key|auth)=)/.source + rest,
].map(source => new RegExp(source, 'gi'));

/** As it stands in a text, an address, a form and a JSON file. */
const formsOf = (secret: string) => [
  secret,
  encodeURIComponent(secret),
  String(new URLSearchParams({ '': secret })).slice(1),
  JSON.stringify(secret).slice(1, -1),
];

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

/** Takes out of a text what nobody should pass on with a log or a report. */
export class LogFilter {
  /** Old ones stay: a token that was replaced can still be good. */
  private readonly secrets = new Set<string>();
  private pattern: RegExp | undefined;

  add(secrets: string[]) {
    const known = this.secrets.size;
    // Through bytes: half a surrogate pair would make `encodeURIComponent` throw.
    for (const secret of secrets.map(text => Buffer.from(text).toString().trim())) {
      if (secret.length < shortestSecret) continue;
      for (const form of formsOf(secret)) this.secrets.add(form);
    }
    if (this.secrets.size === known) return;
    const forms = [...this.secrets]
      .sort((one, other) => other.length - one.length)
      .map(text =>
        text.length < shortestPart
          ? `(?<![a-zA-Z\\d])${escaped(text)}(?![a-zA-Z\\d])`
          : escaped(text),
      );
    this.pattern = new RegExp(forms.join('|'), 'g');
  }

  apply(text: string): string {
    const withoutSecrets = this.pattern ? text.replace(this.pattern, mark) : text;
    return addressParts.reduce((left, part) => left.replace(part, `$1${mark}`), withoutSecrets);
  }
}
