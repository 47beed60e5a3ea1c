import { provide } from "@engine/basics";
import { screenToCanvasPoint } from "@engine/canvas/camera";
import { hitTestEntity } from "@engine/render/hit";
import { prepareBuiltInFont } from "@engine/text";
import { rememberedTextStyle } from "@engine/text/style";
import { uniqueLayerName } from "@engine/world/commands";
import {
  attachComponent,
  createEntity,
  EditorTool,
  type EditorWorld,
  entityExists,
  GeometryKind,
  hasComponent,
  noneOf,
  queryEntities,
  setComponent,
} from "@engine/world/core";
import { type Point, resizeEntity } from "@engine/world/geometry";
import {
  addSolidFill,
  addToFrame,
  type DrawingTool,
  type DrawnGesture,
  drawnBox,
  intoFrame,
  isBoxClick,
} from "../drawing";
import { toolHover } from "./display";
import { beginTextEdit } from "./edit";

const SMALLEST_FONT = 8;
const FONT_OUTSIDE_FRAMES = 16;
/** Lines of text that fill a frame from top to bottom. */
const LINES_IN_FRAME = 22.5;
const LINE_HEIGHT = 1.2;

/** The front text at a device-pixel point of the canvas. */
export function findTextLayerAt(world: EditorWorld, point: Point): number | null {
  const { Caption, Computed, Culled, Deleted, Geometry, Hidden } = world.components;
  const texts = queryEntities(world, [Geometry, noneOf(Deleted, Hidden, Culled)]).filter(
    (eid) =>
      Geometry[eid] === GeometryKind.TEXT &&
      !hasComponent(world, eid, Caption) &&
      Computed.visibility[eid] !== 0 &&
      (Computed.opacity[eid] ?? 1) > 0,
  );
  return texts.findLast((eid) => hitTestEntity(world, eid, point)) ?? null;
}

let hovered: { world: EditorWorld; text: number } | null = null;

/** The text that a click would edit, while the text tool points at one. */
export function hoveredTextLayer(world: EditorWorld): number | null {
  return hovered?.world === world && entityExists(world, hovered.text) ? hovered.text : null;
}

/** Remembers the text under the pointer, given in CSS pixels, and answers it; null forgets it. */
export function updateTextHover(world: EditorWorld, at: Point | null): number | null {
  const { resolution } = world;
  const text = at && findTextLayerAt(world, { x: at.x * resolution, y: at.y * resolution });
  hovered = text === null ? null : { world, text };
  return text;
}

provide(toolHover, { hoveredText: hoveredTextLayer });

/** The family of new texts until a text was written in another. */
const FIRST_FAMILY = "Inter";

/** Loads what the first text is written in, so that it doesn't begin in another font and jump. */
export const prepareFirstText = (): void =>
  void prepareBuiltInFont(FIRST_FAMILY).catch((error: unknown) => {
    console.warn(`[velk] font "${FIRST_FAMILY}" could not be loaded`, error);
  });

const LIGHT = 0xffffff;
const DARK = 0x1a1a1a;

/** The colour of the text written last, unless that was only the one that could be read where it stood. */
function newTextColour(remembered: number | null, scene: number | null): number {
  if (remembered !== null && remembered !== LIGHT && remembered !== DARK) return remembered;
  const isLightPage = globalThis.document?.documentElement.dataset.kbTheme === "light";
  return scene === null && isLightPage ? DARK : LIGHT;
}

function fontSizeIn(world: EditorWorld, scene: number | null): number {
  const height = scene === null ? 0 : (world.components.Computed.height[scene] ?? 0);
  return height > 0 ? Math.max(SMALLEST_FONT, Math.round(height / LINES_IN_FRAME)) : FONT_OUTSIDE_FRAMES;
}

/** Starts a new text at a click or in a drawn box; a click on a text edits that one. */
export function drawText(world: EditorWorld, gesture: DrawnGesture): void {
  updateTextHover(world, null);
  const { scene, from, to } = gesture;
  const isClick = isBoxClick(gesture);
  const point = { x: to.x * world.resolution, y: to.y * world.resolution };
  const existing = isClick ? findTextLayerAt(world, point) : null;
  if (existing !== null) {
    world.history.startTransaction("Edit text");
    beginTextEdit(world, existing, false, point);
    return;
  }

  const preset = rememberedTextStyle();
  const fontSize = preset?.style.fontSize ?? fontSizeIn(world, scene);
  const lineHeight = fontSize * LINE_HEIGHT * (preset?.style.leading || 1);
  const box = isClick ? null : drawnBox(world, gesture, scene);
  const click = intoFrame(world, scene, screenToCanvasPoint(world, from.x, from.y));
  // The middle of the first line lies where the click was.
  const { x, y } = box?.topLeft ?? { x: click.x, y: click.y - lineHeight / 2 };

  const { AutoHeight, Chars, Geometry, Name, Position, TextStyle } = world.components;
  // The edit ends this step, and takes it back when no word was written.
  world.history.startTransaction("Draw shape");
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.TEXT);
  setComponent(world, eid, Name, uniqueLayerName(world, "Text"));
  setComponent(world, eid, Position, { x: Math.round(x), y: Math.round(y) });
  setComponent(world, eid, Chars, "");
  setComponent(world, eid, TextStyle, {
    fontFamily: FIRST_FAMILY,
    // The font's own line height.
    leading: 0,
    ...structuredClone(preset?.style),
    fontSize,
  });
  setComponent(world, eid, TextStyle, { lineHeightUnit: 2 });
  if (box) {
    resizeEntity(world, eid, { width: box.width, height: box.height });
    attachComponent(world, eid, AutoHeight);
  }
  addSolidFill(world, eid, newTextColour(preset?.color ?? null, scene));
  if (scene !== null) addToFrame(world, eid, scene);
  beginTextEdit(world, eid, true);
}

export const textTool: DrawingTool = {
  tool: EditorTool.TEXT,
  preview: "box",
  previewColour: "transparent",
  draw: drawText,
};
