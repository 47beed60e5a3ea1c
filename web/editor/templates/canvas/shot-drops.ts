/*
 * Decides what becomes of templates when a drag on the canvas ends, and registers this with the
 * canvas gestures as soon as it is imported. The press notes the sizes of the home frames, pins
 * and lifts shape the drag, and dropDraggedShots then goes through the selection. A lone template
 * frame moves into the frame under it, while template layers and groups with templates that have
 * lost their parent get frames of their own. Refusals leave things in place and are told in a
 * notice or the console. The changes are folded into the undo step of the drag.
 */
import {
  registerDrop,
  registerInnerDrag,
  registerLift,
  registerPickAsParent,
  registerPin,
  scenesUnderPointer,
} from "@canvas/gestures";
import { entityDisplayName, getEntityPixelSize, type PixelSize } from "@document/commands";
import {
  ancestorsOf,
  type EditorWorld,
  hasComponent,
  parentOf,
  rootOf,
  selectedLayers,
  stackingOrderOf,
} from "@document/world/core";
import { isTemplateLayer, templates } from "@document/world/templates";
import { notices } from "@ground/page";
import {
  findTemplateMountsInSubtree,
  isFilmSound,
  moveGroupOfShotsToOwnFrame,
  moveShotOutOfFrame,
  moveTemplateIntoFrame,
  placementOf,
  reaches,
} from "@templates/programs";

/**
 * A template that is dropped on a frame becomes one of its layers, and one that is dragged out of it a frame of its
 * own: only frames have clocks.
 */

const isTemplateFrame = (world: EditorWorld, eid: number) =>
  parentOf(world, eid) === null && templates.hostKind(world, eid) === "scene";

/**
 * Refusals start in lower case because they follow a prefix in the console; the notice raises the
 * first letter.
 */
const OVERLAPPING =
  "the release point is inside more than one frame, and nothing orders frames for hit-testing, so which one you meant cannot be known. The move was refused and the template left where it is — move the frames apart, or drop onto a part of the destination that no other frame covers.";
/**
 * Goes to the console only, without a notice, since moving several frames over another is also a
 * way to arrange them.
 */
const SEVERAL =
  "a template frame was dropped onto a frame as part of a multiple selection — moving it in would leave the rest of the selection behind, so nothing was moved. Drag the template on its own.";

const SHOWN =
  "the template shows this frame, which would then show itself. The template was left where it is.";

/** Why a frame can't become a layer of another one; null when it can. */
function checkFrameCanBecomeShot(world: EditorWorld, frame: number): string | null {
  const name = entityDisplayName(world, frame);
  // A single mount in the subtree is enough to refuse, also one inside a group, so this comes
  // before the look at the direct layers.
  if (findTemplateMountsInSubtree(world, frame).length)
    return `"${name}" is itself a reel — it carries shots of its own, and a shot cannot hold shots. The move was refused and the frame left on the canvas rather than flattening the sequence.`;
  // The surface that the template draws on is itself among the layers of the frame. It is skipped
  // below, as is film sound, so that neither is judged as an overlay.
  const surface = templates.getTemplateDrawingSurface(world, frame);
  for (const layer of stackingOrderOf(world, frame)) {
    const child = entityDisplayName(world, layer);
    if (layer === surface || isFilmSound(world, layer)) continue;
    if (hasComponent(world, layer, world.components.Scene))
      return `"${name}" carries "${child}", which is a frame with a clock of its own — a shot cannot hold one. The move was refused and everything left where it was.`;
    // Only "middle" and "back" are refused; a layer with another placement may ride along. The
    // first layer in stacking order that doesn't fit gives the reason.
    const placement = placementOf(world, layer);
    if (placement === "middle")
      return `"${name}" carries "${child}" in the MIDDLE slot. A middle overlay renders inside a frame’s 3D scene, and a shot has no scene to put it in — carried across it would render nowhere. The move was refused; set the layer’s Placement to Front first if you want it to ride.`;
    if (placement === "back")
      return `"${name}" carries "${child}" BEHIND its template. A shot draws its template first and its layers on top, so a Back layer cannot keep its stacking — the move was refused rather than silently bringing it to the front. Set its Placement to Front first if you want it to ride.`;
  }
  return null;
}

/**
 * Expects at least one scene, which the caller checks.
 */
function velkTemplateFrameDrop(world: EditorWorld, frame: number, scenes: readonly number[]): void {
  // The first reason wins, and the order matters: scenes[0] is the clear destination only once a
  // second scene is ruled out. With scenes [4, 9] the overlap is reported and reaches is never
  // asked.
  const refusal =
    (scenes.length > 1 && OVERLAPPING) ||
    (reaches(world, frame, scenes[0]) && SHOWN) ||
    checkFrameCanBecomeShot(world, frame);
  if (!refusal) {
    moveTemplateIntoFrame(world, frame, scenes[0]);
    return;
  }
  console.warn(`[velk] ${refusal}`);
  notices.info("The template stays a frame of its own", refusal[0].toUpperCase() + refusal.slice(1));
}

