/*
 * Draws layers on a stage and reads single pixels back to check what the painter puts where.
 * Before each test a fresh stage and world replace the shared ones; the test then adds shapes,
 * hangs paints, shadows and effects beneath them as child entities, and calls stage.draw() before
 * it samples. A changed component is read only after another draw, so the order of change, draw
 * and sample matters throughout. Pictures also have to wait for their decoder between two draws. A
 * few helpers, such as the filter text and the tinted copies, are called directly instead.
 */
import { addShape, createStage, type Stage } from "@canvas/run/stage.testing";
import type { AssetRecord } from "@document/sources";
import {
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  EffectType,
  GeometryKind,
  PaintKind,
  ScaleMode,
  StrokeAlign,
  setComponent,
} from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { getImageDecoder } from "@picture/media/shown";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import {
  buildLayerFilter,
  captureBlurredBackdrop,
  getTintedImage,
  normalizeCssColor,
  type ShaderFillHost,
  shaderFills,
} from "./index";

/**
 * Components take colours as 0xRRGGBB numbers, while pixels come back as red, green, blue and
 * alpha bytes, hence both forms of red.
 */
const RED = 0xff0000;
const red = [255, 0, 0, 255];
const blue = [0, 0, 255, 255];
const black = [0, 0, 0, 255];
const white = [255, 255, 255, 255];

let stage: Stage;
let world: EditorWorld;
beforeEach(async () => {
  stage = await createStage();
  world = stage.world;
});

/**
 * The entity gets its components before it joins the parent, so it is complete when it is
 * appended. The returned id lets a test change or hide it later.
 */
const child = (parent: number, prepare: (eid: number) => void): number => {
  const eid = createEntity(world);
  prepare(eid);
  appendChild(world, eid, parent);
  return eid;
};

