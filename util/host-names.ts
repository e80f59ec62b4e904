/** This machine. The host can have a port. */
export const isLoopback = (host: string) =>
  /^(127\.\d+\.\d+\.\d+|([\w-]+\.)*localhost)(:\d+)?$/.test(host);

/** It only holds the place of one that nobody has set. */
export const isPlaceholder = (host: string) => /\.example(:\d+)?$/.test(host);
