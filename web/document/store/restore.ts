import { loadLibraryFonts, restoreProjectFonts } from "@document/fonts";
import {
  type EditorWorld,
  hasEntities,
  hideUnreadableEntity,
  restoreEntities,
  restoreParent,
  touchEntity,
} from "@document/world/core";
import { type Affine, identityAffine } from "@document/world/geometry";
import {
  applyComponents,
  type EntityRow,
  fieldsInOrder,
  parentsFirst,
  settleAppliedRows,
  whileApplyingRows,
} from "@document/world/rows";
import { type Arrival, arrivalOf } from "./arrival";
import { THEME_GROUNDS } from "./document";
import { durableIdsOf } from "./durable-ids";
import { whenLetGo } from "./let-go";
import { noteOpenFact, timeOpenStep } from "./open-timing";
import {
  type ProjectDatabase,
  type ProjectStoreName,
  readRows,
  WORLD_ROW_ID,
  type WorldRow,
} from "./project-database";
import { checkRowFields, isEntityId, isEntityRow } from "./row-check";
import { readStoredAsset, readStoredFolder, readStoredFont } from "./stored-media";
import { recallToldIds } from "./told-ids";

/** The records of a store as `read` takes them. Those that can't be read stay on disk and are left out. */
async function readStore<T>(
  database: ProjectDatabase | Arrival,
  name: ProjectStoreName,
  read: (row: unknown) => T | null,
  onDamaged?: (key: string) => void,
): Promise<T[]> {
  const take = (row: unknown) => ({ row, record: read(row) });
  const { rows, lostKeys } =
    "records" in database
      ? { rows: database.records[name].map(take), lostKeys: [] }
      : await readRows(database, name, take);
  for (const key of lostKeys) onDamaged?.(key);
  return rows.flatMap(({ row, record }) => {
    if (record) return [record];
    console.error(`[velk] a stored record of "${name}" is damaged — kept on disk, not shown`, row);
    onDamaged?.((row as { id: string }).id);
    return [];
  });
}

/**
 * Reads a stored project into an empty world: every entity under its own id, with nothing to undo. A row that
 * can't be read stays on disk and is left out; its children stand at the top level.
 */
export async function restoreWorld(world: EditorWorld): Promise<void> {
  if (hasEntities(world)) throw new Error("World is not empty");
  const arrival = arrivalOf(world.projectId);
  if (!arrival) await whenLetGo(world.projectId);
  const database = (await world.store.db) as ProjectDatabase;
  const source = arrival ?? database;
  const restoreMedia = async (from: typeof source) => {
    for (const asset of await readStore(from, "assets", readStoredAsset)) world.assets.set(asset.id, asset);
  };
  /** Ids of damaged rows: a new layer that took one would write over it. */
  const damaged: number[] = [];
  const [layers, settings] = await Promise.all([
    timeOpenStep("read layers", () =>
      readStore(
        source,
        "entities",
        (row) => lookThrough(world, row),
        (id) => damaged.push(Number(id)),
      ),
    ),
    timeOpenStep("read world", () =>
      arrival ? (arrival.records.world[0] as WorldRow) : database.get("world", WORLD_ROW_ID),
    ),
    timeOpenStep("restore media list", () => restoreMedia(source)),
    timeOpenStep("restore folders", async () => {
      const folders = await readStore(source, "folders", readStoredFolder);
      const inCircles = findCircles(new Map(folders.map(({ id, parentId }) => [id, parentId])));
      for (const folder of folders) {
        world.folders.set(folder.id, inCircles.has(folder.id) ? { ...folder, parentId: null } : folder);
      }
    }),
    timeOpenStep("restore fonts", async () =>
      restoreProjectFonts(world, await readStore(source, "fonts", readStoredFont)),
    ),
    timeOpenStep("restore library fonts", () => loadLibraryFonts(world)),
  ]);
  layers.sort((a, b) => a.row.eid - b.row.eid);
  const rows = layers.map(({ row }) => row);
  noteOpenFact("layers", rows.length);
  noteOpenFact("media", world.assets.size);
  noteOpenFact("fonts", world.fonts.length);
  noteOpenFact("maxEid", rows.at(-1)?.eid ?? Number.NEGATIVE_INFINITY);
  restoreView(world, settings);

  const durableIds = await durableIdsOf(world.projectId, rows);
  const start = performance.now();
  const outdated: number[] = [];
  world.history.untrack(() => {
    const unreadable = new Set(damaged.filter((eid) => isEntityId(eid) && !durableIds.has(eid)));
    restoreEntities(
      world,
      [...unreadable, ...durableIds.keys()].sort((a, b) => a - b),
    );
    for (const eid of unreadable) hideUnreadableEntity(world, eid);
    for (const [eid, durableId] of durableIds) world.durableIds.set(eid, durableId);
    const readable = whileApplyingRows(world, () => applyRows(world, layers));
    settleAppliedRows(world, readable);
    for (const row of rows) {
      const isOutdated = row.velkEntityId !== durableIds.get(row.eid) || hasOldSpacing(row);
      if (isOutdated && readable.has(row.eid)) outdated.push(row.eid);
    }
  });
  recallToldIds(world);
  noteOpenFact("rebuild layers (ms)", Math.round(performance.now() - start));
  world.history.clear();
  if (arrival) {
    await timeOpenStep("finish writing", () => arrival.written);
    await whenLetGo(world.projectId);
    // Damaged programs were mended last.
    await restoreMedia(database);
  }
  // Not before: without the others these rows would pass for the whole project.
  for (const eid of outdated) touchEntity(world, eid);
}

