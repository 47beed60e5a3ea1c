import { ATTACHMENT_LIMITS, type AttachmentKind, type AttachmentRecord } from "@contracts/agent";
import type { EditorWorld } from "@document/world/core";
import { perProject } from "@ground/basics";
import { desktopBridge, openFilePicker } from "@ground/desktop";
import { notices } from "@ground/page";
import { ASSET_DRAG_TYPE } from "@library/tiles";
import { localAssetFile } from "@picture/media/import";
import { currentUser } from "@service/session";
import { createSignal, onCleanup, untrack } from "solid-js";
import {
  NAMELESS_PHOTO,
  UNSUPPORTED_FILE,
  velkForgetAttachment,
  velkIsPhotoFile,
  velkIsVideoFile,
  velkNewAttachmentId,
} from "./originals";

/** What the person has put beside the next message. There is one strip for the project. */

export interface AttachmentTile {
  id: string;
  name: string;
  kind: AttachmentKind;
  status: "reading" | "ready" | "failed";
  /** Why it can't be sent. */
  error?: string;
  ready?: AttachmentRecord;
}

const TOO_MANY = `At most ${ATTACHMENT_LIMITS.perMessage} attachments a message`;

const readyOf = (tiles: readonly AttachmentTile[]) => tiles.flatMap(({ ready }) => ready ?? []);

/** What the person hadn't sent when they left a project: it means nothing in another one, and is nobody else's. */
const left = new Map<string, readonly AttachmentRecord[]>();
const homeOf = (projectId: string, userId = currentUser()?.id) => `${userId} ${projectId}`;

const strip = perProject(() => {
  const [tiles, setTiles] = createSignal<readonly AttachmentTile[]>([]);
  /** Ends the reading of a tile that is taken away. */
  const readers = new Map<string, AbortController>();
  /** Empty until the chat is opened. */
  const place: { projectId: string; userId?: string } = { projectId: "" };
  onCleanup(() => {
    for (const reader of readers.values()) reader.abort();
    const { projectId, userId } = place;
    for (const { id, ready } of tiles()) if (!ready || !projectId) velkForgetAttachment(id);
    // Whoever signed in meanwhile comes back as that person.
    if (projectId) left.set(homeOf(projectId, userId), readyOf(tiles()));
  });
  return { tiles, setTiles, readers, place };
});

/** The chat of a project is open: what was left there comes back. */
export function openAttachments(projectId: string): void {
  const home = homeOf(projectId);
  Object.assign(untrack(strip).place, { projectId, userId: currentUser()?.id });
  const records = left.get(home) ?? [];
  left.delete(home);
  restoreAttachments(records, projectId);
}
const setAttachments = (next: (now: readonly AttachmentTile[]) => readonly AttachmentTile[]) =>
  strip().setTiles(next);

export const attachments = (): readonly AttachmentTile[] => strip().tiles();
export const hasReadingAttachments = (): boolean => attachments().some(({ status }) => status === "reading");
export const hasReadyAttachments = (): boolean => attachments().some(({ status }) => status === "ready");

/** Reading files needs decoders, which are loaded with the first one. */
const loadReader = () => import("./read-attachment");
type Reader = Awaited<ReturnType<typeof loadReader>>;

const change = (id: string, fields: Partial<AttachmentTile>) =>
  setAttachments((tiles) => tiles.map((tile) => (tile.id === id ? { ...tile, ...fields } : tile)));

const addFailed = (tile: Pick<AttachmentTile, "id" | "name" | "kind">, error: string) =>
  setAttachments((tiles) => [...tiles, { ...tile, status: "failed", error }]);

async function addAttachment(
  tile: Pick<AttachmentTile, "id" | "name" | "kind">,
  read: (reader: Reader, signal: AbortSignal) => Promise<AttachmentRecord>,
): Promise<void> {
  if (attachments().length >= ATTACHMENT_LIMITS.perMessage) return void addFailed(tile, TOO_MANY);
  const { readers } = strip();
  const abort = new AbortController();
  readers.set(tile.id, abort);
  setAttachments((tiles) => [...tiles, { ...tile, status: "reading" }]);
  try {
    const reader = await loadReader();
    abort.signal.throwIfAborted();
    const ready = await read(reader, abort.signal);
    if (!abort.signal.aborted) change(tile.id, { status: "ready", ready });
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    if (!abort.signal.aborted) change(tile.id, { status: "failed", error: message });
  } finally {
    readers.delete(tile.id);
  }
}

export function attachFiles(files: Iterable<File>): void {
  for (const file of files) {
    const id = velkNewAttachmentId();
    const isVideo = velkIsVideoFile(file);
    const tile = { id, name: file.name || NAMELESS_PHOTO, kind: isVideo ? "video" : "image" } as const;
    if (!isVideo && !velkIsPhotoFile(file)) addFailed(tile, UNSUPPORTED_FILE);
    else void addAttachment(tile, (reader, signal) => reader.velkReadFileAttachment(id, file, signal));
  }
}

