interface Connection {
  saveData?: boolean;
  effectiveType?: string;
  downlink?: number;
}

/** What the browser tells of the line, where it does. */
export const connectionOf = (): Connection | undefined =>
  (globalThis.navigator as { connection?: Connection } | undefined)?.connection;

/** Whether to load what somebody may want to see next: not where data are dear, or slow to come. */
export function allowsPrefetch(): boolean {
  const { saveData, effectiveType = "" } = connectionOf() ?? {};
  return !saveData && !/[23]g$/.test(effectiveType);
}
