import { type AssetRecord, readAssetFile } from "@document/sources";
import {
  bindDurableEntityIds,
  type EntityIdentityIndex,
  type FontRecord,
  type MediaFolder,
} from "@document/world/core";
import { type Affine, identityAffine } from "@document/world/geometry";
import type { EntityRow } from "@document/world/rows";
import { sha256Hex } from "@ground/basics";
import { createTurns } from "@ground/page";
import { unwrap } from "idb";
import { showArrival } from "./arrival";
import { durableIdsOf } from "./durable-ids";
import { beginEntityJournal, CANVAS_COLOUR, textKey } from "./journal/capture";
import type { KeptText } from "./journal/letters";
import { parseVersion } from "./parse-version";
import {
  openProjectDatabase,
  PROJECT_STORES,
  readRows,
  WORLD_ROW_ID,
  type WorldRow,
  writeTogether,
} from "./project-database";
import { isEntityRow } from "./row-check";
import { type RemoteMapping, uploadMatchesAsset } from "./sync-state";

/** An asset record as it travels: nothing that only this device can open. */
export type TravellingAsset = Omit<AssetRecord, "handle" | "directoryHandle" | "velkGap">;

export interface DocumentAsset {
  record: TravellingAsset;
  remote?: { url: string; key: string; bytes?: number };
  gap?: { reason: string };
  inline?: { text: string };
}

/** The portable form of one project. */
export interface ProjectDocument {
  format: 1;
  projectId: string;
  idbVersion: number;
  entities: EntityRow[];
  entityIdentity: EntityIdentityIndex;
  world: { camera: Affine; background: number };
  folders: MediaFolder[];
  fonts: FontRecord[];
  assets: DocumentAsset[];
  /** Who wrote the letters of texts in which several people write. Whoever comes into their room goes on from there. */
  letters?: readonly KeptText[];
}

export interface DocumentSnapshot {
  document: ProjectDocument;
  json: string;
  sha256: string;
}

/** The form of the rows: the version of the project's database in which it last changed. */
const ROW_FORM = 8;

/** One collation for everybody: the device's own would order the same project in other ways. */
const { compare } = new Intl.Collator("en");
const fontKey = (font: FontRecord) => `${font.source}|${font.weight ?? ""}`;

/** These types are small and mean nothing outside their project: the document carries the whole file. */
export const TEXT_ASSETS: ReadonlySet<string> = new Set(["SCRIPT", "TRANSCRIPT"]);

/** The canvas colours of the themes. A project that nobody coloured has that of the device's theme. */
export const THEME_GROUNDS = { dark: 0x1c1c1c, light: 0xe2e2e2 };
/** Devices of both themes must not take turns at changing it. */
export const travellingGround = (background: number = THEME_GROUNDS.dark) =>
  background === THEME_GROUNDS.light ? THEME_GROUNDS.dark : background;

function travellingForm(asset: AssetRecord): TravellingAsset {
  const { handle: _handle, directoryHandle: _directory, velkGap: _gap, ...record } = asset;
  return record;
}

const PROGRAM_HASH = /^script:([\da-f]{64})$/;

/** Whether a text is the one that the asset was made from; anything is for assets that don't tell. */
export async function programMatchesHash({ type, hash }: TravellingAsset, text: string): Promise<boolean> {
  const [, saved] = (type === "SCRIPT" && PROGRAM_HASH.exec(hash ?? "")) || [];
  return !saved || saved === (await sha256Hex(text));
}

/** The text of a program or transcript; null when the file is lost or damaged, which no other device should learn. */
export async function readAssetText(asset: AssetRecord): Promise<string | null> {
  const text = await readAssetFile(asset).then(
    (file) => file.text(),
    () => null,
  );
  return text !== null && (await programMatchesHash(asset, text)) ? text : null;
}

async function describeAsset(
  asset: AssetRecord,
  mapping: RemoteMapping | undefined,
  refusal = "pending",
): Promise<DocumentAsset> {
  const record = travellingForm(asset);
  const knownGap = typeof asset.velkGap?.reason === "string" ? { reason: asset.velkGap.reason } : undefined;
  if (mapping && (await uploadMatchesAsset(asset, mapping))) {
    const remote = {
      url: mapping.url,
      key: mapping.key,
      bytes: mapping.cloudBytes ?? asset.size ?? mapping.bytes,
    };
    return knownGap ? { record, remote, gap: knownGap } : { record, remote };
  }
  if (TEXT_ASSETS.has(asset.type)) {
    const text = await readAssetText(asset);
    return text === null
      ? { record, gap: knownGap ?? { reason: "unreadable" } }
      : { record, inline: { text } };
  }
  return {
    record,
    gap: asset.type === "SEQUENCE" ? { reason: "sequence" } : (knownGap ?? { reason: refusal }),
  };
}