/** Shows the assistant a photo or video of the project's media. */
function attachProjectMedia(world: EditorWorld, assetId: string): void {
  const asset = world.assets.get(assetId);
  // Another project may be open by the time a file of the library is here.
  if (!asset || world.store.queue.isClosed) return;
  const { name, type } = asset;
  const tile = { id: velkNewAttachmentId(), name, kind: "media" } as const;
  if (type !== "VIDEO" && type !== "IMAGE") return void addFailed(tile, UNSUPPORTED_FILE);
  void addAttachment(tile, async (reader, signal) => {
    const file = await localAssetFile(world, assetId);
    if (!file) {
      const place = desktopBridge()?.platform === "darwin" ? "this Mac" : "this computer";
      throw new Error(`This file is not on ${place} yet — open it in Media first`);
    }
    return reader.velkReadMediaAttachment(tile.id, assetId, name, file, type === "VIDEO", signal);
  });
}

/** A file of the account's library comes into the project first. */
async function attachDragged(world: EditorWorld, id: string): Promise<void> {
  if (!id.startsWith("lib:")) return attachProjectMedia(world, id);
  try {
    const { resolveProjectAsset } = await import("@library/account");
    const asset = await resolveProjectAsset(world, id);
    if (asset) attachProjectMedia(world, asset.id);
  } catch (error) {
    notices.error("Couldn’t import media", notices.explain(error));
  }
}

export async function pickAttachmentFiles(): Promise<void> {
  const chosen = await openFilePicker("image/*,video/*,.heic,.heif");
  attachFiles(await Promise.all(chosen.map(async (file) => ("getFile" in file ? file.getFile() : file))));
}

/** Takes photos and videos from a paste. Text is pasted as ever. */
export function pasteAttachments(event: ClipboardEvent): void {
  const files = [...(event.clipboardData?.files ?? [])].filter(
    (file) => velkIsPhotoFile(file) || velkIsVideoFile(file),
  );
  if (!files.length) return;
  event.preventDefault();
  attachFiles(files);
}

/** Lets files and the project's media be dropped on an element. */
export function useAttachmentDrop(world: EditorWorld) {
  const [dragging, setDragging] = createSignal(false);
  /** Elements inside the other that the pointer has entered and not left. */
  let depth = 0;
  const counts = ({ dataTransfer }: DragEvent) =>
    !!dataTransfer && [...dataTransfer.types].some((type) => type === "Files" || type === ASSET_DRAG_TYPE);
  const end = () => {
    depth = 0;
    setDragging(false);
  };
  return {
    dragging,
    onDragEnter(event: DragEvent) {
      if (!counts(event)) return;
      event.preventDefault();
      depth++;
      setDragging(true);
    },
    onDragOver(event: DragEvent) {
      if (!counts(event)) return;
      event.preventDefault();
      event.stopPropagation();
      event.dataTransfer!.dropEffect = "copy";
    },
    onDragLeave(event: DragEvent) {
      if (!counts(event)) return;
      depth = Math.max(0, depth - 1);
      if (!depth) end();
    },
    onDrop(event: DragEvent) {
      if (!counts(event)) return;
      event.preventDefault();
      event.stopPropagation();
      end();
      const { files } = event.dataTransfer!;
      const ids = event
        .dataTransfer!.getData(ASSET_DRAG_TYPE)
        .split(",")
        .flatMap((id) => id.trim() || []);
      if (ids.length) for (const id of ids) void attachDragged(world, id);
      else attachFiles(files);
    },
  };
}

export function removeAttachment(id: string): void {
  const { readers } = strip();
  readers.get(id)?.abort();
  readers.delete(id);
  velkForgetAttachment(id);
  setAttachments((tiles) => tiles.filter((tile) => tile.id !== id));
}

/** What goes with the message that is being sent. The strip is empty then. */
export function takeReadyAttachments(): AttachmentRecord[] {
  const ready = readyOf(attachments());
  setAttachments(() => []);
  return ready;
}

/** Puts back what couldn't be sent from a project, also where the person has left that meanwhile. */
export function restoreAttachments(records: readonly AttachmentRecord[], projectId: string): void {
  if (projectId !== untrack(strip).place.projectId) {
    const home = homeOf(projectId);
    left.set(home, [...records, ...(left.get(home) ?? [])]);
    return;
  }
  const tiles = records.map((ready) => {
    const { id, name, kind } = ready;
    return { id, name, kind, status: "ready", ready } as const;
  });
  setAttachments((now) => [...tiles, ...now]);
}
