/*
 * Turns media records into the form the database holds and back. Rows read from it are checked
 * against tables of fields, and one that doesn't fit gives null instead of an error. A desktop
 * file handle is written as plain data and revived on reading, in a copy of the record; records
 * without one pass through as the same object.
 */
import { DesktopFileHandle, isDesktopFileHandleRecord, reviveDesktopFileHandle } from "@engine/desktop";
import type { AssetRecord } from "@engine/media/source";
import type { FontRecord, MediaFolder } from "@engine/world/core";
import { fitsShape, type RecordShape } from "./row-check";

const ASSET: RecordShape = {
  id: "text!",
  name: "text!",
  mimeType: "text!",
  type: "text!",
  hash: "text",
  createdAt: "text",
  folderId: "text",
  generationId: "text",
  generationKey: "text",
  generationOutputIndex: "number",
  size: "number",
  lastModified: "number",
  width: "number",
  height: "number",
  frameRate: "number",
  bitRate: "number",
  duration: "number",
  sampleRate: "number",
  channels: "number",
  handle: "record",
  directoryHandle: "record",
  velkGap: "record",
  meta: "record",
  transcript: "list",
};
/**
 * A start of 0 counts as present: only null, undefined, empty text and numbers that aren't finite
 * are missing.
 */
const WORD: RecordShape = { text: "text!", start: "number!", end: "number!" };
const FOLDER: RecordShape = {
  id: "text!",
  name: "text!",
  parentId: "text",
  createdAt: "text",
  velkOrder: "number",
};
const FONT: RecordShape = { source: "text!", family: "text!", weight: "text", style: "number" };

/** The form in which the database keeps a record. A file known by its path is no browser object. */
export function storedAsset(asset: AssetRecord): AssetRecord {
  if (!(asset.handle instanceof DesktopFileHandle)) return asset;
  return { ...asset, handle: asset.handle.toJSON() as never };
}

/** Null when it is damaged, as with the other two. */
export function readStoredAsset(row: unknown): AssetRecord | null {
  if (!fitsShape(row, ASSET)) return null;
  const asset = row as AssetRecord;
  // One damaged word rejects the whole asset, while an absent or null transcript passes.
  if (asset.transcript && !asset.transcript.every((word) => fitsShape(word, WORD))) return null;
  const { handle } = asset as { handle: unknown };
  return isDesktopFileHandleRecord(handle) ? { ...asset, handle: reviveDesktopFileHandle(handle) } : asset;
}

/**
 * A folder stored without a parentId gets null, so that having no parent has one form in memory.
 */
export const readStoredFolder = (row: unknown): MediaFolder | null =>
  fitsShape(row, FOLDER)
    ? { ...(row as MediaFolder), parentId: (row as MediaFolder).parentId ?? null }
    : null;

export const readStoredFont = (row: unknown): FontRecord | null =>
  fitsShape(row, FONT) ? (row as FontRecord) : null;
