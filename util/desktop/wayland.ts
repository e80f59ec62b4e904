/** X programs still have an X server there, which knows neither screens nor the windows of others. */
export const isWaylandSession = () => Boolean(process.env.WAYLAND_DISPLAY);
