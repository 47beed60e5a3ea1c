import { type AssetRecord, readAssetFile } from "@document/sources";
import type { LibraryFileRow } from "@document/store";
import { signMediaUrls } from "@service/studio";
import type { LibraryEntry } from "../assets/entries";

/** One file that is shown large: of the open project, of the account's library, or of both. */
export interface PreviewItem {
  id: string;
  kind: LibraryEntry["kind"];
  name: string;
  row: LibraryFileRow | null;
  /** The open project's own file, which is here already. */
  asset?: AssetRecord;
  /** Rises when the project's file changes. */
  revision?: number;
}

interface Known {
  address: Promise<string | null>;
  /** Of a signed address: when it was signed. */
  signedAt?: number;
}

/** Addresses are signed for an hour at least. */
const REUSE_MS = 30 * 60_000;
/** Larger pictures aren't loaded before somebody looks at them. */
const MAX_BYTES_AHEAD = 20 * 2 ** 20;
/** So many films stay ready: each holds a decoder. */
const KEPT_FILMS = 3;

const files = new Map<string, Known>();
const ahead = new Map<string, Promise<boolean>>();
const films = new Map<string, HTMLVideoElement>();
let open = 0;

/** Under which a file is known here; null for one that nobody can read. */
export const fileKeyOf = ({ asset, revision = 0, row }: PreviewItem): string | null =>
  asset ? `${asset.id}:${revision}` : row?.path || null;

const isFresh = (known: Known | undefined): known is Known =>
  known !== undefined && (known.signedAt === undefined || Date.now() - known.signedAt < REUSE_MS);

/** Keeps what is loaded while any preview is open. */
export function holdPreviewFiles(): () => void {
  open++;
  return () => {
    if (--open > 0) return;
    for (const film of films.values()) dropFilm(film);
    films.clear();
    ahead.clear();
    for (const { address, signedAt } of files.values()) {
      if (signedAt === undefined) void address.then((url) => url && URL.revokeObjectURL(url));
    }
    files.clear();
  };
}

/** The address of the whole file; null when it can't be had. */
export function fullFileAddress(item: PreviewItem): Promise<string | null> {
  const key = fileKeyOf(item);
  if (!key) return Promise.resolve(null);
  const known = files.get(key);
  if (isFresh(known)) return known.address;
  if (!item.asset) {
    signTogether([key]);
    return files.get(key)!.address;
  }
  const address = readAssetFile(item.asset).then(URL.createObjectURL, () => null);
  files.set(key, { address });
  return address;
}

function signTogether(paths: readonly string[]): void {
  const wanted = paths.filter((path) => !isFresh(files.get(path)));
  if (wanted.length === 0) return;
  const signing = signMediaUrls(wanted).catch(() => new Map<string, string>());
  for (const path of wanted) {
    const address = signing.then((urls) => urls.get(path) ?? null);
    const known: Known = { address, signedAt: Date.now() };
    files.set(path, known);
    // One that could not be had now is asked for again.
    void address.then((url) => !url && files.get(path) === known && files.delete(path));
  }
}

/** Loads and decodes a picture, so that it shows at once. False when it can't be shown. */
export function loadPreviewImage(address: string): Promise<boolean> {
  const known = ahead.get(address);
  if (known) return known;
  const image = new Image();
  image.src = address;
  const loading = image.decode().then(
    () => true,
    () => {
      ahead.delete(address);
      return false;
    },
  );
  if (open > 0) ahead.set(address, loading);
  return loading;
}

/** The small picture of a file that has one. */
export const smallPictureOf = ({ row }: PreviewItem): string | null => row?.thumb_url ?? null;

/** Makes the next items ready, the nearest first, while the person looks at this one. */
export function prefetchPreviewNeighbours(items: readonly PreviewItem[]): void {
  signTogether(items.flatMap(({ asset, row }) => (!asset && row?.path ? [row.path] : [])));
  for (const item of items) {
    const small = (item.kind === "IMAGE" || item.kind === "VIDEO") && smallPictureOf(item);
    if (small) void loadPreviewImage(small);
  }
  for (const item of items.slice(0, 2)) {
    const bytes = item.asset?.size ?? item.row?.size_bytes ?? 0;
    if (item.kind !== "IMAGE" || bytes > MAX_BYTES_AHEAD) continue;
    void fullFileAddress(item).then((address) => void (address && open > 0 && loadPreviewImage(address)));
  }
}

function dropFilm(film: HTMLVideoElement): void {
  film.pause();
  film.removeAttribute("src");
  film.load();
}

/** A film's element, with what it has loaded so far. Whoever takes it gives it back. */
export function takeFilm(key: string, address: string): HTMLVideoElement {
  const kept = films.get(key);
  films.delete(key);
  if (kept) return kept;
  const film = document.createElement("video");
  Object.assign(film, { preload: "auto", playsInline: true, src: address });
  return film;
}

export function returnFilm(key: string, film: HTMLVideoElement): void {
  film.pause();
  try {
    film.currentTime = 0;
  } catch {
    // Nothing of it has come yet.
  }
  if (open === 0 || films.has(key)) {
    dropFilm(film);
    return;
  }
  films.set(key, film);
  const [oldest] = films.keys();
  if (films.size <= KEPT_FILMS || oldest === undefined) return;
  dropFilm(films.get(oldest)!);
  films.delete(oldest);
}

/** Lets a film begin to load before it is shown. */
export async function warmFilm(item: PreviewItem): Promise<void> {
  const key = fileKeyOf(item);
  const address = key && !films.has(key) ? await fullFileAddress(item) : null;
  if (key && address && open > 0 && !films.has(key)) returnFilm(key, takeFilm(key, address));
}