/** The sizes of the frames in which the dragged groups lay. */
const homeSizes = new Map<number, PixelSize>();
// Sizes are taken at the press because a group that was dragged out has no parent at the drop, so
// its frame could no longer be found from it.
registerInnerDrag({
  press(world) {
    // Entries of an earlier drag must not pass for homes in this one.
    homeSizes.clear();
    for (const eid of selectedLayers(world)) {
      // The last ancestor is the outermost one. An item that already stands on the canvas has none
      // and gets no entry, which later keeps a loose group from being turned into a frame.
      const home = ancestorsOf(world, eid).at(-1);
      if (home !== undefined) homeSizes.set(eid, getEntityPixelSize(world, home));
    }
  },
  drag: () => false,
});

/**
 * True for the layer that a template frame draws on, which stands for the frame and is not to be
 * handled apart from it.
 */
const isSurfaceUnderMount = (world: EditorWorld, layer: number, parent: number | null) =>
  parent !== null && templates.getTemplateDrawingSurface(world, parent) === layer;
// Whoever takes hold of a template means the frame that it fills.
registerPickAsParent(isSurfaceUnderMount);
registerPin((world, eid) => isSurfaceUnderMount(world, eid, parentOf(world, eid)));

// Each would become a frame of its own, in the same place as the others.
const isOneOfSeveral = (world: EditorWorld, eid: number) =>
  isTemplateLayer(world, eid) &&
  parentOf(world, eid) !== null &&
  selectedLayers(world).filter((layer) => isTemplateLayer(world, layer)).length > 1;
registerPin(isOneOfSeveral);

/** The frame that a dragged template would become a layer of, if it were let go now. */
export function frameUnderMove(world: EditorWorld): number | null {
  // Gives an answer only while exactly one template frame is being moved; a second selected layer
  // makes it null.
  if (world.hudMode !== "moving") return null;
  const [eid, ...others] = selectedLayers(world);
  if (eid === undefined || others.length || !isTemplateFrame(world, eid)) return null;
  const { clientX: x, clientY: y } = world.pointer;
  return scenesUnderPointer(world, { x, y })[0] ?? null;
}

// It is seen where it would lie in the other frame.
registerLift((world, eid) => isTemplateFrame(world, eid) && selectedLayers(world).length === 1);

function dropDraggedShots(world: EditorWorld, scenes: readonly number[]): void {
  const { history } = world;
  // Read before the loop, while the drag is still on top of the undo stack, since the moves below
  // may add steps of their own. Its serial tells at the end what to fold them into.
  const [drag] = history.velkUndoTop(1);
  const selected = selectedLayers(world);
  for (const eid of selected) {
    const [scene] = scenes;
    // These layers were pinned, so they still have their parent although they were let go outside
    // their frame. One notice speaks for all of them, hence the break.
    if (isOneOfSeveral(world, eid) && !scenes.includes(rootOf(world, eid))) {
      notices.info("The templates stay in their frame", "Drag one at a time to make a frame of it.");
      break;
    }
    // Concerns layers let go over a frame other than their own. Template frames are left out
    // because velkTemplateFrameDrop makes the same check through reaches.
    const isElsewhere = scene !== undefined && rootOf(world, eid) !== scene && !isTemplateFrame(world, eid);
    if (isElsewhere && templates.wouldShowItself(world, eid, scene)) {
      notices.info("The template stays where it is", SHOWN[0].toUpperCase() + SHOWN.slice(1));
      continue;
    }
    // What still has a parent already lies in a frame and needs nothing more. Everything below
    // deals with items that stand on the canvas itself.
    if (parentOf(world, eid) !== null) continue;
    const home = homeSizes.get(eid);
    if (isTemplateFrame(world, eid)) {
      // Whoever moves several frames arranges them.
      if (scenes.length && selected.length === 1) velkTemplateFrameDrop(world, eid, scenes);
      else if (scenes.length) console.warn(`[velk] ${SEVERAL}`);
    } else if (isTemplateLayer(world, eid)) moveShotOutOfFrame(world, eid);
    else if (
      home &&
      hasComponent(world, eid, world.components.Group) &&
      findTemplateMountsInSubtree(world, eid).length
    )
      moveGroupOfShotsToOwnFrame(world, eid, home);
  }
  // One undo takes back the whole drag.
  if (drag && ["Transform", "Duplicate"].includes(drag.label)) history.velkFoldInto(drag.serial);
}
registerDrop(dropDraggedShots);
