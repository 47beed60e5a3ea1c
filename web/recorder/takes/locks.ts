import { isTakeId, RecorderStorageFailure } from "./directory";

const TAKE_LOCK = "velk-recorder-take:";

/** Lets others in; resolves once they can come. */
export type Unlock = () => Promise<void>;

/** Holds a lock until the answered function is called; null when another tab has it. */
function holdLock(name: string): Promise<Unlock | null> {
  return new Promise((done, failed) => {
    const freed: Promise<void> = navigator.locks
      .request(name, { ifAvailable: true }, async (lock) => {
        if (!lock) return done(null);
        await new Promise<void>((release) => {
          done(() => {
            release();
            return freed;
          });
        });
      })
      .catch(failed);
  });
}

/** Nobody else writes, recovers or deletes the take meanwhile. Never waits. */
export async function acquireTakeLock(takeId: string): Promise<Unlock> {
  if (!isTakeId(takeId)) throw new Error("Invalid take id.");
  if (!navigator.locks) {
    throw new RecorderStorageFailure(
      "unsupported",
      "This browser cannot protect recordings across tabs. Try Chrome, or Velk for desktop.",
    );
  }
  const release = await holdLock(TAKE_LOCK + takeId);
  if (release) return release;
  throw new RecorderStorageFailure(
    "busy",
    "This take is still recording or being recovered in another tab. Try again after it finishes.",
  );
}

export async function withTakeLock<T>(takeId: string, action: () => Promise<T>): Promise<T> {
  const release = await acquireTakeLock(takeId);
  try {
    return await action();
  } finally {
    await release();
  }
}

export async function acquireTakeEditorLock(ownerId: string, takeId: string): Promise<Unlock> {
  if (!isTakeId(takeId)) throw new Error("Invalid take id.");
  if (!navigator.locks) throw new Error("This browser cannot protect recording edits across tabs.");
  const release = await holdLock(`velk-recorder-editor:${ownerId}:${takeId}`);
  if (release) return release;
  throw new Error("This recording is already open in another tab. Close it there first.");
}

/** The takes that some tab records, recovers or deletes just now. */
export async function activeTakes(): Promise<Set<string>> {
  const { held = [] } = (await navigator.locks?.query().catch(() => null)) ?? {};
  return new Set(
    held.flatMap(({ name }) => (name?.startsWith(TAKE_LOCK) ? [name.slice(TAKE_LOCK.length)] : [])),
  );
}
