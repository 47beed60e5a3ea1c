import * as z from "zod/mini";
import {
  type Attachments,
  createReferenceFromFile,
  type GenerationDraft,
  type GenerationMode,
  type GenerationReference,
} from "./drafts";
import { draftFields } from "./jobs/record";

// What a person was about to make when they left the page. Each tab keeps its own; a new one begins with what was kept
// last. Words and settings lie beside the list of their creations, pictures that aren't uploaded yet with the browser's
// files.

const text = z.string().check(z.maxLength(4096));
const reference = z.object({
  id: text,
  name: text,
  url: z.optional(text),
  width: z.optional(z.number()),
  height: z.optional(z.number()),
});
const keptFields = z.object({
  drafts: z.object({ image: draftFields, video: draftFields }),
  attachments: z.object({
    images: z.array(reference),
    start: z.optional(reference),
    end: z.optional(reference),
    style: z.optional(reference),
  }),
});
type Kept = z.infer<typeof keptFields>;
/** Files of tabs that are gone stay so long: a closed one may be opened again. */
const KEPT_MS = 7 * 86_400_000;
const KEPT_AT = "x-kept-at";

const keyOf = (ownerId: string) => `velk:production:draft:v1:${ownerId}`;
const FILES = "velk-production-references";
const pathOf = (ownerId: string, id = "") =>
  `/kept-references/${encodeURIComponent(ownerId)}/${encodeURIComponent(id)}`;

/** Where this tab's files lie. */
let placed = new Set<string>();

export type Drafts = Readonly<Record<GenerationMode, GenerationDraft>>;

function readFrom(storage: () => Storage, ownerId: string): Kept | null {
  try {
    return keptFields.safeParse(JSON.parse(storage().getItem(keyOf(ownerId)) ?? "null")).data ?? null;
  } catch {
    return null;
  }
}
const readOwn = (ownerId: string) => readFrom(() => sessionStorage, ownerId);
const readShared = (ownerId: string) => readFrom(() => localStorage, ownerId);

export const readDrafts = (ownerId: string): Drafts | null =>
  (readOwn(ownerId) ?? readShared(ownerId))?.drafts ?? null;

/** The references that stood in the form. What has been deleted since is left out. */
export async function readAttachments(ownerId: string): Promise<Attachments | null> {
  const own = readOwn(ownerId)?.attachments;
  const kept = own ?? readShared(ownerId)?.attachments;
  if (!kept) return null;
  const files = await openFiles();
  const read = async (one?: z.infer<typeof reference>): Promise<GenerationReference | undefined> => {
    if (!one) return undefined;
    if (one.url) {
      const answer = await fetch(one.url, { method: "HEAD", credentials: "omit" }).catch(() => null);
      return answer?.status === 404 ? undefined : { ...one, url: one.url, previewUrl: one.url };
    }
    const path = pathOf(ownerId, one.id);
    const stored = await files?.match(path);
    if (!stored) return undefined;
    if (own) placed.add(path);
    const bytes = await stored.blob();
    const reference = createReferenceFromFile(new File([bytes], one.name, { type: bytes.type }));
    // Another tab's picture becomes one of this tab, so that neither takes it from the other.
    return { ...reference, ...one, id: own ? one.id : reference.id };
  };
  const [images, start, end, style] = await Promise.all([
    Promise.all(kept.images.map(read)),
    ...([read(kept.start), read(kept.end), read(kept.style)] as const),
  ]);
  return { images: images.filter((one) => one !== undefined), start, end: start && end, style };
}

/** Pages that don't come from a safe address have no such place; then files are gone with the page. */
const openFiles = (): Promise<Cache | null> =>
  "caches" in window ? caches.open(FILES).catch(() => null) : Promise.resolve(null);

const describe = ({ id, name, url, width, height }: GenerationReference) => ({
  id,
  name,
  url,
  width,
  height,
});

let keeping: Promise<unknown> = Promise.resolve();

async function keepFiles(ownerId: string, given: readonly GenerationReference[]): Promise<void> {
  const files = await openFiles();
  if (!files) return;
  const wanted = new Map(
    given.flatMap(({ id, file }) => (file ? [[pathOf(ownerId, id), file] as const] : [])),
  );
  const before = placed;
  placed = new Set(wanted.keys());
  for (const request of await files.keys()) {
    const { pathname } = new URL(request.url);
    if (wanted.delete(pathname) || !pathname.startsWith(pathOf(ownerId))) continue;
    const keptAt = Number((await files.match(request))?.headers.get(KEPT_AT));
    if (before.has(pathname) || Date.now() - keptAt > KEPT_MS) await files.delete(request);
  }
  for (const [path, file] of wanted) {
    const headers = { "content-type": file.type, [KEPT_AT]: String(Date.now()) };
    await files.put(path, new Response(file, { headers }));
  }
}

/** Keeps what stands in the form until the next time. Without room on this device it goes with the page. */
export function keepDrafts(ownerId: string, drafts: Drafts, given: Attachments): void {
  const { images = [], start, end, style } = given;
  const kept = {
    drafts,
    attachments: {
      images: images.map(describe),
      start: start && describe(start),
      end: end && describe(end),
      style: style && describe(style),
    },
  };
  const isEmpty =
    !drafts.image.prompt && !drafts.video.prompt && images.length === 0 && !start && !end && !style;
  try {
    const [key, text] = [keyOf(ownerId), JSON.stringify(kept)];
    const before = sessionStorage.getItem(key);
    sessionStorage.setItem(key, text);
    // A form in which nothing is written takes no other tab's words away, but its own.
    if (!isEmpty || localStorage.getItem(key) === before) localStorage.setItem(key, text);
  } catch {
    // Then it is gone with the page.
  }
}

/** The same of pictures that aren't uploaded yet: apart, since words change with each letter. */
export function keepPictures(ownerId: string, { images = [], start, end, style }: Attachments): void {
  const all = [...images, start, end, style].filter((one) => one !== undefined);
  keeping = keeping.then(() => keepFiles(ownerId, all)).catch(() => {});
}