export async function exportProjectDocument({
  projectId,
  assets,
  remotes,
  refusedFiles = {},
}: {
  projectId: string;
  assets: readonly AssetRecord[];
  remotes: ReadonlyMap<string, RemoteMapping>;
  refusedFiles?: Readonly<Record<string, string>>;
}): Promise<DocumentSnapshot> {
  const database = await openProjectDatabase(projectId);
  const [{ rows }, folders, fonts, world] = await Promise.all([
    readRows(database, "entities"),
    database.getAll("folders"),
    database.getAll("fonts"),
    database.get("world", WORLD_ROW_ID),
  ]);
  // A row without a valid id is damaged: it stays on this device, and the rest can travel.
  const readable = rows.filter(isEntityRow).sort((a, b) => a.eid - b.eid);
  const sortedAssets = [...assets].sort((a, b) => compare(a.id, b.id));
  const ids = await durableIdsOf(projectId, readable);
  const { entities, index } = await bindDurableEntityIds(
    projectId,
    readable.map((row) => ({ ...row, velkEntityId: ids.get(row.eid) })),
  );
  return snapshotProjectDocument({
    format: 1,
    projectId,
    idbVersion: ROW_FORM,
    entities,
    entityIdentity: index,
    world: { camera: world?.camera ?? identityAffine(), background: travellingGround(world?.background) },
    folders: folders.sort((a, b) => compare(a.id, b.id)),
    fonts: fonts.sort((a, b) => compare(fontKey(a), fontKey(b))),
    assets: await Promise.all(
      sortedAssets.map((asset) => describeAsset(asset, remotes.get(asset.id), refusedFiles[asset.id])),
    ),
  });
}

/**
 * Replaces the project's whole content with the document, in one transaction: a failed write leaves what was
 * there. The local view and active scene stay. Assets without a handle on this device are left out. `known` is
 * what the account has, for the journal of what it hasn't.
 */
export async function importProjectDocument(
  projectId: string,
  document: ProjectDocument,
  handles: ReadonlyMap<string, AssetRecord["handle"]>,
  known?: Pick<ProjectDocument, "entities" | "world" | "letters">,
): Promise<void> {
  if (document.projectId !== projectId) {
    throw new Error("Project document id does not match its destination");
  }
  const isKnown = known?.entities === document.entities;
  const { entities, index } = await bindDurableEntityIds(
    projectId,
    document.entities,
    document.entityIdentity,
  );
  document.entities = entities;
  document.entityIdentity = index;
  const database = await openProjectDatabase(projectId);
  const current = await database.get("world", WORLD_ROW_ID);
  // A duplicate that nobody has opened yet has layers and no view.
  const hasCopy = current !== undefined || (await database.getAllKeys("entities")).length > 0;
  // A copy that nobody has opened yet has no view of its own; here it opens with the whole scene in sight.
  const { camera } = document.world ?? {};
  const isSeen = canonicalText(camera) !== canonicalText(identityAffine());
  const worldRow: WorldRow = {
    id: WORLD_ROW_ID,
    camera: current?.camera ?? (isSeen ? camera : undefined),
    canvasSize: current?.canvasSize,
    background: document.world?.background,
  };
  if (current && "activeScene" in current) {
    // The same scene may have another entity id in the document.
    const scene = await database.get("entities", String(current.activeScene));
    const same = entities.find(({ velkEntityId }) => velkEntityId === scene?.velkEntityId);
    worldRow.activeScene = scene ? (same?.eid ?? null) : current.activeScene;
  }

  const journal = known ? beginEntityJournal(entities, isKnown ? entities : known.entities) : [];
  for (const text of known?.letters ?? []) journal.push({ id: textKey(text.id), text });
  const [colour, before] = [document, known].map((one) => travellingGround(one?.world?.background));
  if (known && colour !== before) journal.push({ id: CANVAS_COLOUR, changedAt: Date.now() });
  const present = new Map((await database.getAll("assets")).map((asset) => [asset.id, asset]));
  const assets = (document.assets ?? []).flatMap(({ record, gap }) => {
    // A foreign record must not bring a way to open files of this device along.
    const asset = travellingForm(record as AssetRecord);
    const here = present.get(record.id);
    // The folder of a sequence is on one device only: maybe on this one.
    if (here?.directoryHandle && here.hash === record.hash) {
      return { ...asset, handle: here.handle, directoryHandle: here.directoryHandle };
    }
    const handle = handles.get(record.id);
    return handle ? { ...asset, handle, ...(gap && { velkGap: gap }) } : [];
  });
  const { folders = [], fonts = [] } = document;
  const records = { entities, folders, fonts, assets, world: [worldRow] };
  const written = writeTogether(database, [...PROJECT_STORES, "journal"], function* (transaction) {
    for (const name of [...PROJECT_STORES, "journal" as const]) yield transaction.objectStore(name).clear();
    for (const row of journal) yield transaction.objectStore("journal").put(row);
    for (const name of PROJECT_STORES) {
      // Thousands of promises would take longer than the layers; a failed request ends the transaction all the same.
      const store = unwrap(transaction.objectStore(name)) as IDBObjectStore;
      for (const record of records[name]) store.put(record);
    }
  });
  // Where there was a copy, the person gets that one if this can't be written.
  await (hasCopy ? written : showArrival(projectId, { records, written }));
}

