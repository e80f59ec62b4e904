/** The main process's environment, handed to every process and page of the studio at its start. */
let environment: Record<string, string | undefined> =
  typeof process === 'undefined' ? {} : (process.env ?? {});

export function setEnvironment(env: Record<string, string | undefined>) {
  environment = env;
}

export const getEnvironment = () => environment;

export const isDevelopment = () => environment.BUILD_MODE !== 'production';

export const isTestRun = () => environment.BUILD_MODE === 'test';
