/*
 * Draws texts into a 400 by 100 picture and judges them by the pixels read back. A test adds a
 * text, mostly with an animator at a fixed progress, draws the stage and gets the extent and
 * darkness of the ink. Expectations mostly compare two such pictures, or allow a range, so they
 * don't depend on exact letter shapes. Texts stay in the world between the draws of one test, so a
 * test hides the earlier ones before it adds the next.
 */
import { createStage, type Stage } from "@canvas/run/stage.testing";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  ListStyle,
  setComponent,
  TextAnimatorBasis,
  TextDecoration,
  TextMotion,
} from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { beforeEach, expect, test, vi } from "vitest";
import { loadFontWithTimeout, textWarp } from "../index";
import { addText } from "../testing";

let stage: Stage;
let world: EditorWorld;

beforeEach(async () => {
  stage = await createStage(400, 100);
  world = stage.world;
  // The font has to be there before the first text is laid out, or widths would be those of
  // another font.
  await loadFontWithTimeout(world, "Inter", "400", false);
});

/** A text whose animator stands at a progress. */
function addAnimated(chars: string, progress: number, fields: Record<string, unknown>): number {
  const text = addText(world, chars, { x: 20, y: 20 });
  const { Keyframe, KeyframeTrack, TextAnimator } = world.components;
  const animator = createEntity(world);
  setComponent(world, animator, TextAnimator, { progress, ...fields } as never);
  appendChild(world, animator, text);
  const track = createEntity(world);
  setComponent(world, track, KeyframeTrack, { property: "textAnimator.progress" });
  appendChild(world, track, animator);
  for (const [time, value] of [
    [0, 0],
    [30, 1],
  ]) {
    const keyframe = createEntity(world);
    setComponent(world, keyframe, Keyframe, { time, value, easing: "" });
    appendChild(world, keyframe, track);
  }
  // Set after the track and its keyframes are in place, so nothing done while attaching them
  // leaves another progress behind.
  TextAnimator.progress[animator] = progress;
  return text;
}

/** The extent of what is darker than the background. */
function ink() {
  const { data, width, height } = world.ctx!.getImageData(0, 0, 400, 100);
  // Without any ink these values stay as they are, so a `right` of -1 means an empty picture.
  const found = { left: width, right: -1, top: height, bottom: -1, darkest: 255 };
  for (let at = 0; at < data.length; at += 4) {
    // Only red is read. A cleared, transparent pixel reads 0 and would count as ink, so the draw
    // must lay a light background first.
    if (data[at] > 200) continue;
    // Four bytes make a pixel: at 1640 stands pixel 410, which is x 10 in row 1.
    const x = (at / 4) % width;
    const y = Math.floor(at / 4 / width);
    found.left = Math.min(found.left, x);
    found.right = Math.max(found.right, x);
    found.top = Math.min(found.top, y);
    found.bottom = Math.max(found.bottom, y);
    found.darkest = Math.min(found.darkest, data[at]);
  }
  return found;
}

const shown = (add: () => void) => {
  add();
  stage.draw();
  return ink();
};

test("strokes, fills and shadows look as their keyframes have them", () => {
  const text = addText(world, "HH", { x: 20, y: 20 });
  const { Cache, Color, Computed, Hidden, Shadow, Stroke, StrokeStyle } = world.components;
  const paint = (kind: typeof Stroke) => {
    const eid = createEntity(world);
    attachComponent(world, eid, kind);
    setComponent(world, eid, Color, 0);
    appendChild(world, eid, text);
    return eid;
  };
  const redrawn = () => shown(() => world.ctx!.reset());
  const plain = redrawn();
  paint(Stroke);
  setComponent(world, text, StrokeStyle, { width: 1 });
  Computed.strokeWidth[text] = 12;
  const stroked = redrawn();
  // A centred stroke of 12 reaches 6 beyond the letter, one of 1 only 0.5. More than 4 can
  // therefore only come from the computed width, not from the style.
  expect(plain.left - stroked.left).toBeGreaterThan(4);
  Computed.offsetX[paint(Shadow)] = 100;
  expect(redrawn().right - stroked.right).toBeGreaterThan(90);
  for (const kind of ["fills", "strokes", "shadows"] as const) {
    for (const eid of Cache[kind][text] ?? []) Computed.opacity[eid] = 0;
  }
  expect(redrawn().right).toBe(-1);
  // What isn't shown throws no shadow.
  for (const eid of [...Cache.fills[text], ...Cache.strokes[text]]) attachComponent(world, eid, Hidden);
  // Only the shadows get their opacity back. `textDrawing` passes over a word with neither a
  // visible fill nor a visible stroke before it comes to its shadows.
  for (const eid of Cache.shadows[text]) Computed.opacity[eid] = 1;
  expect(redrawn().right).toBe(-1);
});

