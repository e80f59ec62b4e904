/** The main process's environment, handed to every process and page of the studio at its start. */
let environment: Record<string, string | undefined> =
  typeof process === 'undefined' ? {} : (process.env ?? {});

export function setEnvironment(env: Record<string, string | undefined>) {
  environment = env;
}

export const getEnvironment = () => environment;

export const isDevelopment = () => environment.BUILD_MODE !== 'production';

export const isTestRun = () => environment.BUILD_MODE === 'test';

/** The maker's servers on this machine, which win over those for a beta. */
export const usesLocalServers = () => Boolean(environment.TARVO_USE_LOCAL_HOST);

export const usesBetaServers = () =>
  Boolean(environment.QMD_COMPILE_FOR_BETA || environment.QMD_USE_BETA);