describe("strokes", () => {
  // The left edge of the shape lies at x = 50, so the two samples stand 5 pixels outside and 5
  // pixels inside it, halfway down.
  const sample = (stroke: { align?: number; width: number }, kind?: GeometryKind) => {
    addShape(world, { x: 50, y: 50, fill: RED, stroke, kind });
    stage.draw();
    return [stage.pixel(45, 100), stage.pixel(55, 100)];
  };

  // A width of 10 covers 40 to 50 outside or 50 to 60 inside. Centred it would reach only from 45
  // to 55, with both samples at its very ends, so that case takes 14 and covers 43 to 57.
  it.each([
    ["outside", StrokeAlign.OUTSIDE, 10, [black, red]],
    ["inside", StrokeAlign.INSIDE, 10, [white, black]],
    ["centred", StrokeAlign.CENTER, 14, [black, black]],
  ])("lie %s", (_name, align, width, pixels) => {
    expect(sample({ align, width })).toEqual(pixels);
  });

  it.each([
    ["outside", StrokeAlign.OUTSIDE, [black, red]],
    ["inside", StrokeAlign.INSIDE, [white, black]],
  ])("of free-form shapes lie %s too", (_name, align, pixels) => {
    const shape = addShape(world, {
      x: 50,
      y: 50,
      fill: RED,
      stroke: { align, width: 10 },
      kind: GeometryKind.PATH,
    });
    // The path is drawn in a box of 10 by 10 and has to be stretched to the layer's size.
    // Unstretched it would end at y = 60, and the samples at y = 100 would miss it.
    setComponent(world, shape, world.components.VectorPath, {
      paths: [{ d: "M0 0 L10 0 L10 10 L0 10 Z" }],
      w: 10,
      h: 10,
    });
    stage.draw();
    expect([stage.pixel(45, 100), stage.pixel(55, 100)]).toEqual(pixels);
  });

  // The box of 100 by 100 lets path units count as pixels from (50, 50). The empty stroke only
  // creates one; its real style is set on the shape afterwards.
  const addPath = (d: string, stroke: Record<string, unknown>) => {
    const shape = addShape(world, { x: 50, y: 50, fill: RED, stroke: {}, kind: GeometryKind.PATH });
    setComponent(world, shape, world.components.VectorPath, { paths: [{ d }], w: 100, h: 100 });
    setComponent(world, shape, world.components.StrokeStyle, stroke);
  };

  it.each([["inside", StrokeAlign.INSIDE] as const, ["outside", StrokeAlign.OUTSIDE] as const])(
    "of open lines lie in their middle, whatever stands %s beside them",
    (_name, align) => {
      addPath("M0 50 L100 50 M0 70 L100 70 L100 100 L0 100 Z", { width: 10, align });
      stage.draw();
      // The open line runs at y = 100 and is 10 wide, so it covers 95 to 105 whichever alignment
      // is set. Only the red channel is read, as it is 255 for white and red alike and 0 for the
      // black stroke.
      expect([93, 97, 103, 107].map((y) => stage.pixel(100, y)[0])).toEqual([255, 0, 0, 255]);
      // The closed box begins at y = 120, so these samples lie 3 pixels above and below its top
      // edge, and here the alignment does decide.
      const beside = [stage.pixel(100, 117), stage.pixel(100, 123)];
      expect(beside).toEqual(align === StrokeAlign.INSIDE ? [white, black] : [black, red]);
    },
  );

  it.each([undefined, [15, 5]])(
    "outside of a shape that lies over itself leave its inside free, with dashes %j",
    (dash) => {
      // Two squares overlap between 40 and 60. The outer stroke of each would cross the other one
      // there, and that part must not be painted.
      addPath("M0 0 H60 V60 H0 Z M40 40 H100 V100 H40 Z", { width: 10, align: StrokeAlign.OUTSIDE, dash });
      stage.draw();
      // The diagonal passes through both squares and their overlap. Its first and last pixels sit
      // on the outer corners and are left out, so 98 red ones remain.
      const along = Array.from({ length: 100 }, (_, at) => stage.pixel(50 + at, 50 + at));
      expect(along.slice(1, 99)).toEqual(Array(98).fill(red));
      // x = 56 is 6 units along the top edge from the path's start, within the first dash of 15,
      // so the same expectation holds for solid and dashed strokes.
      expect([45, 51].map((y) => stage.pixel(56, y))).toEqual([black, red]);
    },
  );

  it("of no weight aren't drawn, and a dash without a gap is a solid line", () => {
    expect(sample({ width: 0 })).toEqual([white, red]);
    addPath("M0 0 L100 0", { width: 6, dash: [10, 0] });
    stage.draw();
    // The brightest red value along the whole line must be 0, so even a faint seam between two
    // dashes would fail.
    expect(Math.max(...Array.from({ length: 100 }, (_, x) => stage.pixel(50 + x, 50)[0]!))).toBe(0);
  });

  it("may have another width on each side", () => {
    const shape = addShape(world, { x: 50, y: 50, fill: RED, stroke: { align: StrokeAlign.INSIDE } });
    // The second and fourth widths belong to the right and left sides. The other two are 0, so the
    // pixel 5 below the top edge keeps the fill's red.
    setComponent(world, shape, world.components.StrokeStyle, { sides: [0, 10, 0, 10] });
    stage.draw();
    expect([stage.pixel(55, 100), stage.pixel(145, 100), stage.pixel(100, 55)]).toEqual([black, black, red]);
  });

  it("show only the trimmed part of the outline", () => {
    const shape = addShape(world, { x: 50, y: 50, fill: RED, stroke: { width: 10 } });
    // The outline runs clockwise from the top left. Half the length of a square is its top and
    // right side, so the bottom and left sides show bare fill.
    setComponent(world, shape, world.components.PathTrim, { start: 0, end: 0.5 });
    stage.draw();
    expect([stage.pixel(100, 52), stage.pixel(147, 100)]).toEqual([black, black]);
    expect([stage.pixel(100, 147), stage.pixel(52, 100)]).toEqual([red, red]);
  });
});