/** Reads a stored or received document's text. */
export async function parseProjectDocument(json: string): Promise<ProjectDocument> {
  const document = parseVersion(json) as ProjectDocument | null;
  if (typeof document?.projectId !== "string" || !Array.isArray(document.entities)) {
    throw new Error("Malformed project document");
  }
  const { entities, index } = await bindDurableEntityIds(
    document.projectId,
    document.entities,
    document.entityIdentity,
  );
  return { ...document, entities, entityIdentity: index };
}

/** JSON with every record's keys in code point order, so that equal content gives equal text. */
export function canonicalText(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map((item) => canonicalText(item ?? null)).join(",")}]`;
  if (typeof value !== "object" || value === null) return JSON.stringify(value) ?? "null";
  const fields = Object.entries(value).filter(([, field]) => field !== undefined);
  fields.sort(([a], [b]) => (a < b ? -1 : 1));
  return `{${fields.map(([key, field]) => `${JSON.stringify(key)}:${canonicalText(field)}`).join(",")}}`;
}

const sortedTexts = (items: readonly unknown[] = []) => items.map(canonicalText).sort();

const ROWS_AT_ONCE = 100;

/** Layers as every device has them: by their durable ids and their order, whatever numbers they have here. */
function portableEntities(entities: readonly EntityRow[]): object[] {
  const ids = new Map(entities.map(({ eid, velkEntityId }) => [eid, velkEntityId!]));
  const families = new Map<string | undefined, EntityRow[]>();
  for (const row of entities) {
    if (row.ItemIndex === undefined) continue;
    const parent = ids.get(row.ChildOf ?? 0);
    const family = families.get(parent);
    if (family) family.push(row);
    else families.set(parent, [row]);
  }
  const place = ({ ItemIndex }: EntityRow) => ItemIndex as number;
  const places = new Map<EntityRow, number>();
  for (const family of families.values()) {
    family.sort((a, b) => place(a) - place(b) || (a.velkEntityId! < b.velkEntityId! ? -1 : 1));
    for (const [at, row] of family.entries()) places.set(row, at);
  }
  return entities
    .map((row) => {
      const { id: _id, eid: _eid, ChildOf: parent, AdjustTargets: targets, ...fields } = row;
      const { eids = [] } = (targets ?? {}) as { eids?: number[] };
      return {
        ...fields,
        ItemIndex: places.get(row),
        ChildOf: ids.get(parent ?? 0),
        AdjustTargets: targets && eids.flatMap((eid) => ids.get(eid) ?? []).sort(),
      };
    })
    .sort((a, b) => ((a.velkEntityId as string) < (b.velkEntityId as string) ? -1 : 1));
}

/** What makes two copies the same project: not the view, nor where on the web a file lies just now. */
async function identityOf(document: ProjectDocument) {
  const entities = portableEntities(document.entities);
  const { projectId, world, folders, fonts, assets } = document;
  const files = assets?.map(({ record, inline }) => ({ record, inline }));
  const rest = [world?.background ?? 0, sortedTexts(folders), sortedTexts(fonts), sortedTexts(files)];
  const encoder = new TextEncoder();
  const parts = [encoder.encode(`[${canonicalText(projectId)},[`)];
  // A save reads thousands of layers while the person goes on working.
  const giveTurn = createTurns();
  for (let at = 0; at < entities.length; at += ROWS_AT_ONCE) {
    const texts = entities.slice(at, at + ROWS_AT_ONCE).map(canonicalText);
    parts.push(encoder.encode((at > 0 ? "," : "") + texts.join()));
    await giveTurn();
  }
  parts.push(encoder.encode(`],${rest.map(canonicalText).join()}]`));
  return new Blob(parts).arrayBuffer();
}

/** Hashes of the present form, which need no comparison with others. */
const ownHashes = new Set<string>();

export async function snapshotProjectDocument(document: ProjectDocument): Promise<DocumentSnapshot> {
  const sha256 = await sha256Hex(await identityOf(document));
  ownHashes.add(sha256);
  return { document, json: JSON.stringify(document), sha256 };
}

/** Also recognises hashes that earlier versions took: of the whole text, also without durable ids. */
export async function projectDocumentMatchesHash(
  { document, json, sha256 }: DocumentSnapshot,
  hash: string | null | undefined,
): Promise<boolean> {
  if (!hash) return false;
  if (hash === sha256) return true;
  if (ownHashes.has(hash)) return false;
  if (hash === (await sha256Hex(json))) return true;
  const { entityIdentity: _, ...earlier } = document;
  const entities = document.entities.map(({ velkEntityId: _id, ...row }) => row);
  return hash === (await sha256Hex(JSON.stringify({ ...earlier, entities })));
}
