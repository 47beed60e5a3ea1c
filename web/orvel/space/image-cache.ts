import { releaseImageElement } from "../pictures/loading";
import { resizeMediaObjectUrl } from "../pictures/sources";
import type { WrappedTile } from "./wrapped-grid";

/** The widths in which pictures are loaded. */
const BANDS = [160, 320, 640, 1280] as const;
/** Whoever rushes past sees no more than this. */
export const FAST_MOTION_BAND = BANDS[0];
const QUALITY = 82;

const [MOST_LOADS, MOST_SCREEN_LOADS, MOST_LOADING_BYTES] = [64, 96, 3 * 1024 * 1024];
const STARTS_PER_PUMP = 32;
const [HIGH_WATERMARK, LOW_WATERMARK] = [2000, 1600];
const PRUNE_INTERVAL_MS = 500;
const [QUEUED_STALE_MS, LOADING_STALE_MS] = [160, 1000];
const RETRY_DELAYS_MS = [2000, 4000];

export type SpaceImage = ImageBitmap | HTMLImageElement;
type Load = (url: string, signal: AbortSignal, isHigh: boolean) => Promise<SpaceImage>;
/** What the cache knows of a tile. */
export type PicturedTile = Pick<WrappedTile, "item" | "imageSource">;

interface Entry {
  id: string;
  band: number;
  url: string;
  state: "queued" | "loading" | "ready" | "failed";
  /** Below 1 the tile is on screen. */
  priority: number;
  wantedAt: number;
  usedAt: number;
  bytes: number;
  failures: number;
  /** When it may be tried again; null for never. */
  retryAt: number | null;
  abort: AbortController | null;
  image: SpaceImage | null;
}

/** The band that a tile's width on screen asks for. */
export const loadBandFor = (widthPx: number): number =>
  BANDS.find((band) => band >= widthPx) ?? BANDS.at(-1)!;
/** A tile's picture in a width. */
export const pictureUrl = ({ imageSource }: Pick<WrappedTile, "imageSource">, band: number): string =>
  resizeMediaObjectUrl(imageSource, { variant: "feed", quality: QUALITY, width: band });
/** Whatever the service can't resize is loaded once. */
const bandOf = (tile: PicturedTile, wanted: number) =>
  pictureUrl(tile, wanted) === tile.imageSource ? BANDS.at(-1)! : wanted;
const costOf = (band: number) => Math.round(9000 * (band / 160) ** 1.7);

const abortError = () => new DOMException("aborted", "AbortError");

/** Some pictures of other origins may be shown, but not read. */
function loadElement(url: string, signal: AbortSignal): Promise<HTMLImageElement> {
  return new Promise((done, failed) => {
    const image = new Image();
    image.decoding = "async";
    image.onload = () =>
      void image.decode().then(
        () => done(image),
        () => done(image),
      );
    image.onerror = () => failed(new Error("image failed"));
    signal.addEventListener("abort", () => {
      releaseImageElement(image);
      failed(abortError());
    });
    image.src = url;
  });
}

/** A picture that is ready to be drawn. */
export const fetchImageBitmap: Load = async (url, signal, isHigh) => {
  let answer: Response;
  try {
    answer = await fetch(url, { signal, credentials: "same-origin", priority: isHigh ? "high" : "low" });
  } catch (error) {
    if (error instanceof TypeError && !signal.aborted) return loadElement(url, signal);
    throw error;
  }
  if (!answer.ok) throw new Error(`image ${answer.status}`);
  return createImageBitmap(await answer.blob());
};

const close = (image: SpaceImage) => {
  if (image instanceof ImageBitmap) image.close();
};

