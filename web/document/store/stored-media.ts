import type { AssetRecord } from "@document/sources";
import type { FontRecord, MediaFolder } from "@document/world/core";
import { DesktopFileHandle, isDesktopFileHandleRecord, reviveDesktopFileHandle } from "@ground/desktop";
import * as z from "zod/mini";
import { openProjectDatabase, readRows } from "./project-database";
import { isProjectId } from "./project-ids";
import { getProjectEntry } from "./registry";

// A stored null says that a field is not set; numbers that are none become the default where they are used.
const text = z.nullish(z.string());
const filled = z.string().check(z.minLength(1));
const number = z.nullish(z.custom<number>((value) => typeof value === "number"));
const record = z.nullish(z.custom<object>((value) => typeof value === "object" && !Array.isArray(value)));

const WORD = z.looseObject({ text: filled, start: z.number(), end: z.number() });
const ASSET = z.looseObject({
  id: filled,
  name: filled,
  mimeType: filled,
  type: filled,
  hash: text,
  createdAt: text,
  folderId: text,
  generationId: text,
  generationKey: text,
  generationOutputIndex: number,
  size: number,
  lastModified: number,
  width: number,
  height: number,
  frameRate: number,
  bitRate: number,
  duration: number,
  sampleRate: number,
  channels: number,
  handle: record,
  directoryHandle: record,
  velkGap: record,
  meta: record,
  transcript: z.nullish(z.array(WORD)),
});
const FOLDER = z.looseObject({
  id: filled,
  name: filled,
  parentId: text,
  createdAt: text,
  velkOrder: number,
});
const FONT = z.looseObject({ source: filled, family: filled, weight: text, style: number });

/** The form in which the database keeps a record. A file known by its path is no browser object. */
export function storedAsset(asset: AssetRecord): AssetRecord {
  if (!(asset.handle instanceof DesktopFileHandle)) return asset;
  return { ...asset, handle: asset.handle.toJSON() as never };
}

/** Null when it is damaged, as with the other two. */
export function readStoredAsset(row: unknown): AssetRecord | null {
  if (!ASSET.safeParse(row).success) return null;
  // The row itself, as a copy would lose its file handles.
  const asset = row as AssetRecord;
  const { handle } = asset as { handle: unknown };
  return isDesktopFileHandleRecord(handle) ? { ...asset, handle: reviveDesktopFileHandle(handle) } : asset;
}

export const readStoredFolder = (row: unknown): MediaFolder | null =>
  FOLDER.safeParse(row).success
    ? { ...(row as MediaFolder), parentId: (row as MediaFolder).parentId ?? null }
    : null;

export const readStoredFont = (row: unknown): FontRecord | null =>
  FONT.safeParse(row).success ? (row as FontRecord) : null;

/** The media of any project that this device holds, by id. */
export async function listMediaOfProject(projectId: string): Promise<Map<string, AssetRecord>> {
  // Opening the database of a project that isn't here would make one.
  if (!isProjectId(projectId) || !(await getProjectEntry(projectId))) return new Map();
  const { rows } = await readRows(await openProjectDatabase(projectId), "assets");
  return new Map(rows.flatMap((row) => readStoredAsset(row) ?? []).map((asset) => [asset.id, asset]));
}
