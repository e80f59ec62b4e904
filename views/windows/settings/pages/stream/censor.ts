const censorWord = (word: string) =>
  word.length < 3 ? word : word[0] + '*'.repeat(word.length - 2) + word.at(-1);

/** The settings may be on the air. */
export const censorEmail = (address: string) => address.split('@').map(censorWord).join('@');
