import { normalizeSearchQuery } from "@contracts/orvel";
import { type Accessor, batch, createMemo, createSignal, untrack } from "solid-js";
import { createLatestRun, TimeoutError } from "../changes/latest";
import { type MediaItem, type OrvelClient, SearchRequestError, type SimilarMode, statusOf } from "../client";
import {
  type ImageSearchEntry,
  type ImageSearchStorage,
  imageSearchStorage,
  isPreview,
  MOST_ENTRIES,
  MOST_KEPT_ITEMS,
  readImageSearchHistory,
  readTerms,
} from "./image-history";

export const IMAGE_SEARCH_TYPES = [
  "image/avif",
  "image/gif",
  "image/jpeg",
  "image/png",
  "image/webp",
] as const;
const IMAGE_SEARCH_MAX_BYTES = 10 * 1024 * 1024;
const TIMEOUT_MS = 30_000;
/** An upload may take as long as its line needs. */
const UNLIMITED_MS = 2 ** 31 - 1;
const REFUSED = [401, 403, 404, 429];

interface Shown {
  entry: ImageSearchEntry | null;
  pending: boolean;
  error: string;
}
const NOTHING: Shown = { entry: null, pending: false, error: "" };

const imagesOf = (items: readonly MediaItem[], exceptId?: string) =>
  items
    .filter(({ id, mediaType }) => (mediaType ?? "image") === "image" && id !== exceptId)
    .slice(0, MOST_KEPT_ITEMS);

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
  const shown = () => similar() ?? uploaded();
  const [stored, setStored] = createSignal<readonly ImageSearchEntry[]>([]);
  /** The last picture of the wall stays first among the used ones. */
  const [pinned, setPinned] = createSignal<ImageSearchEntry | null>(null);
  const history = createMemo(() => {
    const first = pinned();
    const rest = stored().filter(({ id }) => id !== first?.id);
    return (first ? [first, ...rest] : rest).slice(0, MOST_ENTRIES);
  });
  const [storageError, setStorageError] = createSignal("");
  /** Counts the uploads that have found something. */
  const [searched, setSearched] = createSignal(0);
  /** Kept until it has been searched by. */
  const [file, setFile] = createSignal<File | null>(null);
  const finding = createLatestRun(ownerId);
  const uploading = createLatestRun(ownerId, () =>
    batch(() => {
      setOpen(false);
      setUploaded(NOTHING);
      setSimilar(null);
      setPinned(null);
      setFile(null);
      load();
    }),
  );

  function load(): void {
    setStorageError("");
    try {
      setStored(readImageSearchHistory(storage.read(untrack(ownerId))));
    } catch {
      setStored([]);
      setStorageError("Used images could not be read on this device.");
    }
  }
  function save(): void {
    setStorageError("");
    try {
      storage.write(untrack(ownerId), untrack(history));
    } catch {
      setStorageError("Used images could not be saved on this device.");
    }
  }
  function pin(entry: ImageSearchEntry): void {
    setPinned(entry);
    save();
  }
  const fail = (error: string) => setUploaded((before) => ({ ...before, pending: false, error }));
  function endSimilar(): void {
    finding.stop();
    setSimilar(null);
  }
  load();

  async function upload(image: File, mode?: SimilarMode): Promise<void> {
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
    if (!previewUrl) return;
    const createdAt = Date.now();
    const entry: ImageSearchEntry = {
      ...{ createdAt, id: `${createdAt}-${crypto.randomUUID().slice(0, 8)}`, previewUrl },
      ...{
        name: image.name.slice(0, 160) || "Image search",
        items: [],
        query: "",
        resultCount: 0,
        terms: [],
      },
    };
    endSimilar();
    setUploaded({ entry, pending: true, error: "" });
    setOpen(true);
    await uploading.run(
      async (signal) => {
        const answer = await client.uploadSearch(image, signal, mode);
        if (signal.aborted) return;
        const query = normalizeSearchQuery(answer.query);
        if (query.length < 2) return void fail("This image did not have enough visual signal.");
        const items = imagesOf(answer.items);
        const found = { ...entry, items, query, resultCount: items.length, terms: readTerms(answer.terms) };
        setUploaded({ ...NOTHING, entry: found });
        setStored((before) => [found, ...before].slice(0, MOST_ENTRIES));
        save();
        setFile(null);
        setSearched((count) => count + 1);
      },
      (error) => {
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
    history,
    storageError,
    searched,
    /** Whether a search that has failed can be tried again with the same file. */
    canRetry: () => !!file() && !shown().pending,
    show(): void {
      load();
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
      uploading.stop();
      endSimilar();
      setFile(null);
      const refuse = (error: string) => void fail(error);
      if (!(IMAGE_SEARCH_TYPES as readonly string[]).includes(image.type)) {
        return refuse("Use a JPG, PNG, WebP, AVIF, or GIF image.");
      }
      if (image.size === 0 || image.size > IMAGE_SEARCH_MAX_BYTES) {
        return refuse("Choose an image between 1 byte and 10 MB.");
      }
      await upload(image, mode);
    },
    retry(mode?: SimilarMode): void {
      const image = untrack(file);
      if (image) void upload(image, mode);
    },
    /** Looks for pictures like one of the wall. */
    async similar(item: MediaItem, previewUrl: string, mode?: SimilarMode): Promise<void> {
      if (item.mediaType === "video") return;
      const createdAt = Date.now();
      const words = [item.creator, ...(item.tags?.slice(0, 5) ?? [])].join(" ");
      const seed: ImageSearchEntry = {
        ...{ createdAt, id: `${item.id}:${createdAt}`, previewUrl, items: [], resultCount: 0 },
        name: item.creator || "Image search",
        query: normalizeSearchQuery(words).slice(0, 140).trim() || "similar images",
        terms: readTerms(item.tags?.slice(0, 12)),
      };
      setSimilar({ entry: seed, pending: true, error: "" });
      setOpen(true);
      pin(seed);
      const end = (found: readonly MediaItem[]) => {
        const items = imagesOf(found, item.id);
        const entry = { ...seed, items, resultCount: items.length };
        setSimilar((now) => (now?.entry?.id === seed.id ? { ...NOTHING, entry } : now));
        pin(entry);
      };
      await finding.run(
        async (signal) => {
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
      const entry = untrack(history).find((one) => one.id === id);
      if (!entry) return false;
      uploading.stop();
      endSimilar();
      setFile(null);
      setUploaded({ ...NOTHING, entry });
      setOpen(true);
      return true;
    },
    remove(id: string): void {
      setStored((before) => before.filter((entry) => entry.id !== id));
      setPinned((now) => (now?.id === id ? null : now));
      save();
    },
  };
}
export type ImageSearch = ReturnType<typeof createImageSearch>;
