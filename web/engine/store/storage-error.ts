/**
 * Why a project can't be read or written just now:
 * "blocked", another tab holds the database open in an older form; "newer", a later version of the
 * application wrote it; "deleted", the project was deleted in another tab; "full", the device has no space
 * left; "failed", anything else.
 */
export type StorageProblem = "blocked" | "newer" | "deleted" | "full" | "failed";

const SENTENCES: Record<StorageProblem, string> = {
  blocked: "Another tab still uses an older version of Velk. Close the other tabs to go on.",
  newer: "This project was saved by a newer version of Velk. Update Velk to open it.",
  deleted: "This project was deleted in another tab.",
  full: "This device is out of space. Free some space; Velk keeps trying to save.",
  failed: "Your changes could not be saved on this device. Velk keeps trying.",
};

export class StorageError extends Error {
  override readonly name = "StorageError";

  constructor(
    readonly problem: StorageProblem,
    cause?: unknown,
  ) {
    super(SENTENCES[problem], { cause });
  }
}

/** Names the reason of a failed database call; errors that already have one are kept. */
export function toStorageError(error: unknown): StorageError {
  if (error instanceof StorageError) return error;
  const name = error instanceof DOMException ? error.name : "";
  if (name === "VersionError") return new StorageError("newer", error);
  if (name === "QuotaExceededError") return new StorageError("full", error);
  return new StorageError("failed", error);
}
