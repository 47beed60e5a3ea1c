/*
 * Implements the commands by which the command line lists, searches, draws, exports and changes
 * the nodes of the open project. Each handler gets input that `procedure` has already checked,
 * waits for the open world or engine, and mostly answers with short summaries or the deeper
 * records of `describeNode`. Ids from outside pass through `requireNode` or a similar check in
 * most handlers before they are used. Deleting and duplicating also wait until the history is
 * free. `mountProgram` and `describeContext` stand outside the table as procedures of their own.
 */
import { createImageEncoder } from "@canvas/offline";
import { duplicateSelection } from "@document/clips";
import { afterTemplateClones, deleteLayers } from "@document/commands";
import { workAreaOf } from "@document/world/animation";
import {
  activateScene,
  ChildOf,
  childrenInOrder,
  deleteEntity,
  type EditorWorld,
  entitySubtree,
  hasComponent,
  isLayer,
  isLive,
  noneOf,
  queryEntities,
  sceneOf,
  selectEntitiesOnly,
  selectedLayers,
  stackingOrderOf,
} from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { exportConfigFor, runExport } from "@export/controller";
import { EXPORT_FORMATS } from "@export/formats";
import { configForDevice, type ExportConfig } from "@export/settings";
import { NativeFileTarget } from "@export/targets";
import {
  chooseContactSheetGrid,
  drawContactSheet,
  splitIntoSheets,
} from "@picture/media/analysis/contact-sheet";
import { insertProgramNodes, type NodePatch, patchProgramNodes } from "@templates/elements";
import * as z from "zod";
import { childListOf, describeEntity, nodeKindOf } from "./describe-node";
import { listOf, openEngine, openWorld, type Procedure, procedure, text } from "./procedure";

const CAPTURE_LINES = 720;
const LEAST_CELL_LINES = 90;

/**
 * Returns the id it was given, so a check can stand inside an expression. Deleted nodes count as
 * absent.
 */
function requireNode(world: EditorWorld, id: number): number {
  if (!isLive(world, id)) throw new Error(`There is no node ${id}.`);
  return id;
}

/**
 * Entities at the top without a `Geometry` are left out, so callers see only what has a place on
 * the canvas.
 */
const rootsOf = (world: EditorWorld): number[] =>
  stackingOrderOf(world, null).filter((eid) => hasComponent(world, eid, world.components.Geometry));

/**
 * The lists have the names that `childListOf` gives, such as `paints` or `children`. They are
 * typed as unknown because `components` shares the index signature, so readers must cast them.
 */
export interface NodeRecord {
  id: number;
  name: string;
  type: string;
  description: string;
  [list: string]: unknown;
}

/** What is stored of a node besides its place, for the `components` of an element that is to be the same. */
function storedComponents(world: EditorWorld, node: number): object {
  // Drops the identity and the place of the node. A rebuilt node gets its parent from where it is
  // inserted, and the old ids belong to the original.
  const {
    id: _,
    velkEntityId: _id,
    ChildOf: _parent,
    ItemIndex: _place,
    ...row
  } = serializeEntityRow(world, node);
  return row;
}

/** A node with those in it, so many levels deep. */
export function describeNode(world: EditorWorld, eid: number, levels: number, isWhole = false): NodeRecord {
  const { Deleted, Name } = world.components;
  const lists: Record<string, NodeRecord[]> = {};
  // Each step down takes one level off. At 0 the node is told without any lists, and with infinity
  // the whole tree is walked.
  if (levels > 0)
    for (const child of childrenInOrder(world, eid, [noneOf(Deleted), ChildOf(eid)])) {
      // A child for which there is no list is skipped together with everything below it. Within a
      // list the children keep their order.
      const list = childListOf(world, child);
      if (list) (lists[list] ??= []).push(describeNode(world, child, levels - 1, isWhole));
    }
  return {
    id: eid,
    name: Name[eid] ?? "",
    type: nodeKindOf(world, eid),
    description: describeEntity(world, eid),
    ...(isWhole && { components: storedComponents(world, eid) }),
    ...lists,
  };
}

/** The entity and all below it that the person hasn't deleted. */
const liveNodes = (world: EditorWorld, eid: number) =>
  entitySubtree(world, eid).filter((one) => isLive(world, one));

