/**
 * X programs still have an X server there, which knows neither screens nor the windows of others. Pages give the
 * environment of their start record.
 */
export const isWaylandSession = (environment: Record<string, string | undefined> = process.env) =>
  Boolean(environment.WAYLAND_DISPLAY);
