/*
 * Draws whole frames on a real canvas and judges them by what comes out: single pixels, the hit
 * regions that a frame leaves in the world, and errors. Before each test a new stage is made,
 * whose world the tests fill with shapes, components and, for transitions, computed times written
 * in by hand. Drawing passes and hooks are different: they sit in module-wide slots that outlast a
 * stage, so a test that lends its own must take them out again.
 */
import { addShape, createStage, type Stage } from "@canvas/run/stage.testing";
import { runFrameSystem } from "@document/loop";
import {
  appendChild,
  attachComponent,
  BlendMode,
  createEntity,
  type EditorWorld,
  EffectType,
  GeometryKind,
  hasComponent,
  PaintKind,
  queryEntities,
  StrokeAlign,
  setComponent,
  TransitionType,
} from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { hitTestEntity } from "../hit";
import { type DrawPass, drawEntity, drawHooks, drawPasses, drawView } from "./index";

const RED = 0xff0000;
const BLUE = 0x0000ff;
const red = [255, 0, 0, 255];
const blue = [0, 0, 255, 255];
const black = [0, 0, 0, 255];
const white = [255, 255, 255, 255];

let stage: Stage;
let world: EditorWorld;
// A new world also starts its entity ids anew: the first shape added gets id 1, which the region
// lists below count on.
beforeEach(async () => {
  stage = await createStage();
  world = stage.world;
});

describe("a frame", () => {
  it("shows shapes where they stand, on the background", () => {
    addShape(world, { x: 50, y: 50, fill: RED });
    stage.draw();
    expect(stage.pixel(100, 100)).toEqual(red);
    expect(stage.pixel(40, 40)).toEqual(white);
    expect(world.hitRegions.map(({ target }) => target.id)).toEqual(["canvas", 1]);
  });

  it("stays transparent in films", () => {
    world.mode = "offline-video";
    addShape(world, { x: 50, y: 50, fill: RED });
    stage.draw();
    expect(stage.pixel(40, 40)).toEqual([0, 0, 0, 0]);
    expect(world.hitRegions.map(({ target }) => target.id)).toEqual([1]);
  });

  it("follows the camera and the stacking order", () => {
    const under = addShape(world, { x: 10, y: 10, width: 40, height: 40, fill: RED });
    const over = addShape(world, { x: 30, y: 10, width: 40, height: 40, fill: BLUE });
    world.camera = { a: 2, b: 0, c: 0, d: 2, e: 5, f: 0 };
    stage.draw();
    // A canvas pixel is 2 · x + 5 across and 2 · y down. So 30, 30 shows the point 12.5, 15, which
    // only the red shape covers, and 80, 60 shows 37.5, 30, where both overlap.
    expect(stage.pixel(30, 30)).toEqual(red);
    expect(stage.pixel(80, 60)).toEqual(blue);
    setComponent(world, under, world.components.ItemIndex, 2);
    setComponent(world, over, world.components.ItemIndex, 1);
    stage.draw();
    expect(stage.pixel(80, 60)).toEqual(red);
  });

  it("leaves out a layer that throws, tells once and draws the others", () => {
    const errors = vi.spyOn(console, "error").mockImplementation(() => {});
    const frame = addShape(world, { fill: RED });
    const broken = addShape(world, { width: 20, height: 20, fill: BLUE, parent: frame });
    addShape(world, { x: 60, y: 60, width: 20, height: 20, fill: BLUE, parent: frame });
    const surface = createEntity(world);
    setComponent(world, surface, world.components.Paint, PaintKind.SURFACE);
    appendChild(world, surface, broken);
    attachComponent(world, surface, world.components.SurfaceHost, false);
    world.components.SurfaceHost[surface] = {
      draw(ctx: CanvasRenderingContext2D) {
        // The throw skips the matching restore, so the context's stack is left one level too deep.
        // The sibling drawn next must still land in its own place.
        ctx.save();
        throw new Error("broken template");
      },
    };
    stage.draw();
    stage.draw();
    expect(stage.pixel(70, 70)).toEqual(blue);
    expect(stage.pixel(90, 90)).toEqual(red);
    expect(errors).toHaveBeenCalledTimes(1);
    errors.mockRestore();
    // In a film a missing layer would go unnoticed, so there the error has to reach the caller.
    world.mode = "offline-video";
    expect(() => stage.draw()).toThrow("broken template");
  });
});

