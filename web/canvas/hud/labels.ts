/*
 * Draws the row above parentless scenes and entities still being generated: a play button, the
 * name, a warning or duration, and chips at the right end. Chips are chosen first and the name
 * gets the width they leave, so the parts are laid out from both ends towards each other. Pointer
 * regions are pushed while drawing, from the same matrix, so they match what is painted. Other
 * features join in through registered chips and through the slot that supplies the field for
 * editing a name.
 */
import { handleChipGesture, handleTransportGesture } from "@canvas/gestures";
import { entityScreenQuad } from "@document/camera";
import { playedFrames } from "@document/world/animation";
import {
  anyOf,
  ChildOf,
  type EditorWorld,
  type HitRegion,
  hasComponent,
  noneOf,
  queryEntities,
} from "@document/world/core";
import type { Affine } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import { createSlots, formatClockTime } from "@ground/basics";
import { drawBehind, findCovers } from "./covered";
import { fillPauseGlyph, fillPlayGlyph } from "./glyphs";
import { contrastingOutlineColor } from "./label-colour";
import { fitLabelText, measureText } from "./label-text";
import type { HudFrame } from "./passes";
import { edgeFrame, pushHudRegion, rectQuad, topEdge, useFrame, WARNING_COLOUR } from "./style";

const ROW_HEIGHT = 22;
const NARROWEST_WITH_CHIPS = 80;
const NAME_FONT = "350 11px Inter, sans-serif";
const WARNING_FONT = "400 11px Inter, sans-serif";
const DURATION_FONT = "400 11px JetBrains Mono";

/** A button at the right end of a scene's label row. */
export interface LabelChip {
  /** Names its region, as in "focus:12". */
  id: (typeof CHIPS)[number];
  width: number;
  isShown(world: EditorWorld, scene: number): boolean;
  /** How far it has faded out (0 to 1); chips to its left follow. */
  fade?(world: EditorWorld, scene: number): number;
  /** Draws at the origin; the context has the label's colour. */
  draw(context: CanvasRenderingContext2D, world: EditorWorld, scene: number, alpha: number): void;
  callback: HitRegion["callback"];
}

/** Chips in their places, the first at the far right. */
const CHIPS = ["ai", "focus"] as const;
const chips: LabelChip[] = [];

export function registerLabelChip(chip: LabelChip): void {
  chips.push(chip);
  // Sorting at each registration makes the order of the row independent of the order in which
  // features register.
  chips.sort((a, b) => CHIPS.indexOf(a.id) - CHIPS.indexOf(b.id));
}

/** What other features know of a scene's label. */
export interface LabelFacts {
  /** The field in which this entity's name is being edited, or null. */
  nameInput(world: EditorWorld, eid: number): HTMLElement | null;
}

export const labelFacts = createSlots<LabelFacts>("labels", {
  nameInput: () => null,
});

/** The row above an entity: its origin and direction, and its width in CSS pixels. */
export function labelFrame(world: EditorWorld, eid: number) {
  const { resolution } = world;
  const top = topEdge(entityScreenQuad(world, eid));
  // The matrix counts in CSS pixels but its origin is in device pixels. At resolution 2, a level
  // edge from (100, 200) to (500, 200) gives a width of 200 and an origin of (100, 156), which is
  // 22 * 2 above the edge.
  const mat = edgeFrame(top, resolution, ROW_HEIGHT);
  return {
    x: mat.e,
    y: mat.f,
    rotation: (top.angle * 180) / Math.PI,
    width: top.length / resolution,
    mat,
  };
}

export function drawLabels(frame: HudFrame): void {
  const { world } = frame;
  const { Name, Generating, Geometry, Group, Scene, Deleted, Culled, Hidden } = world.components;
  const labelled = queryEntities(world, [
    anyOf(Name, Generating),
    anyOf(Geometry, Group),
    noneOf(Deleted, Culled, Hidden, ChildOf("*")),
  ]);
  const coversOf = findCovers(world);
  for (const eid of labelled) {
    // Only scenes and what is still being made are named on the canvas.
    if (!hasComponent(world, eid, Scene) && !hasComponent(world, eid, Generating)) continue;
    const { mat, width } = labelFrame(world, eid);
    const covers = coversOf(eid, rectQuad(mat, 0, 0, width, ROW_HEIGHT));
    drawBehind(frame, covers, () => drawLabel(frame, eid));
  }
}

