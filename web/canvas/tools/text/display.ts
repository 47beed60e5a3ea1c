import {
  ACCENT,
  addQuad,
  contrastingOutlineColor,
  type HudFrame,
  pushHudRegion,
  roundPixels,
} from "@canvas/hud";
import { entityScreenQuad, entityScreenTransform } from "@document/camera";
import {
  EditorTool,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  notePictureChange,
  queryEntities,
} from "@document/world/core";
import {
  multiplyAffine,
  pointInQuad,
  type Quad,
  transformedRectQuad,
  translationAffine,
} from "@document/world/geometry";
import { createSlots } from "@ground/basics";
import { colorStyle } from "@picture/paint";
import {
  type CaretLine,
  getTextPathMapper,
  hasTextPath,
  listTextLines,
  stretchesBetween,
  textPathHitSlack,
} from "@picture/text";
import { colorFillOf } from "@picture/text/style";
import { handleTextEditPointer, syncTextEditor } from "./edit";
import { caretPlace, textScale, textToScreen } from "./geometry";
import { type ActiveTextEdit, activeTextEdit, isTextEdited, selectionOf } from "./state";

const BLINK_MS = 530;
const SMALLEST_REGION = 24;
const PATH_STEP = 2;

/** Points from one end of a span to the other, near enough to each other for a line that bends. */
function stepAlongSpan(from: number, to: number): number[] {
  const steps = Math.max(1, Math.ceil((to - from) / PATH_STEP));
  return Array.from({ length: steps + 1 }, (_, step) => from + ((to - from) * step) / steps);
}
const SELECTION_STYLE = "rgba(0, 140, 255, 0.4)";

/** Texts with lines of their own to underline. Captions make theirs anew for every word. */
const isUnderlined = (world: EditorWorld, eid: number): boolean =>
  world.components.Geometry[eid] === GeometryKind.TEXT && !hasComponent(world, eid, world.components.Caption);

/** y of a line's underline: just below the letters. */
function underlineY(line: CaretLine): number {
  const token = line.spans[0]?.token;
  if (!token) return line.bottom;
  const { alphabeticBaseline } = token.metrics;
  return token.y - (Number.isFinite(alphabeticBaseline) ? alphabeticBaseline : 0) + 0.1 * token.height;
}

/** Underlines every line of a text. */
export function drawTextUnderlines(
  { world, context, resolution }: HudFrame,
  text: number,
  thick: boolean,
): void {
  const width = Math.round((thick ? 3 : 2) * resolution);
  const scale = textScale(world, text);
  const overhang = (2 * resolution) / scale;
  const toScreen = textToScreen(world, text);
  const onPath = getTextPathMapper(world, text) !== null;
  const lines = listTextLines(world, text).slice(0, onPath ? 1 : undefined);
  context.beginPath();
  for (const line of lines) {
    if (line.x1 <= line.x0) continue;
    const from = line.x0 - overhang;
    const to = line.x1 + overhang;
    const y = underlineY(line) + width / 2 / scale;
    for (const [step, x] of (onPath ? stepAlongSpan(from, to) : [from, to]).entries()) {
      const point = toScreen(x, y);
      if (step === 0) context.moveTo(point.x, point.y);
      else context.lineTo(point.x, point.y);
    }
  }
  context.strokeStyle = ACCENT;
  context.lineWidth = width;
  context.stroke();
}

/** Underlines texts under the pointer, in place of the box that other layers get. */
export function drawTextHoverOutline(frame: HudFrame): void {
  const { world } = frame;
  const { Hovering, Selected, Geometry, Culled, Deleted } = world.components;
  for (const eid of queryEntities(world, [Hovering, Geometry, noneOf(Culled, Deleted)])) {
    if (!isUnderlined(world, eid) || isTextEdited(world, eid)) continue;
    drawTextUnderlines(frame, eid, hasComponent(world, eid, Selected));
  }
}

const pointerInside = (world: EditorWorld, quad: Quad): boolean =>
  pointInQuad(world.pointer.clientX, world.pointer.clientY, quad);

/** Lies below the chip with the selection's size, which may stand in the way of a line. */
export function drawSelectedTexts(frame: HudFrame): void {
  const { world } = frame;
  const { Selected, Geometry, Hovering, Culled, Deleted, Hidden } = world.components;
  for (const eid of queryEntities(world, [Selected, Geometry, noneOf(Culled, Deleted, Hidden, Hovering)])) {
    if (!isUnderlined(world, eid) || isTextEdited(world, eid)) continue;
    drawTextUnderlines(frame, eid, pointerInside(world, entityScreenQuad(world, eid)));
  }
}

/** The drawing tools tell which text a click would edit. */
export const toolHover = createSlots<{ hoveredText: (world: EditorWorld) => number | null }>("tool hover", {
  hoveredText: () => null,
});

function drawTextUnderTool({ world, context, resolution }: HudFrame): void {
  const text = world.selection.tool === EditorTool.TEXT ? toolHover.hoveredText(world) : null;
  if (text === null || hasComponent(world, text, world.components.Hidden)) return;
  const dash = Math.round(3 * resolution);
  context.beginPath();
  addQuad(context, entityScreenQuad(world, text));
  context.setLineDash([dash, dash]);
  context.strokeStyle = "rgba(0, 140, 255, 0.55)";
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
  context.setLineDash([]);
}

