import { type CopiedEntities, ENTITY_CLIPBOARD_MARKER } from "@document/commands";
import { type AssetRecord, readAssetFile } from "@document/sources";
import { getRemoteMapping, uploadMatchesAsset } from "@document/store";
import type { EditorWorld, FontRecord } from "@document/world/core";
import { templates } from "@document/world/templates";
import { nanoid } from "nanoid";

/** Other versions of the editor read this text too: its fields stay as they are. */
export const PAYLOAD_VERSION = 1;

/** These are small and lie in no library: the clipboard carries the whole file. */
const TEXT_ASSETS = new Set<string>(["SCRIPT", "TRANSCRIPT"]);
const INLINE_LIMIT_BYTES = 1_000_000;

export interface ClipboardAsset {
  id: string;
  name: string;
  mimeType: string;
  type: string;
  hash: string;
  size: number;
  lastModified: number;
  createdAt: string | number;
  inline?: { text: string };
  remote?: { url: string; key: string; bytes: number };
}

export interface PortablePayload {
  v: typeof PAYLOAD_VERSION;
  app: "velk";
  sourceProjectId: string;
  /** Tells one copy from all others. */
  nonce: string;
  copiedAt: number;
  entries: Pick<CopiedEntities, "root" | "records" | "shown">[];
  assets: ClipboardAsset[];
  /** What copied templates are built anew from, by entity id. */
  headers: Record<string, unknown>;
  fonts: FontRecord[];
}

/** A copy of a value in which `map` exchanges texts; the keys of records stay. */
export function mapTexts<T>(value: T, map: (text: string) => string): T {
  if (typeof value === "string") return map(value) as T;
  if (Array.isArray(value)) return value.map((item) => mapTexts(item, map)) as T;
  if (typeof value !== "object" || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, mapTexts(item, map)])) as T;
}

async function readInline(asset: AssetRecord): Promise<ClipboardAsset["inline"]> {
  const file = await readAssetFile(asset);
  return file.size <= INLINE_LIMIT_BYTES ? { text: await file.text() } : undefined;
}

async function findRemote(world: EditorWorld, asset: AssetRecord): Promise<ClipboardAsset["remote"]> {
  const mapping = await getRemoteMapping(world.projectId, asset.id);
  if (!mapping || !(await uploadMatchesAsset(asset, mapping))) return undefined;
  const { url, key, cloudBytes, bytes } = mapping;
  return { url, key, bytes: cloudBytes ?? asset.size ?? bytes };
}

/** An asset as the clipboard carries it. What can't be read now is left out: the file may still be found later. */
export async function buildClipboardAssetEntry(
  world: EditorWorld,
  asset: AssetRecord,
): Promise<ClipboardAsset> {
  const { id, name, mimeType, type, hash, size, lastModified, createdAt } = asset;
  const entry: ClipboardAsset = { id, name, mimeType, type, hash, size, lastModified, createdAt };
  const isText = TEXT_ASSETS.has(type);
  try {
    const inline = isText ? await readInline(asset) : undefined;
    const remote = isText ? undefined : await findRemote(world, asset);
    return { ...entry, ...(inline && { inline }), ...(remote && { remote }) };
  } catch {
    return entry;
  }
}

/** What the templates among copied layers are, by entity id. One that can't be read is left out. */
async function describeTemplates(
  world: EditorWorld,
  entries: PortablePayload["entries"],
): Promise<Record<string, unknown>> {
  const headers: Record<string, unknown> = {};
  for (const row of entries.flatMap(({ records }) => records)) {
    if (!row.MountScript) continue;
    const description = await templates.describe(world, row).catch(() => null);
    if (description) headers[row.eid] = description;
  }
  return headers;
}

/** Everything that another project needs to show the copied layers. */
export async function buildPortablePayload(
  world: EditorWorld,
  copied: readonly Pick<CopiedEntities, "root" | "records" | "shown">[],
): Promise<PortablePayload> {
  const used = new Set<string>();
  const note = (text: string) => {
    used.add(text);
    return text;
  };
  const entries = copied.map(({ root, records, shown }) => ({
    root,
    ...(shown && { shown }),
    records: mapTexts([...records], note),
  }));
  const headers = mapTexts(await describeTemplates(world, entries), note);
  for (const row of entries.flatMap(({ records }) => records)) delete row.Template;
  const copiedAt = Date.now();
  const assets = [...world.assets.values()].filter(({ id }) => used.has(id));
  return {
    v: PAYLOAD_VERSION,
    app: "velk",
    sourceProjectId: world.projectId,
    nonce: nanoid(10),
    copiedAt,
    entries,
    headers,
    fonts: world.fonts.filter(({ family }) => used.has(family)).map((font) => ({ ...font })),
    assets: await Promise.all(assets.map((asset) => buildClipboardAssetEntry(world, asset))),
  };
}

export const payloadText = (payload: PortablePayload): string =>
  ENTITY_CLIPBOARD_MARKER + JSON.stringify(payload);
