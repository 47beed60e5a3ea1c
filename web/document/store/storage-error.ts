const SENTENCES = {
  /** Another tab holds the database open in an older form. */
  blocked: "Another tab still uses an older version of Velk. Close the other tabs to go on.",
  /** A later version of the application wrote it. */
  newer: "This project was saved by a newer version of Velk. Reload or update Velk to go on.",
  deleted: "This project was deleted in another tab. Changes made here are not kept.",
  full: "This device is out of space. Free some space; Velk keeps trying to save.",
  /** The browser ended the connection. */
  closed: "The browser closed this project's storage. Velk is opening it again.",
  failed: "Your changes could not be saved on this device. Velk keeps trying.",
};

/** Why a project can't be read or written just now; "failed" stands for anything without a name. */
export type StorageProblem = keyof typeof SENTENCES;

export class StorageError extends Error {
  override readonly name = "StorageError";

  constructor(
    readonly problem: StorageProblem,
    cause?: unknown,
  ) {
    super(SENTENCES[problem], { cause });
  }
}

const PROBLEMS: Record<string, StorageProblem> = {
  VersionError: "newer",
  QuotaExceededError: "full",
  InvalidStateError: "closed",
};

/** Names the reason of a failed database call; errors that already have one are kept. */
export function toStorageError(error: unknown): StorageError {
  if (error instanceof StorageError) return error;
  const problem = error instanceof DOMException ? PROBLEMS[error.name] : undefined;
  return new StorageError(problem ?? "failed", error);
}

const RETRY_AFTER_MS = [1000, 2000, 5000];
const LONGEST_RETRY_MS = 15_000;

/** How long to wait after so many failures in a row; null where trying again can't help. */
export const retryDelayMs = (failures: number, { problem }: StorageError): number | null =>
  problem === "deleted" ? null : (RETRY_AFTER_MS[failures - 1] ?? LONGEST_RETRY_MS);
