const mark = '[hidden]';
/** A shorter text protects nothing, and would take ordinary words out. */
const shortestSecret = 5;
/** One that is shorter than this can be a part of any word, so it counts only by itself. */
const shortestPart = 8;

/** Queries carry tokens, codes and verifiers; the address itself says enough. */
const query = /\b([a-z][a-z\d+]{1,7}:\/\/[^\s?'"`<>]*)\?[^\s'"`<>]+/gi;

const escaped = (text: string) => text.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&');

/** Takes out of a text what nobody should pass on with a log. */
export class LogFilter {
  /** Old ones stay: a token that was replaced can still be good. */
  private readonly secrets = new Set<string>();
  private pattern: RegExp | undefined;

  add(secrets: string[]) {
    const known = this.secrets.size;
    // Through bytes: half a surrogate pair would make `encodeURIComponent` throw.
    for (const secret of secrets.map(text => Buffer.from(text).toString().trim())) {
      if (secret.length >= shortestSecret) this.secrets.add(secret).add(encodeURIComponent(secret));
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
    return withoutSecrets.replace(query, `$1?${mark}`);
  }
}
