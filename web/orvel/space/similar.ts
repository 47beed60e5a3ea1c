import { limitSignal } from "@ground/basics";
import type { MediaItem, OrvelClient } from "../client";
import { createRelatedCache } from "../media/related";

/** An answer that takes longer doesn't come. */
export const REQUEST_LIMIT_MS = 14_000;
/** With the picture itself they fill a plane's middle. */
const LIMIT = 95;
const HOVER_DELAY_MS = 160;

/** What is like a picture, asked for once however often somebody points at it. */
export function createSimilarLists(client: Pick<OrvelClient, "related">, identity: () => string | undefined) {
  const kept = createRelatedCache();
  const running = new Map<string, Promise<MediaItem[]>>();
  let abort = new AbortController();
  let hovered: { id: string; timer: ReturnType<typeof setTimeout> } | null = null;

  async function ask(id: string, key: string): Promise<MediaItem[]> {
    const signal = limitSignal(abort.signal, REQUEST_LIMIT_MS);
    const list = (await client.related(id, signal, LIMIT)).filter((item) => item.id !== id);
    if (list.length > 0) kept.set(key, list);
    return list;
  }
  function load(id: string): Promise<MediaItem[]> {
    const key = kept.key(identity(), id);
    const known = kept.get(key);
    if (known) return Promise.resolve(known);
    let list = running.get(key);
    if (!list) {
      const started = ask(id, key).finally(() => running.get(key) === started && running.delete(key));
      list = started;
      running.set(key, started);
    }
    return list;
  }
  /** Where it fails, the press asks again. */
  const prewarmRelated = (id: string) => void load(id).catch(() => {});
  function cancelHoverPrewarm(): void {
    clearTimeout(hovered?.timer);
    hovered = null;
  }
  return {
    load,
    /** Somebody points at a picture, perhaps to press on it. */
    hoverPrewarm(id: string): void {
      if (hovered?.id === id) return;
      cancelHoverPrewarm();
      hovered = { id, timer: setTimeout(prewarmRelated, HOVER_DELAY_MS, id) };
    },
    cancelHoverPrewarm,
    clear(): void {
      cancelHoverPrewarm();
      abort.abort();
      abort = new AbortController();
      running.clear();
    },
  };
}
