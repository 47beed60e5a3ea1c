/** The most frames that a contact sheet lays out. */
export const CONTACT_SHEET_MAX_FRAMES = 12;

export function assert(value: unknown, message?: string): asserts value {
  if (!value) throw new Error(message ?? `Assertion failed: ${String(value)}`);
}

/** For stages that ran side by side: throws when any failed, with one line for each reason. */
export function assertPipelineStages(results: PromiseSettledResult<unknown>[]): void {
  const reasons = results.flatMap((result) =>
    result.status === "rejected"
      ? [result.reason instanceof Error ? result.reason.message : String(result.reason)]
      : [],
  );
  assert(!reasons.length, [`${reasons.length} pipeline stage(s) failed:`, ...reasons].join("\n"));
}

export const clamp = (value: number, low: number, high: number) => Math.min(Math.max(value, low), high);

export type Captured<T> = { result: T; error?: undefined } | { result?: undefined; error: Error };

export function captureResult<T>(run: () => T): Captured<T> {
  try {
    return { result: run() };
  } catch (error) {
    return { error: error instanceof Error ? error : new Error("Unknown error") };
  }
}

/** First come, first served: `acquire` gives the release function once every earlier holder has released. */
export class AsyncMutex {
  #last: Promise<void> = Promise.resolve();

  async acquire(): Promise<() => void> {
    const previous = this.#last;
    let release = () => {};
    this.#last = new Promise((resolve) => {
      release = resolve;
    });
    await previous;
    return release;
  }
}

/** "1:05" or "1:00:00" for what has a duration, null for the rest. */
export function formatMediaDuration(asset: { type: string; duration?: number }): string | null {
  if (!["VIDEO", "AUDIO", "SEQUENCE"].includes(asset.type)) return null;
  const total = Number.isFinite(asset.duration) ? Math.max(0, Math.floor(asset.duration!)) : 0;
  const hours = Math.floor(total / 3600);
  const minutes = Math.floor((total % 3600) / 60);
  const two = (value: number) => String(value).padStart(2, "0");
  const seconds = two(total % 60);
  return hours ? `${hours}:${two(minutes)}:${seconds}` : `${minutes}:${seconds}`;
}

/** Whether a key belongs to a field that is being typed in, and not to a shortcut. */
export function isTypingTarget(event: Event): boolean {
  const target = event.target;
  return (
    target instanceof HTMLElement &&
    (target.tagName === "INPUT" || target.tagName === "TEXTAREA" || target.isContentEditable)
  );
}

interface EyeDropperConstructor {
  new (): { open(): Promise<{ sRGBHex: string }> };
}

/** The hex text of a colour picked from the screen; null when cancelled or impossible. */
export async function pickScreenColor(): Promise<string | null> {
  try {
    const { EyeDropper } = globalThis as unknown as { EyeDropper: EyeDropperConstructor };
    return (await new EyeDropper().open()).sRGBHex;
  } catch {
    return null;
  }
}

type PermissionMode = "read" | "readwrite";

/** A file or folder that the person gave access to. The browser may ask again after a reload. */
export interface PermittedHandle {
  queryPermission(options: { mode: PermissionMode }): Promise<PermissionState>;
  requestPermission(options: { mode: PermissionMode }): Promise<PermissionState>;
}

export async function ensureFilePermissions(
  handles: readonly PermittedHandle[],
  mode: PermissionMode = "readwrite",
): Promise<boolean> {
  const known = await Promise.all(handles.map((handle) => handle.queryPermission({ mode })));
  const missing = handles.filter((_, i) => known[i] !== "granted");
  const answers = await Promise.all(missing.map((handle) => handle.requestPermission({ mode })));
  return answers.every((answer) => answer === "granted");
}

export const fileBaseName = (path: string) =>
  path.slice(Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\")) + 1);
