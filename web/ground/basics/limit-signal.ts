/** Also aborts once so much time has passed. */
export const limitSignal = (signal: AbortSignal, ms: number): AbortSignal =>
  AbortSignal.any([signal, AbortSignal.timeout(ms)]);