/** A stored layer, and what is wrong with it. */
interface StoredLayer {
  row: EntityRow;
  fields: ReturnType<typeof fieldsInOrder>;
  fault: unknown;
}

/** All that can be found out about a row while others are still being read. */
function lookThrough({ components }: EditorWorld, row: unknown): StoredLayer | null {
  if (!isEntityRow(row)) return null;
  try {
    checkRowFields(components, row);
    return { row, fields: fieldsInOrder(row), fault: null };
  } catch (fault) {
    return { row, fields: [], fault };
  }
}

function applyRows(world: EditorWorld, layers: StoredLayer[]): Set<number> {
  const rows = layers.map(({ row }) => row);
  const readable = new Set(rows.map(({ eid }) => eid));
  // Texts of an older form take values from their parents.
  const older = new Map(layers.flatMap((layer) => (hasOldSpacing(layer.row) ? [[layer.row, layer]] : [])));
  const ordered = older.size ? layers.filter(({ row }) => !older.has(row)) : layers;
  const last = parentsFirst([...older.keys()]).map((row) => older.get(row)!);
  for (const { row, fields, fault } of [...ordered, ...last]) {
    try {
      if (fault) throw fault;
      applyComponents(world, row.eid, row, fields);
    } catch (error) {
      readable.delete(row.eid);
      hideUnreadableEntity(world, row.eid);
      const name = `"${typeof row.Name === "string" ? row.Name : ""}"`;
      console.error(`[velk] entity ${row.eid} ${name} failed to load — kept on disk, not shown`, error);
    }
  }
  // Where all have older parents, none is its own ancestor.
  const isSorted = rows.every(({ eid, ChildOf: parent }) => parent === undefined || parent < eid);
  const inCircles = findCircles(new Map(isSorted ? [] : rows.map(({ eid, ChildOf }) => [eid, ChildOf])));
  for (const { eid, ChildOf: parent } of rows) {
    const hasParent = parent !== undefined && readable.has(parent) && !inCircles.has(eid);
    if (hasParent && readable.has(eid)) restoreParent(world, eid, parent);
  }
  return readable;
}

/** Those that are their own ancestors. */
function findCircles<Id>(parents: ReadonlyMap<Id, Id | null | undefined>): Set<Id> {
  const cleared = new Set<Id>();
  const circles = new Set<Id>();
  for (const [id, parent] of parents) {
    if (parent === null || parent === undefined || cleared.has(parent)) {
      cleared.add(id);
      continue;
    }
    const path = new Set<Id>();
    let at: Id | null | undefined = id;
    while (at !== null && at !== undefined && !cleared.has(at) && !path.has(at)) {
      path.add(at);
      at = parents.get(at);
    }
    if (at !== null && at !== undefined && path.has(at)) {
      const members = [...path];
      for (const member of members.slice(members.indexOf(at))) circles.add(member);
    }
    for (const member of path) cleared.add(member);
  }
  return circles;
}

/** Letter spacing in pixels, as rows once had it: the next reader would have to convert it again. */
const hasOldSpacing = ({ TextStyle: style }: EntityRow) =>
  Boolean(style) && (style as { letterSpacingUnit?: number }).letterSpacingUnit !== 1;

const isUsableCamera = (camera: Affine | undefined): camera is Affine =>
  camera !== undefined &&
  (["a", "b", "c", "d", "e", "f"] as const).every((key) => Number.isFinite(camera[key])) &&
  camera.a > 0 &&
  camera.d > 0;

const unseen = new WeakSet<EditorWorld>();
/** Whether nobody has looked at the project yet: it is a fresh copy, or new. */
export const isUnseenProject = (world: EditorWorld): boolean => unseen.has(world);

function restoreView(world: EditorWorld, settings: WorldRow | undefined): void {
  if (!settings?.camera) unseen.add(world);
  world.restoredActiveScene = settings?.activeScene ?? null;
  Object.assign(world.camera, isUsableCamera(settings?.camera) ? settings.camera : identityAffine());
  const { canvasSize: size } = settings ?? {};
  world.restoredCanvasSize = size && Number.isFinite(size.width + size.height) ? size : null;
  const { background } = settings ?? {};
  if (Number.isInteger(background)) world.background = (background as number) & 0xffffff;
  else world.background = readCssColorVariable("--color-canvas") ?? world.background;
}

/** What a colour from another device is here: an uncoloured canvas has that of this page's theme. */
export const groundHere = (colour: number): number =>
  colour === THEME_GROUNDS.dark ? (readCssColorVariable("--color-canvas") ?? colour) : colour;

/** A colour of the page's theme. */
function readCssColorVariable(name: string): number | null {
  if (typeof document === "undefined") return null;
  const probe = document.createElement("canvas").getContext("2d");
  const colour = getComputedStyle(document.documentElement).getPropertyValue(name).trim();
  if (!probe || !colour) return null;
  probe.fillStyle = colour;
  return Number.parseInt(probe.fillStyle.slice(1), 16);
}
