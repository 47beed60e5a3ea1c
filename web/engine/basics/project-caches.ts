const resets = new Set<() => void>();

/** For modules that keep something per project: `callback` runs whenever a project opens or closes. */
export const registerProjectCacheReset = (callback: () => void): void => void resets.add(callback);

export function clearProjectCaches(): void {
  for (const reset of resets) {
    try {
      reset();
    } catch (error) {
      console.warn("[velk] project cache clear failed", error);
    }
  }
}
