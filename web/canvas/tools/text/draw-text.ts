import { screenToCanvasPoint } from "@document/camera";
import { getEntityPixelSize, uniqueLayerName } from "@document/commands";
import {
  attachComponent,
  createEntity,
  type EditorWorld,
  entityExists,
  GeometryKind,
  hasComponent,
  setComponent,
} from "@document/world/core";
import { type Point, resizeEntity } from "@document/world/geometry";
import { findSceneAt, hidesWhatIsBehind, layersSeenAt } from "@picture/render/hit";
import { layoutText, prepareBuiltInFont } from "@picture/text";
import { rememberedTextStyle } from "@picture/text/style";
import {
  addSolidFill,
  addToFrame,
  type DrawingTool,
  type DrawnGesture,
  drawnBox,
  finishDrawing,
  isBoxClick,
  worldToLocalPoint,
} from "../drawing";
import { beginTextEdit } from "./edit";

const SMALLEST_FONT = 8;
const FONT_OUTSIDE_FRAMES = 16;
/** Lines of text that fill a frame from top to bottom. */
const LINES_IN_FRAME = 22.5;
const LINE_HEIGHT = 1.2;

/** The text that is seen at a device-pixel point of the canvas, unless something covers it there. */
export function findTextLayerAt(world: EditorWorld, point: Point): number | null {
  const { Caption, Geometry } = world.components;
  for (const eid of layersSeenAt(world, point)) {
    if (Geometry[eid] === GeometryKind.TEXT && !hasComponent(world, eid, Caption)) return eid;
    if (hidesWhatIsBehind(world, eid)) return null;
  }
  return null;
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

  const lineHeight = newLineHeight(world, scene);
  const box = isClick ? null : drawnBox(world, gesture, scene);
  const click = worldToLocalPoint(world, scene, screenToCanvasPoint(world, from.x, from.y));
  // The middle of the first line lies where the click was.
  const position = box?.topLeft ?? { x: click.x, y: click.y - lineHeight / 2 };
  // The edit ends this step, and takes it back when no word was written.
  world.history.startTransaction("Draw shape");
  beginTextEdit(world, createTextLayer(world, scene, { position, size: box ?? undefined }), true);
}

const newFontSize = (world: EditorWorld, scene: number | null): number =>
  rememberedTextStyle()?.style.fontSize ?? fontSizeIn(world, scene);

/** The height of a new text's line, in units of the scene or the canvas. */
const newLineHeight = (world: EditorWorld, scene: number | null): number =>
  newFontSize(world, scene) * LINE_HEIGHT * (rememberedTextStyle()?.style.leading || 1);

/** Makes a text as the last one was styled. With a width it breaks its lines there. Call it inside a transaction. */
function createTextLayer(
  world: EditorWorld,
  scene: number | null,
  {
    position,
    size,
    chars = "",
  }: { position: Point; size?: { width: number; height: number }; chars?: string },
): number {
  const preset = rememberedTextStyle();
  const { AutoHeight, Chars, Geometry, Name, Position, TextStyle } = world.components;
  const eid = createEntity(world);
  setComponent(world, eid, Geometry, GeometryKind.TEXT);
  setComponent(world, eid, Name, uniqueLayerName(world, "Text"));
  setComponent(world, eid, Position, { x: Math.round(position.x), y: Math.round(position.y) });
  setComponent(world, eid, Chars, chars);
  setComponent(world, eid, TextStyle, {
    fontFamily: FIRST_FAMILY,
    // The font's own line height.
    leading: 0,
    ...structuredClone(preset?.style),
    fontSize: newFontSize(world, scene),
  });
  setComponent(world, eid, TextStyle, { lineHeightUnit: 2 });
  if (size) {
    resizeEntity(world, eid, { width: size.width, height: size.height });
    attachComponent(world, eid, AutoHeight);
  }
  addSolidFill(world, eid, newTextColour(preset?.color ?? null, scene));
  if (scene !== null) addToFrame(world, eid, scene);
  return eid;
}

/** The share of a frame that a line of pasted words may fill, and its most letters beside the frames. */
const WIDEST_LINE = 0.8;
const LONGEST_LINE = 60;

/** Makes a text of words from elsewhere, in the middle of the view and of the frame there. */
export function placeWords(world: EditorWorld, words: string): void {
  const { canvas, components } = world;
  const { clientWidth = 0, clientHeight = 0 } = canvas ?? {};
  const middle = screenToCanvasPoint(world, clientWidth / 2, clientHeight / 2);
  const scene = findSceneAt(world, middle.x, middle.y);
  const lineHeight = newLineHeight(world, scene);
  const longest = Math.max(...words.split("\n").map(({ length }) => length));
  const room =
    scene === null ? LONGEST_LINE * lineHeight * 0.5 : (components.Computed.width[scene] ?? 0) * WIDEST_LINE;
  // A letter is half as wide as its line is high, more or less.
  const isLong = longest * lineHeight * 0.5 > room;
  world.history.transaction("Paste", () => {
    const size = isLong ? { width: room, height: lineHeight } : undefined;
    const text = createTextLayer(world, scene, { position: { x: 0, y: 0 }, size, chars: words });
    layoutText(world, text);
    const { width, height } = getEntityPixelSize(world, text);
    const at = worldToLocalPoint(world, scene, middle);
    setComponent(world, text, components.Position, {
      x: Math.round(at.x - width / 2),
      y: Math.round(at.y - height / 2),
    });
    finishDrawing(world, text);
  });
}

export const textTool: DrawingTool = {
  preview: "box",
  previewColour: "transparent",
  draw: drawText,
};
