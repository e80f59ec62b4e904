/** In ms, and the same in every process, where `performance.now` counts from the start of its own. */
export const systemTime = () => Number(process.hrtime.bigint()) / 1e6;
