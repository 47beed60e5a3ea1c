/**
 * Resolves after at least that many milliseconds, and never rejects.
 */
export const pause = (ms: number): Promise<void> => new Promise((go) => setTimeout(go, ms));