/** The area over the edited text in which presses place the caret. */
function editRegion(world: EditorWorld, text: number): Quad {
  const { Computed } = world.components;
  const smallest = (SMALLEST_REGION * world.resolution) / textScale(world, text);
  const slack = hasTextPath(world, text) ? textPathHitSlack(world, text) : 0;
  const width = Math.max(smallest, (Computed.width[text] ?? 0) + 2 * slack);
  const height = Math.max(smallest, (Computed.height[text] ?? 0) + 2 * slack);
  const matrix = multiplyAffine(entityScreenTransform(world, text), translationAffine(-slack, -slack));
  return transformedRectQuad(matrix, width, height);
}

/** Through what a press on the canvas can cut, copy and paste; null where it meets no text under edit. */
export function editedTextAt(world: EditorWorld, event: MouseEvent): HTMLTextAreaElement | null {
  const edit = activeTextEdit();
  if (edit?.world !== world || !world.canvas || event.target !== world.canvas) return null;
  const { left, top } = world.canvas.getBoundingClientRect();
  const x = (event.clientX - left) * devicePixelRatio;
  const y = (event.clientY - top) * devicePixelRatio;
  return pointInQuad(x, y, editRegion(world, edit.eid)) ? edit.ta : null;
}

function textCaretColor(world: EditorWorld, text: number): string {
  const fill = colorFillOf(world, text);
  return fill === null
    ? contrastingOutlineColor(world.background, true)
    : colorStyle(world.components.Color[fill] ?? 0xffffff);
}

/** Underlines what an input method is still composing, as text fields do. */
function drawComposition({ world, context, resolution }: HudFrame, edit: ActiveTextEdit): void {
  if (!edit.composed?.length) return;
  const { eid, composed } = edit;
  const end = composed.start + composed.length;
  const toScreen = textToScreen(world, eid);
  context.beginPath();
  for (const line of listTextLines(world, eid)) {
    const from = Math.max(composed.start, line.start);
    const to = Math.min(end, line.end);
    if (to <= from) continue;
    const y = underlineY(line);
    for (const [left, right] of stretchesBetween(world, eid, line, from, to)) {
      const start = toScreen(left, y);
      const stop = toScreen(right, y);
      context.moveTo(start.x, start.y);
      context.lineTo(stop.x, stop.y);
    }
  }
  context.strokeStyle = textCaretColor(world, eid);
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
}

function drawCaret({ world, context, resolution }: HudFrame, edit: ActiveTextEdit): void {
  const { start, end } = selectionOf(edit.ta);
  if (start !== end) return;
  notePictureChange();
  if (Math.floor((performance.now() - edit.lastActivity) / BLINK_MS) % 2 === 1) return;
  const { eid } = edit;
  const place = caretPlace(edit);
  let { x } = place;
  if (!getTextPathMapper(world, eid)) {
    const margin = (3 * resolution) / textScale(world, eid);
    const width = world.components.Computed.width[eid] ?? 0;
    x = width > 2 * margin ? Math.min(width - margin, Math.max(margin, x)) : width / 2;
  }
  const toScreen = textToScreen(world, eid);
  const top = toScreen(x, place.line.top);
  const bottom = toScreen(x, place.line.bottom);
  context.beginPath();
  context.moveTo(top.x, top.y);
  context.lineTo(bottom.x, bottom.y);
  context.strokeStyle = textCaretColor(world, eid);
  context.lineWidth = roundPixels(1, resolution);
  context.stroke();
}

/** What the canvas shows of texts besides letters and underlines: the caret and the region of an edit. */
export function drawTextEditHud(frame: HudFrame): void {
  const { world } = frame;
  drawTextUnderTool(frame);
  syncTextEditor(world);
  const edit = activeTextEdit();
  if (edit?.world !== world) return;
  const region = editRegion(world, edit.eid);
  pushHudRegion(world, `textedit:${edit.eid}`, region, handleTextEditPointer);
  drawComposition(frame, edit);
  drawCaret(frame, edit);
  if (pointerInside(world, region)) world.cursor.update("text");
}

/** Marks the selected characters of the edited text, in the text's own space and beneath its letters. */
export function drawTextSelectionHighlight(world: EditorWorld, text: number): void {
  const edit = activeTextEdit();
  const { ctx } = world;
  if (!ctx || edit?.world !== world || edit.eid !== text) return;
  const { start, end } = selectionOf(edit.ta);
  if (start === end) return;
  // The selection belongs to the field in which the text is written, and changes with it.
  notePictureChange();
  const path = getTextPathMapper(world, text);
  ctx.save();
  ctx.fillStyle = SELECTION_STYLE;
  for (const line of listTextLines(world, text).slice(0, path ? 1 : undefined)) {
    const from = Math.max(start, line.start);
    const to = Math.min(end, line.end);
    const overBreak = line.hardBreak && start <= line.end && end > line.end;
    if (to < from || (to === from && !overBreak)) continue;
    const height = line.bottom - line.top;
    const stretches = stretchesBetween(world, text, line, from, to);
    if (overBreak) stretches.push([line.x1, line.x1 + 0.35 * height]);
    if (!path) {
      ctx.beginPath();
      for (const [left, right] of stretches) ctx.rect(left, line.top, right - left, height);
      ctx.fill();
      continue;
    }
    const left = Math.min(...stretches.map(([edge]) => edge));
    const right = Math.max(...stretches.map(([, edge]) => edge));
    if (right <= left) continue;
    const xs = stepAlongSpan(left, right);
    ctx.beginPath();
    for (const x of xs) {
      const point = path.toPath(x, line.top);
      ctx.lineTo(point.x, point.y);
    }
    for (const x of xs.reverse()) {
      const point = path.toPath(x, line.bottom);
      ctx.lineTo(point.x, point.y);
    }
    ctx.fill();
  }
  ctx.restore();
}