describe("frames that cut off their contents", () => {
  it("neither show nor offer what lies outside", () => {
    const frame = addShape(world, { x: 20, y: 20, width: 80, height: 80, fill: RED });
    attachComponent(world, frame, world.components.ClipsContent);
    // Positions count from the parent, so this child spans 80 to 140 on the canvas and the frame
    // ends at 100. The point at 90 is in both, the one at 110 in the child alone.
    const child = addShape(world, { x: 60, y: 60, width: 60, height: 60, fill: BLUE, parent: frame });
    stage.draw();
    expect(stage.pixel(90, 90)).toEqual(blue);
    expect(stage.pixel(110, 110)).toEqual(white);
    expect(hitTestEntity(world, child, { x: 90, y: 90 })).toBe(true);
    expect(hitTestEntity(world, child, { x: 110, y: 110 })).toBe(false);
  });

  it("cut along their shape also when strokes were drawn before", () => {
    const frame = addShape(world, {
      kind: GeometryKind.ELLIPSE,
      x: 0,
      y: 0,
      fill: RED,
      stroke: { width: 6, align: StrokeAlign.INSIDE },
    });
    attachComponent(world, frame, world.components.ClipsContent);
    addShape(world, { x: 0, y: 0, width: 50, height: 50, fill: BLUE, parent: frame });
    stage.draw();
    // This corner lies within the child and within the frame's box, but outside the ellipse. A cut
    // along the box would leave it blue.
    expect(stage.pixel(5, 5)).toEqual(white);
    expect(stage.pixel(40, 40)).toEqual(blue);
  });
});

it("leaves out only those children of a frame that leave no trace on the canvas", () => {
  const frame = addShape(world, { x: -1000, y: 0, width: 3000, height: 200 });
  const add = (x: number, stroke?: { width: number }) =>
    addShape(world, { x: 1000 + x, y: 50, width: 20, height: 20, fill: RED, stroke, parent: frame });
  for (let i = 1; i <= 20; i++) add(-100 * i);
  // Its box ends at -23 + 20 = -3, just short of the canvas. Only the stroke reaches column 0, so
  // leaving layers out by their box alone would lose it.
  const reaching = add(-23, { width: 10 });
  const shown = add(100);
  stage.draw();
  expect(world.hitRegions.map(({ target }) => target.id)).toEqual(["canvas", frame, reaching, shown]);
  expect([stage.pixel(0, 60), stage.pixel(110, 60)]).toEqual([black, red]);
});

it("leaves out texts whose letters lie beside the canvas", () => {
  const frame = addShape(world, { x: -1000, y: 0, width: 3000, height: 200 });
  const write = (x: number) => {
    const text = addShape(world, { x: 1000 + x, y: 50, kind: GeometryKind.TEXT, fill: RED, parent: frame });
    setComponent(world, text, world.components.Chars, "Text");
    return text;
  };
  for (let i = 2; i <= 20; i++) write(-200 * i);
  // The first one begins left of the canvas at -10, but its letters reach onto it.
  const shown = [write(-10), write(100)];
  // A text is laid out before the first frame that it may be left out of.
  runFrameSystem(world, "velkTextMeasure");
  stage.draw();
  expect(world.hitRegions.map(({ target }) => target.id)).toEqual(["canvas", frame, ...shown]);
});

it("draws another view beside the person's, also of what lies outside theirs, and what is being changed as it is", () => {
  const far = addShape(world, { x: 5000, y: 0, fill: RED });
  attachComponent(world, far, world.components.Generating);
  stage.draw();
  // A copy, since the array compared with itself would pass even if the other view had added to it
  // in place.
  const regions = [...world.hitRegions];
  const context = new OffscreenCanvas(50, 50).getContext("2d")!;
  // Half size and a shift of -2500 bring x = 5000 to 0.5 · 5000 - 2500 = 0, so the far shape fills
  // this small canvas.
  drawView(world, context, { a: 0.5, b: 0, c: 0, d: 0.5, e: -2500, f: 0 }, 1);
  expect([...context.getImageData(25, 25, 1, 1).data]).toEqual(red);
  expect(stage.pixel(25, 25)).toEqual(white);
  expect(world.hitRegions).toEqual(regions);
  expect(hasComponent(world, far, world.components.Culled)).toBe(true);
});