describe("gradients", () => {
  const gradient = (kind: PaintKind, width = 200) => {
    const shape = addShape(world, { x: 0, y: 0, width, height: 200 });
    const paint = child(shape, (eid) => setComponent(world, eid, world.components.Paint, kind));
    // With red at 0 and blue at 1, the blue channel divided by 255 tells how far along the
    // gradient a pixel lies.
    for (const [offset, color] of [
      [0, 0xff0000],
      [1, 0x0000ff],
    ]) {
      child(paint, (eid) => setComponent(world, eid, world.components.ColorStop, { offset, color }));
    }
    stage.draw();
  };

  it("run from edge to edge", () => {
    gradient(PaintKind.LINEAR_GRADIENT);
    expect(stage.pixel(2, 100)[0]).toBeGreaterThan(245);
    expect(stage.pixel(197, 100)[2]).toBeGreaterThan(245);
  });

  it("look alike just before and when a colour in the middle has come to the end", () => {
    const shape = addShape(world, { x: 0, y: 0, width: 200, height: 200 });
    const { ColorStop, Paint } = world.components;
    const paint = child(shape, (eid) => setComponent(world, eid, Paint, PaintKind.LINEAR_GRADIENT));
    const [, middle] = [0xff0000, 0x00ff00, 0x0000ff].map((color, at) =>
      child(paint, (eid) => setComponent(world, eid, ColorStop, { offset: at / 2, color })),
    );
    // At x = 190 the run from red to green is about 95% done, which gives a green of about 242. At
    // offset 1 green and blue share a place, and green must still come first: otherwise red would
    // run straight into blue and the green would be lost.
    const greenAt = (offset: number) => {
      setComponent(world, middle, ColorStop, { offset });
      stage.draw();
      return stage.pixel(190, 100)[1];
    };
    expect(greenAt(0.999)).toBeGreaterThan(235);
    expect(greenAt(1)).toBeGreaterThan(235);
  });

  it("run from the centre outward", () => {
    gradient(PaintKind.RADIAL_GRADIENT);
    expect(stage.pixel(100, 100)[0]).toBeGreaterThan(245);
    expect(stage.pixel(100, 3)[2]).toBeGreaterThan(240);
  });

  it("run around the centre, squeezed with the box", () => {
    // The box is 100 by 200 around (50, 100), and (75, 150) lies halfway to its lower right
    // corner. Without the squeeze that point would stand at about 63 degrees, or 0.176 of a turn,
    // instead of 0.125.
    gradient(PaintKind.ANGULAR_GRADIENT, 100);
    // An eighth of the turn lies on the diagonal of the box, whatever its shape.
    expect(stage.pixel(75, 150)[2] / 255).toBeCloseTo(0.125, 1);
    // The upper right diagonal comes last, at seven eighths, because the turn starts pointing
    // right and goes clockwise.
    expect(stage.pixel(75, 50)[2] / 255).toBeCloseTo(0.875, 1);
  });

  it("colour strokes", () => {
    const shape = addShape(world, { x: 20, y: 20, stroke: { width: 20 } });
    // A stroke is an entity of its own, reached through the cache, so it can carry a gradient
    // paint and have colour stops as children just as a fill does.
    const stroke = world.components.Cache.strokes[shape][0];
    setComponent(world, stroke, world.components.Paint, PaintKind.ANGULAR_GRADIENT);
    child(stroke, (eid) => setComponent(world, eid, world.components.ColorStop, { color: RED }));
    stage.draw();
    expect(stage.pixel(20, 70)).toEqual(red);
    expect(stage.pixel(70, 70)).toEqual(white);
  });

  // Such a line has a box without width or without height, so a gradient measured on that box has
  // no extent in one direction. The stroke must be coloured all the same.
  it.each([
    ["upright", "linear", 0, 100, PaintKind.LINEAR_GRADIENT],
    ["level", "angular", 100, 0, PaintKind.ANGULAR_GRADIENT],
  ])("colour an %s line as well: %s", (_direction, _name, width, height, kind) => {
    const { ColorStop, Paint, VectorPath } = world.components;
    const sketch = { kind: GeometryKind.PATH, x: 50, y: 50, width, height, stroke: { width: 20 } };
    const line = addShape(world, sketch);
    setComponent(world, line, VectorPath, { paths: [{ d: `M0 0L${width} ${height}` }], w: width, h: height });
    const stroke = world.components.Cache.strokes[line][0];
    setComponent(world, stroke, Paint, kind);
    child(stroke, (eid) => setComponent(world, eid, ColorStop, { color: RED }));
    stage.draw();
    // The stroke covers 40 to 60 across the line, so 42 and 58 lie near its two borders. The level
    // line is sampled along y, the upright one along x.
    expect([42, 58].map((at) => (width ? stage.pixel(100, at) : stage.pixel(at, 100)))).toEqual([red, red]);
  });
});

const shadow = (parent: number, inner: boolean, offsetX: number, spread?: number) =>
  child(parent, (eid) => {
    // A shadow is a child entity of the shape, and InnerShadow is added on top of Shadow to turn
    // it inward. Without a given spread the component is left off altogether.
    const { Color, InnerShadow, Offset, Shadow, ShadowSpread } = world.components;
    attachComponent(world, eid, Shadow);
    if (inner) attachComponent(world, eid, InnerShadow);
    setComponent(world, eid, Color, 0);
    setComponent(world, eid, Offset, { x: offsetX, y: 0 });
    if (spread !== undefined) setComponent(world, eid, ShadowSpread, spread);
  });

