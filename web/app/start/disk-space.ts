/*
 * Recognises failures caused by a full disk and warns the person about them. Uncaught errors and
 * rejections pass through one test of their name or text, and a single look at the storage
 * estimate some seconds after start can warn before anything fails. Both ways end in the same
 * notice, which a module flag keeps to one per page.
 */
import { isDesktopApp } from "@ground/page";
import { toast } from "@ui/kit";

const MIB = 1024 * 1024;
const LITTLE_ROOM_MB = 200;
const FIRST_LOOK_MS = 8000;
const NOTICE = "velk-disk-space";

/** How browsers and systems say that a disk is full. */
const OUT_OF_SPACE = [
  /FILE_ERROR_NO_SPACE|QuotaExceeded|exceeded the quota|No space left on device|ENOSPC|disk is full/i,
  /quota (?:has been )?exceeded/i,
  /not enough (?:local )?disk space|not enough (?:browser )?storage/i,
  // All that the database says when its files can't grow.
  /^(?:UnknownError: )?Internal error\.?$/,
];

export function isOutOfSpaceError(error: unknown): boolean {
  // Trimming matters for the pattern that must match the whole text: " Internal error. " counts,
  // "Internal error while drawing" does not.
  if (typeof error === "string") return OUT_OF_SPACE.some((said) => said.test(error.trim()));
  const { name, message } = (error ?? {}) as { name?: unknown; message?: unknown };
  if (name === "QuotaExceededError") return true;
  return typeof message === "string" && isOutOfSpaceError(message);
}

let isShown = false;

/** Once a page: nothing can be saved on a full disk, however often it is tried. */
export function warnOutOfSpace(): void {
  if (isShown) return;
  isShown = true;
  const again = isDesktopApp() ? "reopen Velk" : "reload this page";
  try {
    toast.warning("Your computer is out of space", {
      id: NOTICE,
      duration: Number.POSITIVE_INFINITY,
      description: `Velk keeps the projects you open on this computer, so it needs some free disk space to open and save them. Free up some space, then ${again}. Nothing already saved to your account is lost.`,
    });
  } catch {
    // A notice that could not be shown doesn't count, so the next failure tries again.
    isShown = false;
  }
}

function reportIfOutOfSpace(error: unknown): boolean {
  const isFull = isOutOfSpaceError(error);
  if (isFull) warnOutOfSpace();
  return isFull;
}

export async function estimateStorage(): Promise<{ freeMb: number; usedMb: number } | undefined> {
  const { quota, usage } = (await navigator.storage?.estimate?.().catch(() => undefined)) ?? {};
  // Without both numbers there is no estimate, and the caller then stays silent rather than taking
  // unknown for zero.
  if (quota === undefined || usage === undefined) return undefined;
  // A quota of 1024 MiB with 900 MiB used gives freeMb 124, which is under 200 and brings the
  // warning.
  return { freeMb: Math.round((quota - usage) / MIB), usedMb: Math.round(usage / MIB) };
}

export function watchDiskSpace(): void {
  addEventListener("error", (event) => reportIfOutOfSpace(event.error ?? event.message));
  addEventListener("unhandledrejection", (event) => reportIfOutOfSpace(event.reason));
  setTimeout(async () => {
    const room = await estimateStorage();
    if (room && room.freeMb < LITTLE_ROOM_MB) warnOutOfSpace();
  }, FIRST_LOOK_MS);
}