const summary = (world: EditorWorld, eid: number) => ({
  id: eid,
  name: world.components.Name[eid] ?? "",
  type: nodeKindOf(world, eid),
});

/**
 * Encodes the wanted frames of a node, either as single pictures or drawn together on contact
 * sheets. The sheets are planned before rendering, because their cells decide how large the
 * pictures need to be.
 */
async function captureNode(
  world: EditorWorld,
  eid: number,
  frames: number[],
  { combine, perSheet }: { combine: boolean; perSheet?: number },
): Promise<object[]> {
  // Only a node with its own `Playback` can be put at a given frame. For others the error names
  // the scene to capture, if they are in one.
  if (!hasComponent(world, eid, world.components.Playback)) {
    const scene = sceneOf(world, eid);
    const hint = scene === null ? "" : ` Capture its scene (id ${scene}) instead.`;
    throw new Error(`Node ${eid} has no timeline clock and cannot be captured on its own.${hint}`);
  }
  const encoder = await createImageEncoder(world, { eid, frames, resolution: CAPTURE_LINES });
  const { width, height } = encoder.bounds;
  // Very flat nodes get cells of at least 90 lines, with the width scaled along: bounds of 400 by
  // 40 give a cell shape of 900 by 90.
  const lines = Math.max(height, LEAST_CELL_LINES);
  const size = { width: (lines * width) / height, height: lines };
  const sheets = splitIntoSheets(frames.length, perSheet).map((count) => ({
    count,
    grid: chooseContactSheetGrid(count, size),
  }));
  // One render serves all sheets, so it takes the tallest cell among them. This has to happen
  // before `render`. Single pictures keep the full capture resolution.
  if (combine) encoder.resize(Math.max(...sheets.map(({ grid }) => grid.cellHeight)));
  const result = await encoder.render();
  if (result.type === "canceled") throw new Error("Capture canceled");
  if (result.type === "error") throw result.error;
  const pictures = result.data.map(({ timecode, base64 }) => ({ timecode, base64 }));
  if (!combine) return pictures;
  const drawn: object[] = [];
  for (const { count, grid } of sheets) {
    // `splice` takes the pictures of this sheet off the front, so the sheets must be handled in
    // the order of their counts. With counts of 6 and 4, the first takes six of ten and leaves
    // four for the second.
    const shown = pictures.splice(0, count);
    const cells = await Promise.all(
      shown.map(async ({ timecode, base64 }) => ({
        image: await createImageBitmap(await (await fetch(`data:image/png;base64,${base64}`)).blob()),
        label: timecode,
      })),
    );
    // The set merges equal timecodes, so a sheet with one picture is labelled with one time and
    // not with a range from it to itself.
    const timecode = [...new Set([shown[0]!.timecode, shown.at(-1)!.timecode])].join("–");
    drawn.push({ timecode, base64: await drawContactSheet(cells, grid) });
    // Bitmaps hold memory until they are closed, and they may be closed only once the sheet is
    // drawn.
    for (const { image } of cells) image.close();
  }
  return drawn;
}