/** Loads what the plane wants to show, the middle of the screen first, and forgets what was seen longest ago. */
export function createSpaceImageCache({
  load = fetchImageBitmap,
  budget,
  loaded,
  pacing,
  now = () => performance.now(),
}: {
  load?: Load;
  /** For all pictures together, in bytes. */
  budget: number;
  /** Another look is worth it: something has come, or should be tried again. */
  loaded: () => void;
  pacing: { limit(): number };
  now?: () => number;
}) {
  const entries = new Map<string, Entry>();
  /** Of each item the bands that are ready. */
  const ready = new Map<string, Entry[]>();
  let [bytes, active, activeCost, prunedAt] = [0, 0, 0, 0];
  let wake: { at: number; timer: ReturnType<typeof setTimeout> } | null = null;
  const keyOf = ({ id, band }: Pick<Entry, "id" | "band">) => `${id}:${band}`;

  function endLoad(entry: Entry): void {
    entry.abort = null;
    active--;
    activeCost -= costOf(entry.band);
  }
  function remove(entry: Entry): void {
    entries.delete(keyOf(entry));
    const { abort, image, id } = entry;
    if (abort) {
      endLoad(entry);
      abort.abort();
    }
    if (!image) return;
    const others = ready.get(id)!.filter((other) => other !== entry);
    if (others.length > 0) ready.set(id, others);
    else ready.delete(id);
    bytes -= entry.bytes;
    close(image);
  }

  function start(entry: Entry): void {
    const abort = new AbortController();
    Object.assign(entry, { state: "loading", retryAt: null, abort });
    active++;
    activeCost += costOf(entry.band);
    load(entry.url, abort.signal, entry.priority < 1).then(
      (image) => {
        // The entry may be gone, or loading anew.
        if (entry.abort !== abort) return close(image);
        endLoad(entry);
        entry.state = "ready";
        entry.image = image;
        entry.bytes = Math.max(1, image.width) * Math.max(1, image.height) * 4;
        bytes += entry.bytes;
        ready.set(
          entry.id,
          [...(ready.get(entry.id) ?? []), entry].sort((a, b) => a.band - b.band),
        );
        loaded();
      },
      () => {
        if (entry.abort !== abort) return;
        endLoad(entry);
        entry.state = "failed";
        const delay = RETRY_DELAYS_MS[entry.failures++];
        entry.retryAt = delay === undefined ? null : now() + delay;
        loaded();
      },
    );
  }

  /** When something has to be tried again or given up. */
  function nextDue(): number {
    let at = Number.POSITIVE_INFINITY;
    for (const { state, retryAt, wantedAt } of entries.values()) {
      if (state === "failed" && retryAt !== null) at = Math.min(at, retryAt);
      if (state === "loading") at = Math.min(at, wantedAt + LOADING_STALE_MS + 1);
    }
    return at;
  }
  /** While nothing moves no frames are drawn: this one has a reason. */
  function planWake(): void {
    const at = nextDue();
    if (at === Number.POSITIVE_INFINITY || (wake && wake.at <= at)) return;
    clearTimeout(wake?.timer);
    const wakeUp = () => {
      wake = null;
      if (nextDue() <= now()) loaded();
      else planWake();
    };
    wake = { at, timer: setTimeout(wakeUp, Math.max(0, at - now())) };
  }

  return {
    /** Says that a tile should have a picture of a width now. */
    want(tile: PicturedTile, wanted: number, priority: number, time: number): void {
      const { id } = tile.item;
      const band = bandOf(tile, wanted);
      const entry = entries.get(keyOf({ id, band }));
      if (!entry) {
        entries.set(keyOf({ id, band }), {
          id,
          band,
          url: pictureUrl(tile, band),
          state: "queued",
          priority,
          wantedAt: time,
          usedAt: time,
          bytes: 0,
          failures: 0,
          retryAt: null,
          abort: null,
          image: null,
        });
        return;
      }
      entry.priority = entry.wantedAt === time ? Math.min(entry.priority, priority) : priority;
      entry.wantedAt = time;
      entry.usedAt = time;
    },
    /** The best picture of a tile that is there; `isSharp` when no larger one is needed. */
    best(tile: PicturedTile, wanted: number, time: number): { image: SpaceImage; isSharp: boolean } | null {
      const known = ready.get(tile.item.id);
      if (!known) return null;
      const band = bandOf(tile, wanted);
      const entry = known.find((one) => one.band >= band) ?? known.at(-1)!;
      entry.usedAt = time;
      return { image: entry.image!, isSharp: entry.band >= band };
    },
    /** Starts what is most urgent; true when more could start in the next frame. */
    pump(time: number): boolean {
      const candidates: Entry[] = [];
      for (const entry of entries.values()) {
        const unwantedMs = time - entry.wantedAt;
        if (entry.state === "loading" && unwantedMs > LOADING_STALE_MS) remove(entry);
        else if (entry.state === "queued" && unwantedMs > QUEUED_STALE_MS) remove(entry);
        else if (entry.state === "queued") candidates.push(entry);
        else if (entry.state === "failed" && entry.retryAt !== null && time >= entry.retryAt) {
          if (unwantedMs <= QUEUED_STALE_MS) candidates.push(entry);
          // Whoever wants it later has it tried at once.
          else remove(entry);
        }
      }
      candidates.sort((a, b) => a.priority - b.priority);
      const screenLimit = Math.min(MOST_SCREEN_LOADS, pacing.limit());
      const aheadLimit = Math.max(1, Math.floor((screenLimit * MOST_LOADS) / MOST_SCREEN_LOADS));
      let starts = 0;
      let isCut = false;
      for (const entry of candidates) {
        const isOnScreen = entry.priority < 1;
        if (isOnScreen && active >= screenLimit) break;
        const isTooMuch = active >= aheadLimit || activeCost + costOf(entry.band) > MOST_LOADING_BYTES;
        if (!isOnScreen && isTooMuch) continue;
        isCut = starts === STARTS_PER_PUMP;
        if (isCut) break;
        start(entry);
        starts++;
      }
      planWake();
      return isCut;
    },
    /** Makes room, first from copies that a larger one has replaced. */
    prune(drawn: ReadonlySet<string>, time: number): void {
      if (time - prunedAt < PRUNE_INTERVAL_MS) return;
      prunedAt = time;
      if (entries.size <= HIGH_WATERMARK && bytes <= budget) return;
      const isReplaced = ({ id, band, image }: Entry) => !!image && ready.get(id)!.at(-1)!.band > band;
      const removable = [...entries.values()]
        .filter(({ state, id }) => state !== "queued" && !drawn.has(id))
        .map((entry) => ({ entry, rank: isReplaced(entry) ? 0 : 1 }))
        .sort((a, b) => a.rank - b.rank || a.entry.usedAt - b.entry.usedAt);
      for (const { entry } of removable) {
        if (entries.size <= LOW_WATERMARK && bytes <= budget) break;
        remove(entry);
      }
    },
    /** Pictures that didn't come get another chance, once somebody wants them. */
    forgetFailures(): void {
      for (const entry of [...entries.values()]) if (entry.state === "failed") remove(entry);
    },
    clear(): void {
      clearTimeout(wake?.timer);
      wake = null;
      for (const entry of [...entries.values()]) remove(entry);
    },
    /** Whether pictures that nobody sees yet would stay. */
    hasRoom: () => entries.size < LOW_WATERMARK && bytes < 0.7 * budget,
    size: () => entries.size,
    bytes: () => bytes,
  };
}
export type SpaceImageCache = ReturnType<typeof createSpaceImageCache>;
