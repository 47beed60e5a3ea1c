import { assetsRevision } from "@document/sources";
import { isProjectId, projectTabLock } from "@document/store";
import type { EditorWorld } from "@document/world/core";
import { createEffect, onCleanup } from "solid-js";

const PREFIX = "velk-media-of:";
const OPEN_PREFIX = projectTabLock("");

/**
 * Copies of layers and projects share files with where they came from. As long as this page has the project open, it
 * may need them for an undo, though nothing stored names them any more.
 */
export function holdBorrowedMedia(world: EditorWorld): void {
  if (!navigator.locks) return;
  const held = new Set([world.projectId]);
  const closing = new AbortController();
  const closed = new Promise<void>((done) => closing.signal.addEventListener("abort", () => done()));
  onCleanup(() => closing.abort());
  createEffect(() => {
    assetsRevision(world);
    for (const { handle } of world.assets.values()) {
      const owner = handle?.name?.slice(0, 21);
      if (!isProjectId(owner) || held.has(owner)) continue;
      held.add(owner);
      const options = { mode: "shared", signal: closing.signal } as const;
      navigator.locks.request(PREFIX + owner, options, () => closed).catch(() => {});
    }
  });
}

/** The projects whose files some tab may need, whatever is stored. */
export async function projectsInUse(): Promise<Set<string>> {
  const { held = [], pending = [] } = await navigator.locks.query();
  const names = [...held, ...pending].map(({ name = "" }) => name);
  return new Set(
    [PREFIX, OPEN_PREFIX].flatMap((prefix) =>
      names.filter((name) => name.startsWith(prefix)).map((name) => name.slice(prefix.length)),
    ),
  );
}
