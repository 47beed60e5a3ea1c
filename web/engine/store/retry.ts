import type { StorageError } from "./storage-error";

const RETRY_AFTER_MS = [1000, 2000, 5000, 15_000];

/** How long to wait after so many failures in a row; null where trying again can't help. */
export const retryDelayMs = (failures: number, { problem }: StorageError): number | null =>
  problem === "deleted" ? null : (RETRY_AFTER_MS[failures - 1] ?? 15_000);
