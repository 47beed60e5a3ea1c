/*
 * Runs searches by picture and holds what the panel shows of them. An upload and a search by a
 * picture of the wall each have their own state and their own run, and the latter covers the
 * former while it is set. An upload is checked, previewed, shown as a pending entry, sent, and
 * added to the used images once something is found. A search by a wall picture pins its entry at
 * once and again with its finds. Results that come late must not overwrite newer state, hence the
 * checks of signals and ids.
 */
import { normalizeSearchQuery } from "@contracts/orvel";
import { type Accessor, batch, createMemo, createSignal, untrack } from "solid-js";
import { createLatestRun, TimeoutError } from "../changes/latest";
import { type MediaItem, type OrvelClient, SearchRequestError, type SimilarMode, statusOf } from "../client";
import {
  type ImageSearchEntry,
  type ImageSearchStorage,
  imageSearchStorage,
  isPreview,
  MOST_KEPT_ITEMS,
  readTerms,
} from "./image-history";
import { createUsedImages } from "./used-images";

export const IMAGE_SEARCH_TYPES = [
  "image/avif",
  "image/gif",
  "image/jpeg",
  "image/png",
  "image/webp",
] as const;
/**
 * That is 10,485,760 bytes; a file of just this size still passes.
 */
const IMAGE_SEARCH_MAX_BYTES = 10 * 1024 * 1024;
/**
 * For making a preview and for finding similar pictures, but not for sending an upload.
 */
const TIMEOUT_MS = 30_000;
/** An upload may take as long as its line needs. */
const UNLIMITED_MS = 2 ** 31 - 1;
/**
 * After these statuses the related pictures aren't asked for either, and the search ends with
 * nothing found.
 */
const REFUSED = [401, 403, 404, 429];

interface Shown {
  entry: ImageSearchEntry | null;
  pending: boolean;
  error: string;
}
const NOTHING: Shown = { entry: null, pending: false, error: "" };

/**
 * An item without a media type counts as an image. The cut comes after the filter, so videos and
 * the picture itself take no places.
 */
const imagesOf = (items: readonly MediaItem[], exceptId?: string) =>
  items
    .filter(({ id, mediaType }) => (mediaType ?? "image") === "image" && id !== exceptId)
    .slice(0, MOST_KEPT_ITEMS);

/** Why a file can't be searched by. */
function problemOf({ type, size }: File): string | undefined {
  if (!IMAGE_SEARCH_TYPES.some((known) => known === type)) {
    return "Use a JPG, PNG, WebP, AVIF, or GIF image.";
  }
  if (size === 0 || size > IMAGE_SEARCH_MAX_BYTES) return "Choose an image between 1 byte and 10 MB.";
  return undefined;
}

/** What is remembered of a search by somebody's own picture, before it has found anything. */
function entryOf(image: File, previewUrl: string): ImageSearchEntry {
  // The random part of the id tells apart two entries of the same millisecond. The name is cut to
  // 160 because readEntry refuses a longer one.
  const createdAt = Date.now();
  return {
    ...{ createdAt, id: `${createdAt}-${crypto.randomUUID().slice(0, 8)}`, previewUrl },
    ...{ name: image.name.slice(0, 160) || "Image search", query: "" },
    ...{ items: [], resultCount: 0, terms: [] },
  };
}
/** The same for a picture of the wall. */
function entryLike(item: MediaItem, previewUrl: string): ImageSearchEntry {
  const createdAt = Date.now();
  // A missing creator joins as an empty string. The query is trimmed again after its cut, which
  // can leave a space at the end, and falls back to fixed words when nothing remains.
  const words = [item.creator, ...(item.tags?.slice(0, 5) ?? [])].join(" ");
  return {
    ...{ createdAt, id: `${item.id}:${createdAt}`, previewUrl, items: [], resultCount: 0 },
    name: item.creator || "Image search",
    query: normalizeSearchQuery(words).slice(0, 140).trim() || "similar images",
    terms: readTerms(item.tags?.slice(0, 12)),
  };
}