/** The export of a scene as it would be from the menu, to a path, with other settings where some are given. */
async function renderSceneToFile(id: number | undefined, output: string, given: ExportConfig) {
  const engine = await openEngine();
  const { world } = engine;
  // The active scene stands in only when no id is given; an id of 0 is still taken as an id.
  const scene = id ?? world.selection.scene;
  if (scene === null) throw new Error("No active scene. Provide a scene id, or open a scene first.");
  if (!isLive(world, scene) || !hasComponent(world, scene, world.components.Scene))
    throw new Error(`Node ${scene} is not a scene.`);
  // Looks at the last part of the path alone: "film.MP4" gives "mp4", while "/a.b/film" has no
  // ending.
  const ending = /\.([^./\\]+)$/.exec(output)?.[1]?.toLowerCase();
  const named = EXPORT_FORMATS.find((format) => format === ending);
  // A name without an ending is accepted, and the format then comes from the config or the usual
  // settings.
  if (ending !== undefined && !named)
    throw new Error(`No film is a .${ending}: end the name with .${EXPORT_FORMATS.join(", .")}.`);
  if (named && given.format && given.format !== named)
    throw new Error(`The name ends with .${named}, the config asks for ${given.format}.`);
  const { width, height } = world.components.Computed;
  // The format from the name goes in before the settings are fitted to the device, so they are
  // fitted to the format that will be written.
  const usual = await configForDevice(
    { ...exportConfigFor(world, scene), ...(named && { format: named }) },
    width[scene] ?? 0,
    height[scene] ?? 0,
  );
  // `video` and `audio` are merged one level deeper. Otherwise a config with a single video
  // setting would throw away all the other usual ones.
  const config: ExportConfig = {
    ...usual,
    ...given,
    video: { ...usual.video, ...given.video },
    audio: { ...usual.audio, ...given.audio },
  };
  const target = new NativeFileTarget(output, { atomic: true });
  try {
    const result = await runExport(engine, { scene, target, config });
    if (result.type === "canceled") throw new Error("Export canceled");
    if (result.type === "error") throw result.error;
    // The file is finished only after a successful export. A canceled or failed one throws before
    // this and ends in the `catch`.
    await target.finish();
  } catch (error) {
    // An error while clearing up is swallowed so that the caller hears the one that stopped the
    // export.
    await target.dispose().catch(() => {});
    throw error;
  }
  return { path: output };
}

const id = z.number();

export const nodeProcedures: Record<string, Procedure> = {
  "node.list": procedure({ parentId: id.optional() }, async ({ parentId }) => {
    const world = await openWorld();
    const parent = parentId === undefined ? null : requireNode(world, parentId);
    // Without a parent the roots are listed. With one, its children come in stacking order,
    // without the filter for `Geometry`.
    return (parent === null ? rootsOf(world) : stackingOrderOf(world, parent)).map((eid) =>
      summary(world, eid),
    );
  }),
  "node.tree": procedure(
    { id: id.optional(), depth: z.number().optional(), components: z.boolean().optional() },
    async ({ id, depth = Number.POSITIVE_INFINITY, components }) => {
      const world = await openWorld();
      const roots = id === undefined ? rootsOf(world) : [requireNode(world, id)];
      return roots.map((eid) => describeNode(world, eid, depth, components));
    },
  ),
  "node.grep": procedure(
    {
      pattern: text,
      ignoreCase: z.boolean().optional(),
      id: id.optional(),
      types: listOf(text).optional(),
      components: listOf(text).optional(),
    },
    async ({ pattern, ignoreCase, id, types = [], components = [] }) => {
      const world = await openWorld();
      // There is no `g` flag, so `test` keeps no position between values and each one is searched
      // from its start. A malformed pattern throws here.
      const wanted = new RegExp(pattern, ignoreCase ? "i" : "");
      const roots = id === undefined ? rootsOf(world) : [requireNode(world, id)];
      return roots
        .flatMap((root) => liveNodes(world, root))
        .filter((eid) => !types.length || types.includes(nodeKindOf(world, eid)))
        .map((eid) => {
          // Searches each component as text: strings as they are, everything else as JSON. Both
          // ids are left out, since a pattern with a digit would match nearly every node through
          // them.
          const matches = Object.entries(serializeEntityRow(world, eid))
            .filter(([name]) => name !== "id" && name !== "eid")
            .filter(([name]) => !components.length || components.includes(name))
            .map(([component, value]) => ({
              component,
              value: typeof value === "string" ? value : (JSON.stringify(value) ?? ""),
            }))
            .filter(({ value }) => wanted.test(value));
          return { ...summary(world, eid), matches };
        })
        .filter(({ matches }) => matches.length > 0);
    },
  ),
  "node.capture": procedure(
    {
      id,
      frames: listOf(z.number()).optional(),
      combine: z.boolean().optional(),
      perSheet: z.number().int().positive().optional(),
    },
    async ({ id, frames = [], combine = true, perSheet }) => {
      const world = await openWorld();
      // An empty list of frames counts as none given, and frame 0 is captured.
      return captureNode(world, requireNode(world, id), frames.length ? frames : [0], { combine, perSheet });
    },
  ),
  "node.render": procedure(
    { id: id.optional(), output: text, config: z.looseObject({}).optional() },
    ({ id, output, config }) => renderSceneToFile(id, output, (config ?? {}) as ExportConfig),
  ),
  "node.insert": procedure(
    { code: text, parentId: id, index: z.number().int().min(0).optional() },
    async (input) => (await insertProgramNodes(await openWorld(), input)).map((eid) => ({ id: eid })),
  ),
  "node.patch": procedure({ patches: listOf(z.looseObject({ id })) }, async ({ patches }) =>
    patchProgramNodes(await openWorld(), patches as NodePatch[]),
  ),
  "node.delete": procedure({ ids: listOf(id) }, async ({ ids }) => {
    const world = await openWorld();
    // Summaries are taken while the nodes still exist. One unknown id throws here, before anything
    // is deleted.
    const deleted = ids.map((one) => summary(world, requireNode(world, one)));
    await world.history.whenFree();
    // Layers go through `deleteLayers` first, then every id, layers included, through
    // `deleteEntity`. One transaction holds it all together.
    world.history.transaction("Delete layers", () => {
      deleteLayers(
        world,
        ids.filter((one) => isLayer(world, one)),
      );
      for (const one of ids) deleteEntity(world, one);
    });
    return deleted;
  }),
  "node.duplicate": procedure({ ids: listOf(id) }, async ({ ids }) => {
    const world = await openWorld();
    // Checks that the nodes exist and are layers before the selection is touched. A paint or an
    // effect, for instance, has to be duplicated along with its layer.
    const part = ids.find((one) => !isLayer(world, requireNode(world, one)));
    if (part !== undefined)
      throw new Error(`Node ${part} is no layer: duplicate the one that it belongs to.`);
    await world.history.whenFree();
    // Duplication works on the selection, so this replaces what was selected before. The copies
    // are then read from the selection too.
    selectEntitiesOnly(world, ids);
    duplicateSelection(world);
    const copies = selectedLayers(world).map((eid) => summary(world, eid));
    // Answers only after `afterTemplateClones` has called back, with `resolve` as its callback.
    await new Promise<void>(afterTemplateClones);
    return copies;
  }),
  "selection.list": procedure({}, async () => {
    const world = await openWorld();
    return selectedLayers(world).map((eid) => summary(world, eid));
  }),
  "selection.set": procedure({ ids: listOf(id) }, async ({ ids }) => {
    const world = await openWorld();
    // The ids are checked while the argument is being built, so an unknown one leaves the
    // selection as it was.
    selectEntitiesOnly(
      world,
      ids.map((one) => requireNode(world, one)),
    );
    return ids.map((eid) => summary(world, eid));
  }),
  "selection.focus": procedure({}, async () => {
    (await openEngine()).camera.fitToSelection();
  }),
};

