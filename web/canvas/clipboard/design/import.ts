/*
 * Takes a design payload through to selected layers on the canvas and tells the person how it
 * went. Fonts are resolved first, because they decide which pictures are needed and how texts are
 * built; then the pictures are imported and the records are built in memory. Only after that is
 * the document's layer tree changed, in one history transaction. `velkPasteFigma` wraps the whole
 * path and turns whatever it throws into a notice.
 */
import { findFreeSpot } from "@canvas/tools";
import {
  createCopier,
  panToReveal,
  pushSelectionRestore,
  selectCopies,
  selectedContainer,
} from "@document/clips";
import { canvasPointToWorld } from "@document/commands";
import { holdGroups, settleSubtree } from "@document/transforms";
import {
  type EditorWorld,
  isLive,
  notifySelectionChanged,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import type { Point } from "@document/world/geometry";
import { notices } from "@ground/page";
import { buildDesignRoots, type DesignRoot } from "./builder";
import { listMissingFontFeatures, resolveDesignFonts } from "./fonts";
import type { DesignClipboardPayload } from "./nodes";
import { importDesignPictures, listUsedDesignPictures } from "./pictures";

const FALLBACK_FAMILY = "Inter";
const FRAME_GAP = 200;
const MOST_LISTED = 3;
const MOST_NOTES = 4;

/**
 * Adds a plain "s" for any count but one, 0 included, so it suits only words with that plural.
 */
const countOf = (count: number, word: string) => `${count} ${word}${count === 1 ? "" : "s"}`;
/**
 * Four names come out as the first three, followed by "…".
 */
const firstOf = (names: readonly string[]) =>
  names.slice(0, MOST_LISTED).join(", ") + (names.length > MOST_LISTED ? "…" : "");

type Built = ReturnType<typeof buildDesignRoots>;

/**
 * A list of none or one, so callers can spread it or take its first entry with a default.
 */
const noteOnFailed = ({ failed }: Built): string[] =>
  failed.length ? [`${countOf(failed.length, "layer")} couldn’t be imported (${firstOf(failed)}).`] : [];

/**
 * The order is a ranking, since the caller keeps only the first few notes: lost fonts come first
 * and missing features last.
 */
function notesOf(built: Built, features: readonly string[]): string[] {
  const notes: string[] = [];
  const outlined = [...built.outlinedFonts];
  if (outlined.length) {
    const [are, texts] =
      outlined.length === 1 ? ["isn’t", "that text arrives"] : ["aren’t", "those texts arrive"];
    notes.push(`${firstOf(outlined)} ${are} available here, so ${texts} as outlines.`);
  }
  const substituted = [...built.substitutedFonts];
  if (substituted.length) {
    const [are, texts] =
      substituted.length === 1 ? ["isn’t", "that text uses"] : ["aren’t", "those texts use"];
    notes.push(
      `${firstOf(substituted)} ${are} available here and came without outlines, so ${texts} ${FALLBACK_FAMILY} instead.`,
    );
  }
  notes.push(...noteOnFailed(built));
  const missing = built.missingImages.size;
  if (missing) notes.push(`${countOf(missing, "picture")} could not be loaded.`);
  if (features.length) {
    const those = features.length === 1 ? "that feature doesn’t" : "those features don’t";
    notes.push(`${firstOf(features)}, so ${those} show.`);
  }
  return notes;
}

/**
 * Needs at least one root, as the smallest of nothing is Infinity. Roots at x 700 and 750, both
 * 100 wide, give x 700 and w 150.
 */
function boundsOf(roots: readonly DesignRoot[]) {
  const x = Math.min(...roots.map((root) => root.x));
  const y = Math.min(...roots.map((root) => root.y));
  const w = Math.max(...roots.map((root) => root.x + root.w)) - x;
  const h = Math.max(...roots.map((root) => root.y + root.h)) - y;
  return { x, y, w, h };
}

/** Where the top left corner of all pasted layers goes. */
function cornerFor(
  world: EditorWorld,
  w: number,
  h: number,
  scenes: boolean,
  container: number | null,
): Point {
  const { canvas } = world;
  const { Computed, Size } = world.components;
  // All three cases give a middle point: a free spot for scenes, the centre of the view when there
  // is no container, or else the centre of the container. Computed sizes are preferred, then set
  // ones, then the size of the paste itself.
  const middle = scenes
    ? findFreeSpot(world, w, h, FRAME_GAP)
    : container === null
      ? canvasPointToWorld(world, { x: (canvas?.width ?? 0) / 2, y: (canvas?.height ?? 0) / 2 })
      : {
          // A group's box begins where its first layer does.
          x:
            (Computed.originX[container] ?? 0) +
            (Computed.width[container] ?? Size.width[container] ?? w) / 2,
          y:
            (Computed.originY[container] ?? 0) +
            (Computed.height[container] ?? Size.height[container] ?? h) / 2,
        };
  return { x: middle.x - w / 2, y: middle.y - h / 2 };
}

/** The frame that one looks at takes what no selected one does, as with all pastes. */
function openScene(world: EditorWorld): number | null {
  const { scene } = world.selection;
  // The selection may still name a scene that has been deleted, so it is checked before use.
  return scene !== null && isLive(world, scene) ? scene : null;
}

/** Inserts the built layers as one undo step; the new layers. */
function insertRoots(world: EditorWorld, roots: readonly DesignRoot[]): number[] {
  const bounds = boundsOf(roots);
  const scenes = roots.some(({ scene }) => scene);
  // One scene among the roots is enough to keep all of them out of any container.
  const container = scenes ? null : (selectedContainer(world) ?? openScene(world));
  const corner = cornerFor(world, bounds.w, bounds.h, scenes, container);
  const { Position } = world.components;
  // Called before the layers arrive; the function it answers runs once all of them are in place.
  const settleGroups = container === null ? () => {} : holdGroups(world, stackingOrderOf(world, container));
  const layers = world.history.transaction(`Paste from Figma (${countOf(roots.length, "layer")})`, () => {
    // Has to come first, while the old selection still stands; `selectCopies` replaces it further
    // down.
    pushSelectionRestore(world);
    const copier = createCopier(world);
    const created = roots.flatMap(({ root, records }) => {
      const copies = copier.insert([{ projectId: "", root, records }], () => container);
      // A root that gave no copy is skipped, so the success notice counts layers that really
      // exist.
      const layer = copies.get(root);
      if (layer === undefined) return [];
      // Each root moves by the same offset, which keeps their distances: x 750 with bounds at 700
      // and the corner at 165 gives 215. The results are rounded to whole numbers.
      setComponent(world, layer, Position, {
        x: Math.round((Position.x[layer] ?? 0) + corner.x - bounds.x),
        y: Math.round((Position.y[layer] ?? 0) + corner.y - bounds.y),
      });
      settleSubtree(world, layer);
      return layer;
    });
    settleGroups();
    selectCopies(world, created);
    return created;
  });
  notifySelectionChanged(world);
  world.rebuildTimelineIndex();
  // Scenes may land far from what is on screen; other layers go to the middle of the view or into
  // a container, and the view stays put.
  if (scenes) panToReveal(world, [{ ...corner, width: bounds.w, height: bounds.h }]);
  return layers;
}

/** Brings layers from a design tool into the project, with their fonts and pictures. */
export async function importDesignPaste(world: EditorWorld, payload: DesignClipboardPayload): Promise<void> {
  if (Object.keys(payload.images).length) notices.info("Bringing your Figma layers in…");
  const families = await resolveDesignFonts(world, payload);
  const fontAvailable = (family: string) => families.has(family);
  const assets = await importDesignPictures(world, payload, listUsedDesignPictures(payload, fontAvailable));
  const built = buildDesignRoots(payload, { assets, fontAvailable, fallbackFamily: FALLBACK_FAMILY });
  const { roots } = built;
  // Leaves before the history is touched, so there is no empty undo step.
  if (!roots.length) {
    const [failed = "The copied layers could not be rebuilt here."] = noteOnFailed(built);
    notices.info("Nothing to paste from Figma", failed);
    return;
  }
  // These notes are extra: if the check fails, the paste goes on without them.
  const features = await listMissingFontFeatures(payload, fontAvailable).catch(() => []);
  // The last wait before the insertion. From here to the end of `insertRoots` nothing is awaited,
  // so no other edit can slip in between.
  await world.history.whenFree();
  const layers = insertRoots(world, roots);
  // With at least one scene the title counts scenes, otherwise layers.
  const frames = roots.filter(({ scene }) => scene).length;
  notices.success(
    `Pasted ${frames ? countOf(frames, "frame") : countOf(layers.length, "layer")} from Figma`,
    [...notesOf(built, features), ...payload.notes].slice(0, MOST_NOTES).join(" "),
  );
}

/** As `importDesignPaste`, telling the person of whatever fails. */
export async function velkPasteFigma(
  world: EditorWorld,
  payload: DesignClipboardPayload | Promise<DesignClipboardPayload>,
): Promise<void> {
  try {
    // The payload is awaited inside the `try`, so a clipboard that can't be read is told of in the
    // same way as a failed import.
    await importDesignPaste(world, await payload);
  } catch (error) {
    console.warn("[velk] figma paste failed", error);
    notices.error("Couldn’t paste from Figma", notices.explain(error));
  }
}