describe("masks", () => {
  it("cut the layer that holds them", () => {
    const shape = addShape(world, { x: 20, y: 20, fill: RED });
    // Measured from the shape, the mask covers 30 to 60 on the canvas: 45 is inside it, 80 is in
    // the shape but not in the mask.
    const mask = addShape(world, { x: 10, y: 10, width: 30, height: 30, parent: shape });
    attachComponent(world, mask, world.components.IsMask);
    stage.draw();
    expect(stage.pixel(45, 45)).toEqual(red);
    expect(stage.pixel(80, 80)).toEqual(white);
  });
});

describe("transitions", () => {
  const cut = (type: TransitionType, duration = 20, opacity = 1) => {
    const { components } = world;
    const frame = addShape(world, { fill: 0xffffff });
    const first = addShape(world, { fill: RED, parent: frame });
    const second = addShape(world, { fill: BLUE, parent: frame });
    setComponent(world, first, components.Transition, { type, duration }, false);
    // The clock has set these: the cut lies at frame 50.
    const { Computed } = components;
    Computed.start[first] = 0;
    // A duration of 20 is laid half on each side of the cut, so the transition runs from frame 40
    // to 60.
    Computed.end[first] = 50;
    Computed.start[second] = 50;
    Computed.end[second] = 100;
    Computed.visibility[first] = Computed.visibility[second] = 1;
    Computed.opacity[frame] = opacity;
    return (frameTime: number) => {
      Computed.localTime[frame] = frameTime;
      stage.draw();
    };
  };

  it("mixes both clips, also when the frame is drawn again without a step in time", () => {
    const showAt = cut(TransitionType.DISSOLVE);
    showAt(50);
    const mixed = stage.pixel(50, 50);
    expect(mixed[0]).toBeGreaterThan(100);
    expect(mixed[2]).toBeGreaterThan(100);
    // Setting the width empties a canvas and resets its context, so the same mixture has to be
    // made again from nothing.
    stage.canvas.width = 150;
    showAt(50);
    expect(stage.pixel(50, 50)).toEqual(mixed);
  });

  it("slides one clip out as the other comes", () => {
    const showAt = cut(TransitionType.SLIDE_FROM_RIGHT);
    showAt(50);
    // The border between the clips lies between 20 and 30 though half of the time is over, so the
    // slide doesn't run at an even pace.
    expect(stage.pixel(20, 50)).toEqual(red);
    expect(stage.pixel(30, 50)).toEqual(blue);
  });

  it("lets go of what the next clip doesn't cover as that comes", () => {
    const showAt = cut(TransitionType.DISSOLVE);
    const { Computed, Geometry } = world.components;
    Computed.width[queryEntities(world, [Geometry]).at(-1)!] = 50;
    showAt(50);
    // Red and blue hold no green, so where both clips lie it rounds to 0. At 90 only the
    // half-faded red is left over the white frame: about 128 / 64 = 2.
    expect([10, 90].map((x) => Math.round(stage.pixel(x, 50)[1]! / 64))).toEqual([0, 2]);
  });

  it.each(["DISSOLVE", "FADE_TO_WHITE", "SLIDE_FROM_LEFT", "SLIDE_FROM_RIGHT"] as const)(
    "begins with the first clip and ends with the second one as they are: %s",
    (type) => {
      const showAt = cut(TransitionType[type]);
      const { Appearance, Computed, Geometry, Rotation } = world.components;
      const clips = queryEntities(world, [Geometry]).slice(-2);
      // One is larger than what it lies in, the other one smaller.
      Computed.width[clips[0]!] = 150;
      Computed.width[clips[1]!] = 50;
      for (const clip of clips) setComponent(world, clip, Rotation, 20, false);
      runFrameSystem(world, "transform");
      setComponent(world, clips[1]!, Appearance, { blendMode: BlendMode.MULTIPLY }, false);
      const pictureAt = (time: number, ...shown: number[]) => {
        for (const clip of clips) Computed.visibility[clip] = shown.includes(clip) ? 1 : 0;
        showAt(time);
        return world.ctx!.getImageData(0, 0, 200, 200).data;
      };
      // Just outside the transition one clip alone gives the picture to compare with; inside it
      // both are visible, at its first moment and just before its last.
      for (const [during, alone, clip] of [
        [40, 30, clips[0]!],
        [59.9999, 70, clips[1]!],
      ] as const) {
        const rest = pictureAt(alone, clip);
        // This counts colour values, four to a pixel, so under 20 of 160,000 may stray by more
        // than 12, which leaves room for soft edges.
        const strays = pictureAt(during, ...clips).filter((value, at) => Math.abs(value - rest[at]!) > 12);
        expect(strays.length).toBeLessThan(20);
      }
    },
  );

  it("is black half-way through a fade to black", () => {
    cut(TransitionType.FADE_TO_BLACK)(50);
    expect(stage.pixel(50, 50)).toEqual(black);
  });

  it.each(["DISSOLVE", "FADE_TO_BLACK"] as const)(
    "fades into the next clip in a faint frame, too: %s",
    (type) => {
      const showAt = cut(TransitionType[type], 20, 0.5);
      const look = [40, 59.99].map((time) => {
        showAt(time);
        // Rounds to 0, 1 or 2 for none, about half or full. Red at half strength over white is
        // near 255, 128, 128, hence 2, 1, 1.
        return stage.pixel(50, 50).map((value) => Math.round(value / 128));
      });
      expect(look).toEqual([
        [2, 1, 1, 2],
        [1, 1, 2, 2],
      ]);
    },
  );
});