/**
 * Chooses chips from right to left. A chip needs 80 pixels besides what earlier chips took, its
 * own width not counted: in a row of 100, a first chip of 24 is shown, but a second would need 104
 * and is left out. A chip that isn't shown takes no room.
 */
function shownChips(world: EditorWorld, eid: number, width: number): LabelChip[] {
  const { Scene, Generating } = world.components;
  if (!hasComponent(world, eid, Scene) || hasComponent(world, eid, Generating)) return [];
  const shown: LabelChip[] = [];
  let taken = 0;
  for (const chip of chips) {
    if (width < NARROWEST_WITH_CHIPS + taken || !chip.isShown(world, eid)) continue;
    shown.push(chip);
    taken += chip.width;
  }
  return shown;
}

function drawLabel({ world, context }: HudFrame, eid: number): void {
  const { Name, Generating, Playback, Selected } = world.components;
  const text = hasComponent(world, eid, Generating) ? "Generating…" : (Name[eid] ?? "");
  // Without a text the whole row is left out, chips and play button included.
  if (text === "") return;
  const { width, rotation, mat } = labelFrame(world, eid);
  const selected = hasComponent(world, eid, Selected);
  const colour = contrastingOutlineColor(world.background, selected);
  const rowChips = shownChips(world, eid, width);
  // Chips count with their full width even while they fade, so the name isn't cut differently
  // during a fade. With a width of 200 and chips of 24 and 20, 156 remain.
  const nameArea = width - rowChips.reduce((sum, chip) => sum + chip.width, 0);

  context.save();
  // From here on one unit is a CSS pixel along the entity's upper edge.
  useFrame(context, mat);
  context.textAlign = "left";
  context.textBaseline = "top";
  context.fillStyle = colour;
  let start = 0;
  if (hasComponent(world, eid, Playback)) {
    const playing = Playback.playing[eid] === 1;
    // The shift for the glyph has to be undone before the name is drawn, as its positions count
    // from the start of the row.
    context.save();
    context.translate(playing ? 4 : 2, 3);
    (playing ? fillPauseGlyph : fillPlayGlyph)(context, 10);
    context.restore();
    pushHudRegion(world, `play:${eid}`, rectQuad(mat, 0, 0, 16, ROW_HEIGHT), handleTransportGesture);
    start = 18;
  }

  const input = labelFacts.nameInput(world, eid);
  // The font must be set before fitting, because fitLabelText measures with the context's font and
  // uses it as the key of its cache.
  context.font = NAME_FONT;
  const name = fitLabelText(context, text, nameArea - start);
  if (name) {
    // While the name is being edited its text isn't painted, but it is still measured and its
    // region pushed: the width is needed for the field below.
    if (!input) context.fillText(name.value, start, 3);
    const nameQuad = rectQuad(mat, start, 0, name.width + 4, ROW_HEIGHT);
    pushHudRegion(world, `label:${eid}`, nameQuad, handleChipGesture);
    if (!input) drawAfterName(world, context, eid, mat, start + name.width, nameArea, colour, selected);
  }
  drawChips(world, context, eid, mat, rowChips, nameArea, colour);
  context.restore();
  // The field still gets a width when no part of the name fits: 40 stands in for it.
  if (input) placeNameInput(world, input, mat, rotation, start, name?.width ?? 40);
}

