import { settleEdits } from "@canvas/gestures";
import { parentToLocalPoint, zoomToFitFrame } from "@document/camera";
import { centredBox, getEntityPixelSize } from "@document/commands";
import { readMatrix } from "@document/transforms";
import { type EditorWorld, hasEntities, selectEntitiesOnly, setComponent } from "@document/world/core";
import { applyAffine, type Point } from "@document/world/geometry";
import { type DropPlace, registerDropTaker } from "@editor/canvas/drops";
import { readDroppedMedia, reportImportFailure } from "@editor/dropped-media";
import { clamp } from "@ground/basics";
import { notices } from "@ground/page";
import { placeAssetsAsLayers } from "@picture/media/import";
import {
  addMediaToTemplate,
  addTemplateLayer,
  DEFAULT_TEMPLATE_SIZE,
  isSlotMedia,
  isTemplateFull,
  mountTemplatePreset,
  nestFrame,
  replaceTemplateMedia,
  shownTemplate,
  templateInSlot,
} from "@templates/programs";
import { isTypeReel, resizeTypeReel } from "@templates/reels/resize";
import { TEMPLATE_DRAG_TYPE } from "../drag-type";
import { cardUnder, type SeenCard } from "./cards";
import { onScreen, templateAt } from "./template-at";

/** The point nearest to another around which a box lies wholly in a frame, or in its middle where it is too large. */
function seenCentre(
  world: EditorWorld,
  frame: number,
  box: { width: number; height: number },
  point: Point,
): Point {
  const room = getEntityPixelSize(world, frame);
  const { x, y } = parentToLocalPoint(world, frame, point.x, point.y);
  const within = (middle: number, side: number, limit: number) =>
    side < limit ? clamp(middle, side / 2, limit - side / 2) : limit / 2;
  return applyAffine(
    readMatrix(world.components.LocalTransform, frame),
    within(x, box.width, room.width),
    within(y, box.height, room.height),
  );
}

/** Type fits into any shape: it lies over the whole frame, so that nothing of that one is left over beside it. */
function coverFrame(world: EditorWorld, reel: number, frame: number): void {
  const { Position } = world.components;
  world.history.transaction("Resize frame", () => {
    resizeTypeReel(world, reel, getEntityPixelSize(world, frame));
    setComponent(world, reel, Position, { x: Position.x[frame] ?? 0, y: Position.y[frame] ?? 0 });
  });
}

/** Places a template where it was let go: as a layer of the frame there, else as a frame of its own. */
async function dropTemplateOnCanvas(
  world: EditorWorld,
  key: string,
  { point, scene, startFrame }: DropPlace,
): Promise<void> {
  // The panel that templates are dragged from has loaded it.
  const [{ catalogueEntry, loadPreset }, { firstPicturesFor }] = await Promise.all([
    import("@templates/catalogue"),
    import("@templates/catalogue/first-pictures"),
  ]);
  const entry = catalogueEntry(key);
  if (!entry) return;
  const isFirst = !hasEntities(world);
  if (entry.frame) {
    const centre = scene === null ? point : seenCentre(world, scene, entry.frame, point);
    const frame = await entry.frame.place(world, centre);
    if (frame === null) return;
    if (scene !== null) {
      const step = world.history.newestSerial;
      if (isTypeReel(world, frame)) coverFrame(world, frame, scene);
      nestFrame(world, frame, scene, startFrame);
      world.history.velkFoldInto(step);
    } else if (isFirst) zoomToFitFrame(world, frame);
    return;
  }
  const { family } = entry;
  const preset = await loadPreset(entry);
  const images = firstPicturesFor(world, family, preset.params);
  if (scene === null) {
    const { size, position } = centredBox(preset.frame ?? DEFAULT_TEMPLATE_SIZE, point);
    const frame = await mountTemplatePreset(world, family, preset, { images, size, position });
    if (isFirst) zoomToFitFrame(world, frame);
    return;
  }
  const inFrame = parentToLocalPoint(world, scene, point.x, point.y);
  await addTemplateLayer(world, scene, family, preset, {
    ...centredBox(preset.stage?.layer ?? preset.frame ?? DEFAULT_TEMPLATE_SIZE, inFrame),
    images,
    isWhollySeen: true,
    startFrames: startFrame,
  });
}

const explain = (error: unknown) => notices.error("Couldn’t place the template", notices.explain(error));

registerDropTaker({
  type: TEMPLATE_DRAG_TYPE,
  drop(world, data, place) {
    const key = data.getData(TEMPLATE_DRAG_TYPE);
    if (!key) return false;
    settleEdits(world);
    world.canvas?.focus({ preventScroll: true });
    void dropTemplateOnCanvas(world, key, place).catch(explain);
    return true;
  },
});

/** The template that shows as a card of another one. */
const templateOnCard = (world: EditorWorld, host: number, card: SeenCard) =>
  templateInSlot(world, shownTemplate(world, host)?.images[card.image]);

/** Puts media where a card of a template lies. */
function replaceCard(world: EditorWorld, host: number, card: SeenCard, ids: string[]): void {
  const inner = templateOnCard(world, host, card);
  if (inner === null) replaceTemplateMedia(world, host, card.image, ids);
  else if (!replaceTemplateMedia(world, inner, 0, ids)) addMediaToTemplate(world, inner, ids);
}

/** Photos and films that are let go over a template go into its slots, anything else into its frame. */
async function dropMedia(world: EditorWorld, data: DataTransfer, host: number, place: DropPlace) {
  const { scene, point, onCanvas } = place;
  // Where it was let go: until it is imported, the template may have moved on.
  const card = cardUnder(world, host, onScreen(world, onCanvas));
  const pictureThere = () => card && shownTemplate(world, host)?.images[card.image];
  const meant = pictureThere();
  const assets = await readDroppedMedia(world, data, scene);
  // A drag that is cancelled would take them back.
  await world.history.whenFree();
  const isShown = ({ id }: { id: string }) => isSlotMedia(world, id);
  const ids = assets.filter(isShown).map(({ id }) => id);
  // Somebody may have removed or moved the picture that they were meant to replace.
  if (ids.length && card && pictureThere() === meant) replaceCard(world, host, card, ids);
  else if (ids.length) addMediaToTemplate(world, host, ids);
  const others = assets.filter((asset) => !isShown(asset));
  if (scene !== null && others.length) await placeAssetsAsLayers(world, others, point, scene);
}

const templateDropLabel = (world: EditorWorld, host: number): string =>
  isTemplateFull(world, host)
    ? "Replace screen"
    : `Add to ${world.components.Name[host]?.trim() || "template"}`;

registerDropTaker({
  targetAt(world, data, place) {
    const layer = data.types.includes(TEMPLATE_DRAG_TYPE) ? null : templateAt(world, place);
    if (layer === null) return null;
    const card = cardUnder(world, layer, onScreen(world, place.onCanvas));
    const { Name } = world.components;
    if (card) {
      const inner = templateOnCard(world, layer, card);
      const own = card.isFree ? "Add picture" : `Replace picture ${card.slot + 1}`;
      const label = inner === null ? own : `Add to ${Name[inner]}`;
      return { layer, label, part: card.corners };
    }
    return { layer, label: templateDropLabel(world, layer) };
  },
  drop(world, data, place) {
    const host = templateAt(world, place);
    if (host === null) return false;
    selectEntitiesOnly(world, [host]);
    void dropMedia(world, data, host, place).catch(reportImportFailure);
    return true;
  },
});