describe("passes", () => {
  it("draw a layer in another way, and the layer itself once they let it through", () => {
    const shape = addShape(world, { x: 0, y: 0, width: 20, height: 20, fill: RED });
    let isInside = false;
    const repeat: DrawPass = {
      // The pass calls back into drawing for the same layer. Without the flag it would apply again
      // there and never come to an end.
      appliesTo: (_world, eid) => eid === shape && !isInside,
      draw(passed, eid, draw) {
        isInside = true;
        draw(passed, eid);
        passed.ctx!.save();
        passed.ctx!.translate(100, 0);
        draw(passed, eid);
        passed.ctx!.restore();
        isInside = false;
        return true;
      },
    };
    // What lendSlots returns takes the pass out again, also when a check fails.
    onTestFinished(lendSlots(drawPasses, { repeat }));
    stage.draw();
    expect([stage.pixel(10, 10), stage.pixel(110, 10), stage.pixel(60, 10)]).toEqual([red, red, white]);
  });
});

describe("the layer that a move lifts", () => {
  it("is drawn above everything without regions of its own", () => {
    const lifted = addShape(world, { x: 0, y: 0, width: 50, height: 50, fill: RED });
    addShape(world, { x: 0, y: 0, width: 50, height: 50, fill: BLUE });
    world.hudMode = "moving";
    const parentMatrix = { a: 1, b: 0, c: 0, d: 1, e: 0, f: 0 };
    lendSlots(drawHooks, { lifted: () => ({ eid: lifted, parentMatrix, clip: null }) });
    stage.draw();
    // Stands before the checks, so that a failed one doesn't leave a lifted layer to later tests.
    lendSlots(drawHooks, { lifted: () => null });
    expect(stage.pixel(25, 25)).toEqual(red);
    // The canvas and the two shapes make three; the lifted drawing adds no fourth.
    expect(world.hitRegions).toHaveLength(3);
  });
});

describe("a filter", () => {
  it("blurs by the same part of the layer at every zoom", () => {
    const shape = addShape(world, { x: 20, y: 20, width: 40, height: 40, fill: 0 });
    const blur = createEntity(world);
    setComponent(world, blur, world.components.Effect, { type: EffectType.LAYER_BLUR, value: 10 });
    appendChild(world, blur, shape);
    const greyAt = (zoom: number) => {
      world.camera = { a: zoom, b: 0, c: 0, d: zoom, e: 0, f: 0 };
      stage.draw();
      // Samples 3 units left of the shape's edge at 20, whatever the zoom: pixel 17 at zoom 1,
      // pixel 51 at zoom 3. A blur of fixed pixel size would come out much lighter there at zoom
      // 3.
      return stage.pixel(17 * zoom, 40 * zoom)[0];
    };
    const once = greyAt(1);
    expect(once).toBeLessThan(250);
    expect(Math.abs(greyAt(3) - once)).toBeLessThan(25);
  });
});

it("draws one entity alone into the current space", () => {
  const shape = addShape(world, { x: 10, y: 10, width: 20, height: 20, fill: RED });
  stage.draw();
  // Replaces the camera's transform, so the shape's 10 to 30 lands at 110 to 130 across.
  world.ctx!.setTransform(1, 0, 0, 1, 100, 0);
  drawEntity(world, shape);
  expect(stage.pixel(120, 20)).toEqual(red);
});