describe("shadows", () => {
  it("fall beside the shape, and grow by their spread", () => {
    const shape = addShape(world, { x: 40, y: 40, width: 60, height: 60, fill: RED });
    shadow(shape, false, 20);
    stage.draw();
    // The shape covers 40 to 100, and its shadow moved by 20 covers 60 to 120 across at the same
    // height. It shows at x = 110, not above y = 40, and lies beneath the shape at x = 70.
    expect([stage.pixel(110, 70), stage.pixel(110, 35), stage.pixel(70, 70)]).toEqual([black, white, red]);
    shadow(shape, false, 0, 10);
    stage.draw();
    // Grown by 10 on each side the second shadow covers 30 to 110, so it shows at 35 but not at
    // 25.
    expect([stage.pixel(70, 35), stage.pixel(35, 70), stage.pixel(70, 25)]).toEqual([black, black, white]);
  });

  it("are those of the strokes where a shape has no fill", () => {
    const shape = addShape(world, { x: 40, y: 40, width: 60, height: 60, stroke: { color: RED, width: 10 } });
    shadow(shape, false, 20);
    stage.draw();
    // The shadow is hollow like the stroke: its right side falls on x = 120, while x = 80 in the
    // middle stays white.
    expect([stage.pixel(120, 70), stage.pixel(80, 70), stage.pixel(40, 70)]).toEqual([black, white, red]);
    for (const stroke of world.components.Cache.strokes[shape]) {
      attachComponent(world, stroke, world.components.Hidden);
    }
    stage.draw();
    expect(stage.pixel(120, 70)).toEqual(white);
  });

  it("fall inside the shape and not beside it", () => {
    const shape = addShape(world, { x: 40, y: 40, width: 60, height: 60, fill: RED });
    shadow(shape, true, 10);
    stage.draw();
    // Moved right by 10, the inner shadow leaves a dark band from 40 to 50 along the left edge,
    // and nothing beyond the right edge at 100.
    expect([stage.pixel(45, 70), stage.pixel(60, 70), stage.pixel(105, 70)]).toEqual([black, red, white]);
  });
});

describe("filters", () => {
  it("list what changes the layer", () => {
    const shape = addShape(world, { fill: RED });
    const effect = (type: EffectType, value: number) =>
      child(shape, (eid) => setComponent(world, eid, world.components.Effect, { type, value }));
    setComponent(world, shape, world.components.Blur, 3);
    effect(EffectType.BRIGHTNESS, 1.5);
    const sepia = effect(EffectType.SEPIA, 1);
    // The brightness of 1.5 has no part in the expected text, unlike the 0.5 added below.
    expect(buildLayerFilter(world, shape)).toBe("blur(3px) sepia(1)");
    attachComponent(world, sepia, world.components.Hidden);
    effect(EffectType.BRIGHTNESS, 0.5);
    // The last argument scales lengths only: a blur of 3 becomes 6px, while the brightness stays
    // 0.5. The hidden sepia drops out.
    expect(buildLayerFilter(world, shape, 2)).toBe("blur(6px) brightness(0.5)");
  });

  it("blur what lies beneath a layer, only inside it", () => {
    addShape(world, { x: 0, y: 0, width: 100, height: 200, fill: 0 });
    const glass = addShape(world, { x: 50, y: 50, width: 100, height: 100 });
    child(glass, (eid) =>
      setComponent(world, eid, world.components.Effect, { type: EffectType.BACKGROUND_BLUR, value: 20 }),
    );
    stage.draw();
    // The black ends at x = 100, in the middle of the glass. Within the glass each side bleeds
    // into the other, while at y = 20, above it, the edge stays sharp.
    expect(stage.pixel(102, 100)[0]).toBeLessThan(240);
    expect(stage.pixel(98, 100)[0]).toBeGreaterThan(15);
    expect([stage.pixel(98, 20), stage.pixel(102, 20)]).toEqual([black, white]);
    expect(captureBlurredBackdrop(world.ctx!, 0, 10, 4)).toBeNull();
  });
});