/**
 * Runs a program that makes scenes, and goes on. One with the key of a scene that is there takes its place.
 */
export const mountProgram: Procedure = procedure({ code: text }, async ({ code }) => {
  const { world, camera } = await openEngine();
  // Only the first node made is shown. A program that makes none leaves the active scene and the
  // camera alone.
  const [scene] = await insertProgramNodes(world, { code, isRunning: true });
  if (scene === undefined) return;
  activateScene(world, scene);
  camera.fitToActiveScene();
});

/** What is open, for whoever begins to work in it. */
export const describeContext: Procedure = procedure({}, async () => {
  const world = await openWorld();
  const { Computed, Deleted, Scene } = world.components;
  const { scene } = world.selection;
  const workarea = scene === null ? null : workAreaOf(world, scene);
  // Turns frames into seconds: 45 frames at a rate of 30 are 1.5. A missing bound counts as 0.
  const seconds = (frames: number | undefined) => (frames ?? 0) / world.frameRate;
  return {
    projectId: world.projectId,
    entityCount: queryEntities(world, [noneOf(Deleted)]).length,
    scenes: rootsOf(world).filter((eid) => hasComponent(world, eid, Scene)),
    activeSceneId: scene,
    currentFrame: scene === null ? 0 : (Computed.localTime[scene] ?? 0),
    workarea: workarea && { start: seconds(workarea.start), end: seconds(workarea.end) },
    fontFamilies: [...new Set(["Inter", ...world.fonts.map(({ family }) => family)])],
    selection: selectedLayers(world).map((eid) => summary(world, eid)),
  };
});