/** Searching by a picture: one's own, or one of the wall. While one of the wall is looked for, an upload goes on. */
export function createImageSearch(
  client: Pick<OrvelClient, "uploadSearch" | "similar" | "related">,
  ownerId: Accessor<string>,
  storage: ImageSearchStorage = imageSearchStorage,
) {
  const [open, setOpen] = createSignal(false);
  const [uploaded, setUploaded] = createSignal(NOTHING);
  /** A search by a picture of the wall takes the upload's place until somebody closes it. */
  const [similar, setSimilar] = createSignal<Shown | null>(null);
  // What pending, error and session read, so an upload's error stays hidden while a search by a
  // wall picture is shown.
  const shown = () => similar() ?? uploaded();
  const used = createUsedImages(ownerId, storage);
  /** Counts the uploads that have found something. */
  const [searched, setSearched] = createSignal(0);
  /** Kept until it has been searched by. */
  const [file, setFile] = createSignal<File | null>(null);
  const finding = createLatestRun(ownerId);
  // Has its own run, so stopping the other leaves an upload alone. The callback resets everything
  // in one batch, so that no reader sees a half-cleared state.
  const uploading = createLatestRun(ownerId, () =>
    batch(() => {
      setOpen(false);
      setUploaded(NOTHING);
      setSimilar(null);
      setFile(null);
      used.reset();
    }),
  );

  // The entry stays, so the message appears beside the picture it belongs to.
  const fail = (error: string) => setUploaded((before) => ({ ...before, pending: false, error }));
  function endSimilar(): void {
    finding.stop();
    setSimilar(null);
  }

  async function upload(image: File, mode?: SimilarMode): Promise<void> {
    // Held until something is found; this is what lets a failed search be tried again.
    setFile(image);
    endSimilar();
    setUploaded({ ...NOTHING, pending: true });
    let previewUrl: string | undefined;
    await uploading.run(
      async (signal) => {
        const preview = await storage.preview(image);
        if (!isPreview(preview)) throw new Error("Invalid preview");
        if (!signal.aborted) previewUrl = preview;
      },
      (error) =>
        fail(
          error instanceof TimeoutError
            ? "Image search timed out. Try again."
            : "Could not preview this image. Try another file.",
        ),
      TIMEOUT_MS,
    );
    // Still undefined when the preview failed, timed out or was aborted. The handler above has
    // then set any message, so there is nothing left to do.
    if (!previewUrl) return;
    const entry = entryOf(image, previewUrl);
    // Somebody may have started a search by a wall picture while the preview was being made; the
    // upload now takes the view back.
    endSimilar();
    setUploaded({ entry, pending: true, error: "" });
    setOpen(true);
    // Its limit is 2,147,483,647 ms, nearly 25 days and the longest delay a browser timer can
    // hold; a larger one would overflow and fire at once.
    await uploading.run(
      async (signal) => {
        const answer = await client.uploadSearch(image, signal, mode);
        if (signal.aborted) return;
        const query = normalizeSearchQuery(answer.query);
        // The entry stays in view but isn't added to the used images, and the file is kept for
        // another try.
        if (query.length < 2) return void fail("This image did not have enough visual signal.");
        const items = imagesOf(answer.items);
        // Keeps the id of the pending entry, so the session and the used image can be matched.
        const found = { ...entry, items, query, resultCount: items.length, terms: readTerms(answer.terms) };
        setUploaded({ ...NOTHING, entry: found });
        used.add(found);
        setFile(null);
        setSearched((count) => count + 1);
      },
      (error) => {
        // The general message tells a person nothing more, so only other messages of the service's
        // error are shown as they are.
        const isTold = error instanceof SearchRequestError && error.message !== "Search request failed";
        fail(isTold ? error.message : "Image search failed.");
      },
      UNLIMITED_MS,
    );
  }

  return {
    open,
    pending: () => shown().pending,
    error: () => shown().error,
    session: () => shown().entry,
    items: createMemo(() => shown().entry?.items ?? []),
    history: used.entries,
    storageError: used.error,
    searched,
    /** Whether a search that has failed can be tried again with the same file. */
    canRetry: () => !!file() && !shown().pending,
    // A running search by a wall picture loses its place in view but isn't stopped; its finds are
    // still pinned to the history.
    show(): void {
      used.load();
      setSimilar(null);
      setUploaded((before) => ({ ...before, error: "" }));
      setOpen(true);
    },
    /** A search that is running goes on. */
    close(): void {
      setOpen(false);
      setSimilar(null);
    },
    async run(image: File | null | undefined, mode?: SimilarMode): Promise<void> {
      if (!image) return;
      // Comes before the check, so the answer to an earlier upload can't replace the message about
      // a refused file. With the file cleared, no second try is offered for it.
      uploading.stop();
      endSimilar();
      setFile(null);
      const problem = problemOf(image);
      if (problem) fail(problem);
      else await upload(image, mode);
    },
    retry(mode?: SimilarMode): void {
      // Read untracked, so a caller inside an effect doesn't come to depend on the file.
      const image = untrack(file);
      if (image) void upload(image, mode);
    },
    /** Looks for pictures like one of the wall. */
    async similar(item: MediaItem, previewUrl: string, mode?: SimilarMode): Promise<void> {
      if (item.mediaType === "video") return;
      const seed = entryLike(item, previewUrl);
      setSimilar({ entry: seed, pending: true, error: "" });
      setOpen(true);
      // Pinned before there is an answer; end pins it again under the same id, now with the
      // pictures.
      used.pin(seed);
      const end = (found: readonly MediaItem[]) => {
        const items = imagesOf(found, item.id);
        const entry = { ...seed, items, resultCount: items.length };
        // By now this search may have been closed or followed by another. Then the view stays as
        // it is and only the history gets the finds.
        setSimilar((now) => (now?.entry?.id === seed.id ? { ...NOTHING, entry } : now));
        used.pin(entry);
      };
      await finding.run(
        async (signal) => {
          // A failure falls back to related pictures unless the run was aborted or the status is
          // in REFUSED. If that fails too, the outer handler ends with an empty list.
          const found = await client.similar(item.id, signal, mode).then(
            ({ items }) => items,
            (error) =>
              signal.aborted || REFUSED.includes(statusOf(error)) ? [] : client.related(item.id, signal),
          );
          if (!signal.aborted) end(found);
        },
        () => end([]),
        TIMEOUT_MS,
      );
    },
    /** Shows again what was found; false when it is no longer known. */
    replay(id: string): boolean {
      // An unknown id returns before anything is stopped, so a running upload goes on.
      const entry = untrack(used.entries).find((one) => one.id === id);
      if (!entry) return false;
      // The entry takes the upload's place, where the answer to a running upload would overwrite
      // it.
      uploading.stop();
      endSimilar();
      setFile(null);
      setUploaded({ ...NOTHING, entry });
      setOpen(true);
      return true;
    },
    remove: used.remove,
  };
}
export type ImageSearch = ReturnType<typeof createImageSearch>;