describe("pictures", () => {
  const picture = async (bytes: BlobPart, type: string, prepare?: (fill: number) => void) => {
    const file = new File([bytes], "picture", { type });
    const asset = { id: "picture", type: "IMAGE", mimeType: type, width: 40, height: 20, name: "picture" };
    const handle = { kind: "file", name: "picture", getFile: async () => file };
    world.assets.set("picture", { ...asset, handle } as unknown as AssetRecord);
    const { AssetId, Paint, ScaleMode: mode } = world.components;
    const shape = addShape(world, { x: 50, y: 50, width: 100, height: 100 });
    const fill = child(shape, (eid) => {
      setComponent(world, eid, Paint, PaintKind.IMAGE);
      setComponent(world, eid, AssetId, "picture");
      setComponent(world, eid, mode, ScaleMode.COVER);
      prepare?.(eid);
    });
    stage.draw();
    // Decoding is asynchronous, so the picture can show only in the draw after this wait. The wait
    // must also settle for bytes that can't be read, since that test comes through here too.
    await getImageDecoder(world, fill)!.decoder.init();
    stage.draw();
  };

  /** Red on the left, blue on the right. */
  const twoColours = async () => {
    const canvas = new OffscreenCanvas(40, 20);
    const ctx = canvas.getContext("2d")!;
    ctx.fillStyle = "red";
    ctx.fillRect(0, 0, 20, 20);
    ctx.fillStyle = "blue";
    ctx.fillRect(20, 0, 20, 20);
    return canvas.convertToBlob();
  };

  it("cover the shape, or sit where their crop puts them", async () => {
    await picture(await twoColours(), "image/png");
    // The picture of 40 by 20 is scaled by 5 to cover 100 by 100, which cuts 50 pixels off each
    // side and puts the border between the colours at x = 100.
    expect([stage.pixel(60, 100), stage.pixel(140, 100), stage.pixel(40, 100)]).toEqual([red, blue, white]);
    const { ImageCrop, Paint, ScaleMode: mode } = world.components;
    // The paint store is indexed by entity, so the position of the only image paint is the id of
    // that fill.
    const fill = Paint.indexOf(PaintKind.IMAGE);
    setComponent(world, fill, mode, ScaleMode.CROP);
    // Turned clockwise, the left side comes to lie on top.
    setComponent(world, fill, ImageCrop, [1, 1, 1, 0.5, 0.5]);
    stage.draw();
    expect([stage.pixel(60, 60), stage.pixel(140, 60), stage.pixel(60, 140)]).toEqual([red, red, blue]);
  });

  it("go through a shader as they show: turned, faint or recoloured", async () => {
    // This shader merely copies its source into the rectangle it is handed, so the result must
    // match the plain drawing, and a difference points to how the source was prepared.
    const glass: ShaderFillHost = {
      ready: true,
      draw: (ctx, _width, _height, source, _across, _down, [x, y, w, h]) =>
        ctx.drawImage(source!, x, y, w, h),
    };
    const shape =
      '<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><path d="M0 0h20v20H0z"/></svg>';
    const { Appearance, Color, ImageCrop, Paint, ScaleMode: mode } = world.components;
    await picture(shape, "image/svg+xml", (fill) => setComponent(world, fill, Color, RED));
    const fill = Paint.indexOf(PaintKind.IMAGE);
    setComponent(world, fill, mode, ScaleMode.CROP);
    setComponent(world, fill, ImageCrop, [1, 1, 1, 0.5, 0.5]);
    setComponent(world, fill, Appearance, { opacity: 0.5 });
    const seen = () => {
      stage.draw();
      return [60, 140].flatMap((y) => [60, 140].map((x) => stage.pixel(x, y)));
    };
    const plain = seen();
    // Turned, the painted half lies on top, where red at half strength over white leaves a green
    // of 127. The precision of -1 allows a difference of less than 5.
    expect(plain.map(([, green]) => green)).toEqual(
      [127, 127, 255, 255].map((value) => expect.closeTo(value, -1)),
    );
    // What lendSlots returns is run when the test ends, so the lent shader slot doesn't outlast
    // it.
    onTestFinished(lendSlots(shaderFills, { shaders: { hostOf: () => glass, uniformsOf: () => ({}) } }));
    child(world.entities.parents[fill]!, (eid) => setComponent(world, eid, Paint, PaintKind.SHADER));
    expect(seen()).toEqual(plain.map((pixel) => pixel.map((value) => expect.closeTo(value, -1))));
    // A new colour on the picture must reach the shader's source as well, not just the picture
    // drawn plainly.
    setComponent(world, fill, Color, 0x0000ff);
    expect(seen()[0]).toEqual([127, 127, 255, 255].map((value) => expect.closeTo(value, -1)));
  });

  it("with holes throw a shadow of what they show", async () => {
    const canvas = new OffscreenCanvas(20, 20);
    const ctx = canvas.getContext("2d")!;
    ctx.fillStyle = "red";
    ctx.fillRect(0, 0, 10, 20);
    await picture(await canvas.convertToBlob(), "image/png");
    const shape = world.entities.parents[world.components.Paint.indexOf(PaintKind.IMAGE)]!;
    shadow(shape, false, 30);
    stage.draw();
    // The red part covers 50 to 100 and its shadow 80 to 130. A shadow of the whole box would
    // reach 180 and darken x = 170.
    expect([90, 120, 140, 170].map((x) => stage.pixel(x, 100))).toEqual([red, black, white, white]);
    setComponent(world, shape, world.components.Blur, 2);
    stage.draw();
    expect(stage.pixel(115, 100)[0]).toBeLessThan(40);
  });

  it.each([
    ["one colour take", "", red],
    ["several keep their own, whatever", '<path fill="blue" d="M0 0h40v20H0z"/><path fill="lime"/>', blue],
  ])("in %s the colour of their fill", async (_colours, more, shown) => {
    // The drawing starts out black. In the second case a blue path covers it, and the lime one has
    // no data: it paints nothing but adds another colour.
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="40" height="20"><path d="M0 0h40v20H0z"/>${more}</svg>`;
    await picture(svg, "image/svg+xml", (fill) => setComponent(world, fill, world.components.Color, RED));
    expect(stage.pixel(100, 100)).toEqual(shown);
  });

  it("that can't be read leave a dark red shape", async () => {
    const errors = vi.spyOn(console, "error").mockImplementation(() => {});
    await picture("no picture", "image/png");
    expect(stage.pixel(100, 100)).toEqual([0x5c, 0x28, 0x28, 255]);
    errors.mockRestore();
  });
});

describe("shader fills", () => {
  const host = (ready: boolean): ShaderFillHost => ({
    ready,
    draw(ctx, width, height) {
      ctx.fillStyle = "red";
      ctx.fillRect(0, 0, width, height);
    },
  });

  it.each([
    [true, red],
    [false, white],
  ])("draw inside the shape once their program is ready: %s", (ready, color) => {
    const shape = addShape(world, { x: 50, y: 50, kind: GeometryKind.ELLIPSE });
    child(shape, (eid) => setComponent(world, eid, world.components.Paint, PaintKind.SHADER));
    lendSlots(shaderFills, { shaders: { hostOf: () => host(ready), uniformsOf: () => ({}) } });
    stage.draw();
    expect(stage.pixel(100, 100)).toEqual(color);
    // The corner of the box lies outside the ellipse, so it stays white although the host paints
    // the full rectangle.
    expect(stage.pixel(52, 52)).toEqual(white);
  });
});

it("recolours a picture once for each colour and size", () => {
  const picture = new OffscreenCanvas(10, 10);
  picture.getContext("2d")!.fillRect(0, 0, 5, 10);
  const ctx = world.ctx!;
  const tinted = getTintedImage(ctx, picture, RED, 40, 40)!;
  expect([...tinted.getContext("2d")!.getImageData(5, 5, 1, 1).data]).toEqual(red);
  expect([...tinted.getContext("2d")!.getImageData(60, 5, 1, 1).data]).toEqual([0, 0, 0, 0]);
  // Wiping the returned canvas exposes a repaint: the next call must hand back the same canvas,
  // still empty.
  tinted.getContext("2d")!.clearRect(0, 0, 64, 64);
  expect(getTintedImage(ctx, picture, RED, 40, 40)).toBe(tinted);
  expect([...tinted.getContext("2d")!.getImageData(5, 5, 1, 1).data]).toEqual([0, 0, 0, 0]);
  // The width is capped at 2048 however large the request, and a width of 0 gives null instead of
  // an empty canvas.
  expect(getTintedImage(ctx, picture, RED, 1e6, 10)!.width).toBe(2048);
  expect(getTintedImage(ctx, picture, RED, 0, 10)).toBeNull();
});

// Space and case don't matter, and a colour with transparency takes the rgba form. Null stands for
// text that names no colour by itself, such as currentColor, which depends on where it is used.
it.each([
  [" Red ", "#ff0000"],
  ["rgb(0 0 255 / 50%)", "rgba(0, 0, 255, 0.5)"],
  ["currentColor", null],
  ["url(#a)", null],
  ["nonsense", null],
])("reads the colour %j as %j", (text, colour) => expect(normalizeCssColor(text)).toBe(colour));
