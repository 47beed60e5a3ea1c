/*
 * Fills an empty world from the project's database. The reads run side by side; then every usable
 * row gets a durable id, and all entities are created before the first component is applied. Rows
 * are applied parents first, and one that fails is hidden while the rest go on; the ids that
 * succeeded are then settled together. The view is restored apart from the layers, with a fallback
 * for a camera or background that can't be used.
 */
import { restoreProjectFonts } from "@engine/text/fonts";
import {
  deriveDurableEntityId,
  type EditorWorld,
  hasEntities,
  hideUnreadableEntity,
  isDurableEntityId,
  refreshInteractive,
  restoreEntity,
} from "@engine/world/core";
import { type Affine, identityAffine } from "@engine/world/geometry";
import {
  applyComponentRecord,
  type EntityRow,
  parentsFirst,
  settleAppliedRows,
  whileApplyingRows,
} from "@engine/world/rows";
import { noteOpenFact, timeOpenStep } from "./open-timing";
import { type ProjectDatabase, WORLD_ROW_ID, type WorldRow } from "./project-database";
import { checkRowFields, isEntityRow } from "./row-check";

/**
 * Reads a stored project into an empty world: every entity under its own id, with nothing to undo. A row that
 * can't be read stays on disk and is left out; its children stand at the top level.
 */
export async function restoreWorld(world: EditorWorld): Promise<void> {
  if (hasEntities(world)) throw new Error("World is not empty");
  const database = (await world.store.db) as ProjectDatabase;
  const [stored, settings] = await Promise.all([
    timeOpenStep("read layers", () => database.getAll("entities")),
    timeOpenStep("read world", () => database.get("world", WORLD_ROW_ID)),
    timeOpenStep("restore media list", async () => {
      for (const asset of await database.getAll("assets")) world.assets.set(asset.id, asset);
    }),
    timeOpenStep("restore folders", async () => {
      for (const folder of await database.getAll("folders")) world.folders.set(folder.id, folder);
    }),
    timeOpenStep("restore fonts", async () => restoreProjectFonts(world, await database.getAll("fonts"))),
  ]);
  const rows = stored.filter((row) => {
    if (isEntityRow(row)) return true;
    console.error("[velk] a stored layer has no valid id — kept on disk, not shown", row);
    return false;
  });
  // Ascending order puts the highest id last, where maxEid reads it; with no rows it becomes minus
  // infinity.
  rows.sort((a, b) => a.eid - b.eid);
  noteOpenFact("layers", rows.length);
  noteOpenFact("media", world.assets.size);
  noteOpenFact("fonts", world.fonts.length);
  noteOpenFact("maxEid", rows.at(-1)?.eid ?? Number.NEGATIVE_INFINITY);
  restoreView(world, settings);

  // Worked out beforehand because deriving an id is asynchronous, while the rebuild below runs in
  // one synchronous callback.
  const durableIds = await durableIdsOf(world.projectId, rows);
  const start = performance.now();
  world.history.untrack(() => {
    for (const row of rows) restoreEntity(world, row.eid, durableIds.get(row.eid));
    const readable = whileApplyingRows(world, () => applyRows(world, rows));
    settleAppliedRows(world, readable);
  });
  noteOpenFact("rebuild layers (ms)", Math.round(performance.now() - start));
  world.history.clear();
  refreshInteractive(world);
}

function applyRows(world: EditorWorld, rows: EntityRow[]): number[] {
  const readable = new Set(rows.map(({ eid }) => eid));
  const inCircles = findCircles(rows);
  for (const row of parentsFirst(rows)) {
    try {
      const copy = { ...row };
      // Parents come first, so one that failed has already left readable by now. If 5 can't be
      // read, 8 with ChildOf 5 finds no parent here and loses the link. The link is removed from a
      // copy, so the row itself stays as it was read.
      const hasParent = copy.ChildOf !== undefined && readable.has(copy.ChildOf);
      if (!hasParent || inCircles.has(row.eid)) delete copy.ChildOf;
      checkRowFields(world.components, copy);
      applyComponentRecord(world, row.eid, copy);
    } catch (error) {
      readable.delete(row.eid);
      hideUnreadableEntity(world, row.eid);
      const name = `"${typeof row.Name === "string" ? row.Name : ""}"`;
      console.error(`[velk] entity ${row.eid} ${name} failed to load — kept on disk, not shown`, error);
    }
  }
  return [...readable];
}

/** Entities that are their own ancestors. */
function findCircles(rows: readonly EntityRow[]): Set<number> {
  const parents = new Map(rows.map(({ eid, ChildOf }) => [eid, ChildOf]));
  const cleared = new Set<number>();
  const circles = new Set<number>();
  for (const { eid } of rows) {
    const path: number[] = [];
    let at: number | undefined = eid;
    // The walk up ends at a top-level entity, at one that an earlier walk has judged, or at one
    // already on this path. Only the last case is a new circle.
    while (at !== undefined && !cleared.has(at) && !path.includes(at)) {
      path.push(at);
      at = parents.get(at);
    }
    // Only the part of the path from the repeated entity on is the circle. With 1 under 2, 2 under
    // 3 and 3 under 2, the path from 1 is 1, 2, 3 and comes back to 2: 2 and 3 are members, while
    // 1 keeps its parent.
    if (at !== undefined && path.includes(at))
      for (const member of path.slice(path.indexOf(at))) circles.add(member);
    for (const member of path) cleared.add(member);
  }
  return circles;
}

/** Rows from before durable ids get the id that every device derives for them. */
async function durableIdsOf(projectId: string, rows: readonly EntityRow[]): Promise<Map<number, string>> {
  return new Map(
    await Promise.all(
      rows.map(async ({ eid, velkEntityId }) => {
        // The derived id depends only on the project and the entity id, so opening the project
        // again gives the same one.
        const id = isDurableEntityId(velkEntityId)
          ? velkEntityId
          : await deriveDurableEntityId(projectId, eid);
        return [eid, id] as const;
      }),
    ),
  );
}

/**
 * A missing or non-finite number, or a scale of zero or less, makes the whole camera fall back to
 * the identity.
 */
const isUsableCamera = (camera: Affine | undefined): camera is Affine =>
  camera !== undefined &&
  (["a", "b", "c", "d", "e", "f"] as const).every((key) => Number.isFinite(camera[key])) &&
  camera.a > 0 &&
  camera.d > 0;

function restoreView(world: EditorWorld, settings: WorldRow | undefined): void {
  world.restoredActiveScene = settings?.activeScene ?? null;
  Object.assign(world.camera, isUsableCamera(settings?.camera) ? settings.camera : identityAffine());
  // Zero is finite, so a stored black is kept and not mistaken for a missing background.
  if (settings && Number.isFinite(settings.background)) world.background = settings.background as number;
  else world.background = readCanvasColour() ?? world.background;
}

/** The colour of the page's canvas, which a new project starts with. */
function readCanvasColour(): number | null {
  if (typeof document === "undefined") return null;
  const probe = document.createElement("canvas").getContext("2d");
  const colour = getComputedStyle(document.documentElement).getPropertyValue("--color-canvas").trim();
  if (!probe || !colour) return null;
  // The canvas turns an opaque CSS colour into # and six hex digits, whatever notation it was
  // written in: white reads back as #ffffff and becomes 16777215.
  probe.fillStyle = colour;
  return Number.parseInt(probe.fillStyle.slice(1), 16);
}
