/*
 * Lets the pictures of a selected template be picked, opened and outlined where they lie on the
 * canvas. The handlers are registered as the module loads: presses, double clicks and deselecting
 * write the slot selection, and the two HUD passes read it back while drawing. Both ways start
 * from listTemplateSurfaces, so a press hits the same corners that are outlined. The selection is
 * kept under the template's key and holds image numbers, which are not the slot numbers that the
 * badges show.
 */
import {
  registerDeselect,
  registerDoubleClick,
  registerInnerDrag,
  registerInnerPick,
} from "@canvas/gestures";
import { ACCENT, addQuad, type HudFrame, registerHudPass, roundPixels } from "@canvas/hud";
import type { GestureEvent } from "@canvas/input";
import { entityScreenQuad } from "@document/camera";
import { markActivity } from "@document/loop";
import type { EditorWorld } from "@document/world/core";
import { pointInQuad, type Quad } from "@document/world/geometry";
import {
  clearAllSlotSelections,
  getListHoveredSlot,
  getSelectedTemplateSlots,
  getSlotNumbersEnabled,
  openSlotAdjust,
  setCanvasHoveredSlot,
  setSelectedTemplateSlots,
  toggleSlotInSelection,
} from "../slots/picked-slots";
import { collectSlotBadges, drawBadge } from "./card-badges";
import { hitTestTemplateCards, isPlaying, listTemplateSurfaces, type SeenTemplate } from "./cards";

/** The pictures of a selected template are picked and opened where they are seen. */

const templateUnder = (
  world: EditorWorld,
  { clientX: x, clientY: y }: { clientX: number; clientY: number },
  templates = listTemplateSurfaces(world),
) => {
  // The last match in the list wins where templates overlap. One that is not selected is passed
  // over, so it does not block a selected one beneath it.
  const found = templates.findLast(
    ({ isSelected, layer }) => isSelected && pointInQuad(x, y, entityScreenQuad(world, layer)),
  );
  const card = found && hitTestTemplateCards(found, { x, y });
  // A free card counts as no card, but its template is still returned. Callers can thus tell a
  // press beside the pictures from one outside of the template.
  return found && { ...found, card: card?.isFree ? undefined : card };
};

const isAdditive = ({ shiftKey, metaKey, ctrlKey }: GestureEvent) => Boolean(shiftKey || metaKey || ctrlKey);

/**
 * A press on the template but on none of its pictures hands over null in place of an image number.
 * Other buttons, and presses outside the selected templates, leave the picks as they are.
 */
function pickCardAtPress(world: EditorWorld, event: GestureEvent): void {
  const template = event.button === 0 ? templateUnder(world, event) : undefined;
  if (!template) return;
  const { key, card } = template;
  const picked = getSelectedTemplateSlots(key);
  setSelectedTemplateSlots(key, toggleSlotInSelection(picked, card?.image ?? null, isAdditive(event)));
}
// The picks change on the press alone; moving on does nothing here.
registerInnerDrag({ press: pickCardAtPress, drag: () => false });

// With Shift one more picture is picked, and the template stays selected.
registerInnerPick((world, eid, event) => {
  // The entity asked about may be the template's host or the layer it is drawn on, so both are
  // accepted.
  const template = templateUnder(world, event);
  return template?.card !== undefined && [template.host, template.layer].includes(eid);
});

/**
 * The double-clicked picture replaces all earlier picks of its template before its adjustment
 * opens. The result is false where no picture was hit, and then nothing has changed.
 */
function pickCardSlotAt(world: EditorWorld, event: GestureEvent): boolean {
  const template = templateUnder(world, event);
  if (!template?.card) return false;
  const { key, card } = template;
  setSelectedTemplateSlots(key, new Set([card.image]));
  openSlotAdjust(key, card.image);
  return true;
}
registerDoubleClick((world, _eid, event) => pickCardSlotAt(world, event));

registerDeselect(clearAllSlotSelections);

/** Draws over a template, and nowhere beside it. */
function withinSurface({ world, context }: HudFrame, { host, layer }: SeenTemplate, draw: () => void): void {
  // What is drawn on its pictures moves with them, also while nobody touches anything.
  if (isPlaying(world, host)) markActivity();
  // The clip lasts until the restore. Without this pair it would also cut what is drawn after this
  // template.
  context.save();
  context.beginPath();
  addQuad(context, entityScreenQuad(world, layer));
  context.clip();
  draw();
  context.restore();
}

/** The picture under the pointer. */
function hoveredCardSlot(world: EditorWorld, templates: SeenTemplate[]) {
  // The pointer counts only while the HUD is idle and the canvas itself is hovered, so a position
  // left over from earlier gives no outline.
  const isPointing = world.hudMode === "idle" && world.canvas?.matches(":hover");
  const pointed = isPointing ? templateUnder(world, world.pointer, templates) : undefined;
  // The slot here is the image number, to match what the selection and the list use.
  return pointed?.card ? { key: pointed.key, slot: pointed.card.image, corners: pointed.card.corners } : null;
}

/** The outlines of a template's pictures: of those that somebody points at, here or in their list, and of the picked ones. */
function cardOutlineQuads({ key, cards }: SeenTemplate, hovered: ReturnType<typeof hoveredCardSlot>) {
  // An image shown on several cards is outlined on each of them when it is picked or pointed at in
  // the list. The canvas pointer adds just the one card beneath it.
  const listed = getListHoveredSlot();
  const selected = getSelectedTemplateSlots(key);
  const cornersOf = (wanted: (image: number) => boolean): Quad[] =>
    cards.filter(({ image }) => wanted(image)).map(({ corners }) => corners);
  return {
    pointed: [
      ...cornersOf((image) => listed?.key === key && listed.slot === image),
      ...(hovered?.key === key ? [hovered.corners] : []),
    ],
    picked: cornersOf((image) => selected.has(image)),
  };
}

registerHudPass("slotOutlines", (frame) => {
  const { world, context, resolution } = frame;
  const templates = listTemplateSurfaces(world);
  const hovered = hoveredCardSlot(world, templates);
  // Runs on every pass, also with null, so that a picture is no longer marked once the pointer has
  // left it.
  setCanvasHoveredSlot(hovered && { key: hovered.key, slot: hovered.slot });
  const stroke = (quads: readonly Quad[], width: number) => {
    context.beginPath();
    for (const quad of quads) addQuad(context, quad);
    // Half of the line lies outside of a card, where another one may cover it.
    context.lineWidth = roundPixels(width, resolution);
    context.stroke();
  };
  for (const template of templates) {
    const { pointed, picked } = cardOutlineQuads(template, hovered);
    // Also keeps withinSurface from marking activity for a playing template that has nothing to
    // outline.
    if (!pointed.length && !picked.length) continue;
    withinSurface(frame, template, () => {
      context.strokeStyle = ACCENT;
      stroke(pointed, 1);
      stroke(picked, 2);
    });
  }
});

registerHudPass("slotBadges", (frame) => {
  if (!getSlotNumbersEnabled()) return;
  for (const template of listTemplateSurfaces(frame.world)) {
    if (!template.isSelected) continue;
    const badges = collectSlotBadges(
      template.cards,
      entityScreenQuad(frame.world, template.layer),
      frame.resolution,
      getSelectedTemplateSlots(template.key),
    );
    withinSurface(frame, template, () => {
      for (const badge of badges) drawBadge(frame.context, badge);
    });
  }
});