/**
 * Call it before adding the next text: it hides whatever has a geometry by then, so a text added
 * earlier would vanish, too.
 */
function hideAll() {
  world.ctx!.reset();
  for (const text of [...world.components.Geometry.keys()]) world.components.Computed.visibility[text] = 0;
}

test("characters that have not appeared yet are not drawn", () => {
  const whole = shown(() => addText(world, "HHHH", { x: 20, y: 20 }));
  hideAll();
  const half = shown(() => {
    addAnimated("HHHH", 0.5, { motion: TextMotion.REVEAL, basis: TextAnimatorBasis.CHAR });
  });
  expect(half.left).toBe(whole.left);
  // Two of four letters make half the width. A precision of -1 allows a difference of less than 5
  // pixels.
  expect(half.right - half.left).toBeCloseTo((whole.right - whole.left) / 2, -1);
});

test("letters that are one glyph appear one after another", async () => {
  await loadFontWithTimeout(world, "Caveat", "600", false);
  const style = { fontFamily: "Caveat", fontWeight: "600", fontSize: 60 };
  const typed = (progress: number) => {
    hideAll();
    return shown(() => {
      const text = addAnimated("ft", progress, { motion: TextMotion.REVEAL, basis: TextAnimatorBasis.CHAR });
      setComponent(world, text, world.components.TextStyle, style);
    });
  };
  // Each try hides the earlier texts and draws both states anew, so a try that comes too early
  // does no harm to the next. At 0.5 only the first of the two letters may show, although they
  // share a glyph.
  await vi.waitFor(() => expect(typed(1).right - typed(0.5).right).toBeGreaterThan(5));
});

test("a moving word is drawn where its animator has it, and faded", () => {
  const channels = { x: 100, opacity: 0 };
  const fields = { motion: TextMotion.MOVE, basis: TextAnimatorBasis.LAYER, channels };
  const moved = shown(() => addAnimated("HH", 0.5, fields));
  // Halfway, 50 of the 100 are left: the text at 20 starts near 70. Half the opacity likewise
  // leaves dark ink a middling grey, hence a darkest value above 100.
  expect(moved.left).toBeGreaterThan(65);
  expect(moved.left).toBeLessThan(80);
  expect(moved.darkest).toBeGreaterThan(100);
});

test("tilted words go through one picture, or are drawn flat when that fails", () => {
  const channels = { rotationY: 60, perspective: 50 };
  const fields = { motion: TextMotion.MOVE, basis: TextAnimatorBasis.WORD, overlap: 1, channels };
  const drawWarpedLayer = vi.fn((source, quads, width, height) => {
    const canvas = new OffscreenCanvas(width, height);
    const context = canvas.getContext("2d")!;
    for (const { sx, sy, sw, sh, m } of quads) {
      // The matrix is stored row by row, while the canvas takes it column by column. The third
      // row, which holds the perspective, is left out here.
      context.setTransform(m[0], m[3], m[1], m[4], m[2], m[5]);
      context.drawImage(source, sx, sy, sw, sh, sx, sy, sw, sh);
    }
    return canvas as OffscreenCanvas | null;
  });
  // Without a tilt of its own each word is put back exactly where it would be drawn flat.
  lendSlots(textWarp, { renderer: { drawWarpedLayer, tiltProjection: () => null } });
  const warped = shown(() => addAnimated("HH HH", 0, fields));
  // Both words are collected while the batch of the fill pass is open, so the renderer is called
  // once with two quads, not once for each word.
  expect(drawWarpedLayer).toHaveBeenCalledOnce();
  expect(drawWarpedLayer.mock.calls[0][1]).toHaveLength(2);
  expect(warped.left).toBeGreaterThan(20);
  expect(warped.left).toBeLessThan(28);

  // A renderer that returns null makes the words fall back to flat drawing, which must keep them
  // at the same height.
  drawWarpedLayer.mockImplementation(() => null);
  stage.draw();
  const flat = ink();
  expect(flat.right).toBeGreaterThan(flat.left + 20);
  expect([flat.top, flat.bottom]).toEqual([warped.top, warped.bottom]);
});