/** A warning about missing templates, or else the duration. */
function drawAfterName(
  world: EditorWorld,
  context: CanvasRenderingContext2D,
  eid: number,
  mat: Affine,
  nameEnd: number,
  nameArea: number,
  colour: string,
  selected: boolean,
): void {
  const missing = templates.missingIn(world, eid);
  if (missing > 0) {
    context.font = WARNING_FONT;
    context.fillStyle = WARNING_COLOUR;
    const whole = missing === 1 ? "⚠ Template missing" : `⚠ ${missing} templates missing`;
    const room = nameArea - nameEnd - 5;
    // The whole sentence is tried first, then the sign alone. If neither fits nothing is written,
    // and the duration doesn't take its place.
    const warning = [whole, "⚠"].find((text) => measureText(context, text) <= room);
    if (warning) context.fillText(warning, nameEnd + 5, 3);
    return;
  }
  if (!hasComponent(world, eid, world.components.Playback)) return;
  context.font = DURATION_FONT;
  const { start, end } = playedFrames(world, eid);
  // A frame rate of 0 or none counts as 30, which avoids dividing by zero: 90 frames then last 3
  // seconds.
  const duration = formatClockTime((end - start) / (world.frameRate || 30));
  const separator = measureText(context, "|");
  // Separator and duration appear together or not at all. If they measure 7 and 30, the chip takes
  // 47, so a name ending at 60 needs a name area of at least 107.
  const chipWidth = 5 + separator + 5 + measureText(context, duration);
  if (nameEnd + chipWidth > nameArea) return;
  context.fillStyle = selected ? colour : "rgba(121, 121, 121, 1)";
  context.globalAlpha = selected ? 0.7 : 1;
  context.fillText("|", nameEnd + 5, 3);
  context.fillText(duration, nameEnd + 10 + separator, 3);
  context.globalAlpha = 1;
  // This begins where the text of the name ends and so overlaps the last 4 pixels of the name's
  // region. Being pushed later, it wins there.
  const quad = rectQuad(mat, nameEnd, 0, chipWidth + 4, ROW_HEIGHT);
  pushHudRegion(world, `duration:${eid}`, quad, handleChipGesture);
}

/**
 * Walks from the right end of the row to the left. Colours and alpha are set anew for each chip,
 * but the font is whatever was used last, so a chip that writes text has to set its own.
 */
function drawChips(
  world: EditorWorld,
  context: CanvasRenderingContext2D,
  eid: number,
  mat: Affine,
  rowChips: readonly LabelChip[],
  nameArea: number,
  colour: string,
): void {
  let right = nameArea + rowChips.reduce((sum, chip) => sum + chip.width, 0);
  for (const chip of rowChips) {
    const fade = chip.fade?.(world, eid) ?? 0;
    const left = right - chip.width;
    context.save();
    context.translate(left, 0);
    context.fillStyle = colour;
    context.strokeStyle = colour;
    context.globalAlpha = 1 - fade;
    // The alpha is handed over too, since a chip that sets globalAlpha itself replaces the value
    // set here instead of multiplying it.
    chip.draw(context, world, eid, 1 - fade);
    context.restore();
    // A chip takes the pointer only while fully visible, not once it has begun to fade.
    if (fade === 0)
      pushHudRegion(
        world,
        `${chip.id}:${eid}`,
        rectQuad(mat, left, 0, chip.width, ROW_HEIGHT),
        chip.callback,
      );
    // A fading chip gives up its room by degrees: at a width of 24 and a fade of 0.25, the next
    // chip's right end lies 6 pixels further right than this chip's left end.
    right = left + fade * chip.width;
  }
}

/** The field stands exactly where the name is drawn. */
function placeNameInput(
  world: EditorWorld,
  input: HTMLElement,
  mat: Affine,
  rotation: number,
  start: number,
  nameWidth: number,
): void {
  // Steps back 3 CSS pixels along the row's direction. The matrix already contains the resolution,
  // so the sum is in device pixels and is divided for the style: at resolution 2, an origin of 100
  // and a start of 0 give 94, hence 47px.
  const x = mat.e + mat.a * (start - 3);
  const y = mat.f + mat.b * (start - 3);
  input.style.left = `${x / world.resolution}px`;
  input.style.top = `${y / world.resolution}px`;
  input.style.transform = `rotate(${rotation}deg)`;
  input.style.width = `${nameWidth + 4}px`;
}