test("tilted words show nothing of earlier ones at their edges", () => {
  const channels = { rotationY: 60, perspective: 50 };
  const fields = { motion: TextMotion.MOVE, basis: TextAnimatorBasis.WORD, overlap: 1, channels };
  const around: number[] = [];
  const drawWarpedLayer = vi.fn((source, quads) => {
    const { sx, sy, sw, sh } = quads[0];
    // Reads two rows just below the word's part of the source picture, and two pixels past its
    // right side. The sum counts alpha as well, so it is 0 only where nothing at all was drawn.
    const { data } = source.getContext("2d").getImageData(sx, sy + sh, sw + 2, 2);
    around.push(data.reduce((sum: number, value: number) => sum + value, 0));
    return null;
  });
  lendSlots(textWarp, { renderer: { drawWarpedLayer, tiltProjection: () => null } });
  addAnimated("HHHHH", 0, fields);
  stage.draw();
  hideAll();
  // The second word is shorter and smaller, so leftovers of the first would lie right around it if
  // the picture were reused without clearing.
  const small = addAnimated("HH", 0, fields);
  setComponent(world, small, world.components.TextStyle, { fontSize: 20 } as never);
  stage.draw();
  expect(around).toEqual([0, 0]);
});

test("the line under a word and the marker of a list come in with their word", () => {
  // With an overlap of 1 both words are equally far along. Otherwise one could be at rest while
  // the other moves, and the ink as a whole would not shift by one amount.
  const fields = { motion: TextMotion.MOVE, basis: TextAnimatorBasis.WORD, overlap: 1 };
  const add = (style: object, channels: object, progress: number) => {
    const text = addAnimated("HH HH", progress, { ...fields, channels });
    setComponent(world, text, world.components.TextStyle, style as never);
  };
  for (const style of [{ textDecoration: TextDecoration.UNDERLINE }, { listStyle: ListStyle.BULLET }]) {
    hideAll();
    const faint = shown(() => add(style, { opacity: 0 }, 0.25));
    // A quarter of the opacity turns black on white into about 191. A line or marker drawn at full
    // strength would be far darker than 150.
    expect(faint.darkest).toBeGreaterThan(150);
    hideAll();
    const still = shown(() => add(style, {}, 1));
    hideAll();
    const below = shown(() => add(style, { y: 60 }, 0.5));
    // At 0.5 half of the 60 is left. Top and bottom must both move by 30, so a line that stayed
    // behind would show.
    expect([below.top - still.top, below.bottom - still.bottom]).toEqual([30, 30]);
  }
});

test("letters on a path come out of windows on the path", () => {
  const path = { paths: [{ d: "M0 40 L300 40" }], w: 300, h: 80 };
  const drawn = (progress: number) => {
    hideAll();
    return shown(() => {
      const channels = { y: 40, mask: 1 };
      const fields = { motion: TextMotion.MOVE, basis: TextAnimatorBasis.WORD, overlap: 1, channels };
      const text = addAnimated("HHHH", progress, fields);
      setComponent(world, text, world.components.Size, { width: 300, height: 80 });
      setComponent(world, text, world.components.TextPath, { path, start: 0, offset: 0 });
    });
  };
  const [half, whole] = [drawn(0.5), drawn(1)];
  expect([half.left, half.right]).toEqual([whole.left, whole.right]);
  // Halfway the letters stand 20 too low, but the window cuts them off near their resting bottom
  // edge. So the top moves down while the bottom hardly does.
  expect(half.bottom - whole.bottom).toBeLessThan(4);
  expect(half.top - whole.top).toBeGreaterThan(8);
});

test("letters are as blurred at each zoom", () => {
  const widthAt = (zoom: number) => {
    hideAll();
    world.camera = { a: zoom, b: 0, c: 0, d: zoom, e: 0, f: 0 };
    const { left, right } = shown(() => {
      const fields = { motion: TextMotion.MOVE, basis: TextAnimatorBasis.LAYER, channels: { blur: 16 } };
      addAnimated("H", 0.5, fields);
    });
    // Dividing by the zoom gives the width in the text's units. Canvas filters ignore the
    // transformation, so without the scaling in `addBlur` the blur would reach only half as far at
    // zoom 2.
    return (right - left) / zoom;
  };
  expect(Math.abs(widthAt(1) - widthAt(2))).toBeLessThan(2.5);
});
