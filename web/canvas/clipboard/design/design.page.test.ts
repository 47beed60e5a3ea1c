/*
 * Pastes packed design clipboards into an editor world in the browser and checks what arrives:
 * pixels, texts, positions, notices and undo steps. The table of cases pairs node sketches with a
 * function that draws the same picture on a plain canvas; one test pastes each case, renders the
 * resulting scene and compares the two. The later tests follow pictures, components, the choice of
 * container and damaged data. They share `world` and `told`, which are renewed before each test,
 * so no test depends on another having run.
 */
import { createImageEncoder } from "@canvas/offline";
import { loadEngineParts } from "@canvas/run";
import { addShape } from "@canvas/run/stage.testing";
import { settleSubtree } from "@document/transforms";
import {
  attachComponent,
  createEditorWorld,
  createEntity,
  createInertStore,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  noneOf,
  parentOf,
  queryEntities,
} from "@document/world/core";
import { lendSlots } from "@ground/basics";
import { notices } from "@ground/page";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { pasteDesignClipboard } from ".";
import {
  colour,
  designClipboard,
  messageOf,
  type NodeSketch,
  packClipboard,
  pathBytes,
  solid,
  writeMessage,
  writeSchema,
} from "./testing/fixture";

/**
 * Replaced before each test, so undo labels and layers start from nothing.
 */
let world: EditorWorld;
const told: string[] = [];
/**
 * The bar stays even without a description, which is why expected notices such as "Pasted 1 frame
 * from Figma|" end with it.
 */
const tell = (title: string, description = "") => void told.push([title, description].join("|"));
// Done once for the whole module. All four kinds of notice land in the same list in the order they
// are told, so the tests see their wording but not their kind.
lendSlots(notices, { success: tell, info: tell, warning: tell, error: tell });

beforeEach(async () => {
  await loadEngineParts();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // Emptied in place, because `tell` holds on to this very array.
  told.length = 0;
  world = createEditorWorld(crypto.randomUUID(), new AudioContext(), createInertStore());
});
afterEach(async () => {
  vi.restoreAllMocks();
  // Each test opens an audio context of its own, and browsers limit how many may be open at once.
  await world.audio.close();
});

/**
 * Entities marked as deleted don't count, so an empty answer after an undo means that nothing of
 * the paste is left alive.
 */
const layers = () => queryEntities(world, [noneOf(world.components.Deleted)]);
const [W, H] = [300, 200];

/**
 * Renders frame 0 of the first scene found, so the paste must have made one; the cases get theirs
 * from the outer frame. The picture is drawn unscaled, so a scene of the wrong size would show up
 * as different pixels.
 */
async function pixelsOfScene(): Promise<OffscreenCanvas> {
  const scene = layers().find((eid) => hasComponent(world, eid, world.components.Scene))!;
  const result = await (await createImageEncoder(world, { eid: scene, frames: [0], blob: true })).render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  const canvas = new OffscreenCanvas(W, H);
  canvas.getContext("2d")!.drawImage(await createImageBitmap(result.data[0]!.blob!), 0, 0);
  return canvas;
}

/**
 * In steps of a colour channel from 0 to 255. A difference of exactly 24 still passes, which
 * leaves room for the softened edges of two renderers.
 */
const VISIBLE = 24;
/** The share of pixels that look different. */
function difference(a: OffscreenCanvas, b: OffscreenCanvas): number {
  // Four bytes for each pixel, in the order red, green, blue, alpha. The loop moves by four and
  // compares the first three, so alpha plays no part; one channel that is too far off is enough to
  // count the pixel.
  const [x, y] = [a, b].map((canvas) => canvas.getContext("2d")!.getImageData(0, 0, W, H).data);
  let different = 0;
  for (let at = 0; at < x!.length; at += 4) {
    if ([0, 1, 2].some((part) => Math.abs(x![at + part]! - y![at + part]!) > VISIBLE)) different++;
  }
  return different / (W * H);
}

/**
 * May answer a promise, because the case with texts has to wait for its fonts.
 */
type Draw = (context: OffscreenCanvasRenderingContext2D) => void | Promise<void>;
const STOPS = [
  { color: colour(0xff0000), position: 0 },
  { color: colour(0x0000ff), position: 1 },
];
const withStops = (gradient: CanvasGradient) => {
  gradient.addColorStop(0, "#f00");
  gradient.addColorStop(1, "#00f");
  return gradient;
};
/**
 * The outline crosses itself, so the winding rule matters: with "ODD" the middle of the star stays
 * empty. Its numbers fit the node's own box of 100 by 90.
 */
const STAR = pathBytes("M", 50, 0, "L", 80, 90, "L", 0, 35, "L", 100, 35, "L", 20, 90, "Z");

/**
 * Each key becomes the beginning of a test name that goes on with "look as the browser draws
 * them", hence the comma at the end of one of them. A `commandsBlob` is an index into `blobs`.
 */
const CASES: Record<string, { children: NodeSketch[]; blobs?: Uint8Array[]; draw: Draw }> = {
  "turned and rounded boxes with strokes": {
    children: [
      {
        type: "ROUNDED_RECTANGLE",
        x: 60,
        y: 20,
        w: 100,
        h: 60,
        turn: 30,
        cornerRadius: 16,
        opacity: 0.5,
        fillPaints: [solid(0xff8800)],
      },
      {
        ...{ type: "ELLIPSE", x: 170, y: 40, w: 100, h: 70, fillPaints: [solid(0x00aa55)] },
        ...{ strokePaints: [solid(0x222222)], strokeWeight: 8, strokeAlign: "INSIDE" },
      },
    ],
    draw(context) {
      context.save();
      // The box turns about its top left corner, not its middle, so the canvas is moved to 60, 20
      // before it is turned; 30 degrees are π / 6.
      context.translate(60, 20);
      context.rotate(Math.PI / 6);
      context.globalAlpha = 0.5;
      context.fillStyle = "#f80";
      context.beginPath();
      context.roundRect(0, 0, 100, 60, 16);
      context.fill();
      context.restore();
      context.globalAlpha = 1;
      context.fillStyle = "#222";
      context.beginPath();
      // The box at 170, 40 of 100 by 70 has its middle at 220, 75 and radii of 50 and 35. A stroke
      // of 8 on the inside leaves 42 and 27, and "evenodd" fills just the ring between the two
      // ellipses. The end angle of 7 is more than 2π, so each is closed.
      context.ellipse(220, 75, 50, 35, 0, 0, 7);
      context.ellipse(220, 75, 42, 27, 0, 0, 7);
      context.fill("evenodd");
      context.fillStyle = "#0a5";
      context.beginPath();
      context.ellipse(220, 75, 42, 27, 0, 0, 7);
      context.fill();
    },
  },
  "gradients of three kinds": {
    children: [
      {
        ...{ type: "RECTANGLE", x: 10, y: 10, w: 160, h: 80 },
        // From the left bottom corner to the right top corner.
        fillPaints: [
          {
            type: "GRADIENT_LINEAR",
            stops: STOPS,
            transform: { m00: 0.8, m01: -0.2, m02: 0.2, m10: 0, m11: 1, m12: 0 },
          },
        ],
      },
      {
        type: "RECTANGLE",
        x: 190,
        y: 10,
        w: 100,
        h: 100,
        fillPaints: [{ type: "GRADIENT_RADIAL", stops: STOPS }],
      },
      {
        type: "RECTANGLE",
        x: 10,
        y: 110,
        w: 80,
        h: 80,
        fillPaints: [{ type: "GRADIENT_ANGULAR", stops: STOPS }],
      },
    ],
    draw(context) {
      // The transform leads from the box to the gradient: 0.8x − 0.2y + 0.2 is 0 at the left
      // bottom corner (0, 1) and 1 at the right top corner (1, 0). On the canvas these corners are
      // 10, 90 and 170, 10.
      context.fillStyle = withStops(context.createLinearGradient(10, 90, 170, 10));
      context.fillRect(10, 10, 160, 80);
      // Without a transform the gradient fits the box: the middle of 190, 10 with a size of 100 is
      // 240, 60, and the last stop is reached at a radius of 50.
      context.fillStyle = withStops(context.createRadialGradient(240, 60, 0, 240, 60, 50));
      context.fillRect(190, 10, 100, 100);
      // Starts to the right of the middle, at angle 0, and runs clockwise.
      context.fillStyle = withStops(context.createConicGradient(0, 50, 150));
      context.fillRect(10, 110, 80, 80);
    },
  },
  "vectors, also in groups that are turned": {
    blobs: [STAR],
    children: [
      {
        ...{ type: "GROUP", x: 150, y: 20, turn: 40, w: 200, h: 90 },
        children: [
          {
            type: "STAR",
            x: 0,
            y: 0,
            w: 100,
            h: 90,
            fillPaints: [solid(0x3355ff)],
            fillGeometry: [{ windingRule: "ODD", commandsBlob: 0 }],
          },
        ],
      },
      { type: "LINE", x: 10, y: 180, w: 200, h: 0, strokePaints: [solid(0xcc0000)], strokeWeight: 6 },
    ],
    draw(context) {
      context.save();
      context.translate(150, 20);
      // Only the group is turned. The star keeps its place at 0, 0 within it, so moving and
      // turning the canvas once is enough.
      context.rotate((40 * Math.PI) / 180);
      context.fillStyle = "#35f";
      context.fill(new Path2D("M50 0L80 90L0 35L100 35L20 90Z"), "evenodd");
      context.restore();
      context.fillStyle = "#c00";
      // The line has no height. Its stroke of 6 lies half on each side of y 180, so it covers 177
      // to 183.
      context.fillRect(10, 177, 200, 6);
    },
  },
  "strokes of frames, over what they hold,": {
    children: [
      {
        ...{ type: "FRAME", x: 50, y: 50, w: 120, h: 80, fillPaints: [solid(0xdddddd)] },
        ...{ strokePaints: [solid(0x0044cc)], strokeWeight: 12, strokeAlign: "CENTER" },
        children: [{ type: "RECTANGLE", x: 60, y: 40, w: 200, h: 200, fillPaints: [solid(0xff3300)] }],
      },
    ],
    draw(context) {
      context.fillStyle = "#04c";
      // A centred stroke of 12 reaches 6 beyond the frame and 6 into it: 50 − 6 = 44 outside, with
      // 132 by 92, and 56 inside, with 108 by 68.
      context.fillRect(44, 44, 132, 92);
      context.fillStyle = "#ddd";
      context.fillRect(56, 56, 108, 68);
      context.fillStyle = "#f30";
      // The child starts at 50 + 60 = 110 and 50 + 40 = 90. It is cut at the inner edge of the
      // stroke, 164 and 124, which leaves 54 by 34: the stroke lies over the child, not under it.
      context.fillRect(110, 90, 54, 34);
    },
  },
  "what a mask lets through": {
    children: [
      { type: "RECTANGLE", x: 0, y: 0, w: 60, h: 60, fillPaints: [solid(0x00cc00)] },
      { type: "ELLIPSE", x: 50, y: 30, w: 140, h: 140, mask: true, fillPaints: [solid(0)] },
      { type: "RECTANGLE", x: 0, y: 0, w: 300, h: 100, fillPaints: [solid(0xcc00cc)] },
    ],
    // The green box comes before the mask and stays whole, so it is drawn before the clip is set.
    // The mask's ellipse has its middle at 120, 100 and a radius of 70; its own black fill must
    // not appear.
    draw(context) {
      context.fillStyle = "#0c0";
      context.fillRect(0, 0, 60, 60);
      context.beginPath();
      context.ellipse(120, 100, 70, 70, 0, 0, 7);
      context.clip();
      context.fillStyle = "#c0c";
      context.fillRect(0, 0, 300, 100);
    },
  },
  "texts with parts of their own": {
    children: [
      {
        ...{ type: "TEXT", x: 20, y: 30, w: 260, h: 48, fontSize: 32, textAutoResize: "WIDTH_AND_HEIGHT" },
        ...{ fontName: { family: "Inter", style: "Regular", postscript: "" }, fillPaints: [solid(0x112233)] },
        // The letters then stand on whole pixels, where the browser puts them anyway.
        lineHeight: { value: 46.72, units: "PIXELS" },
        textData: {
          characters: "Harbour lights",
          characterStyleIDs: [...Array(8).fill(0), ...Array(6).fill(7)],
          styleOverrideTable: [
            {
              styleID: 7,
              fontName: { family: "Inter", style: "Bold", postscript: "" },
              fillPaints: [solid(0xdd2200)],
            },
          ],
        },
      },
    ],
    async draw(context) {
      const fonts = ["400 32px Inter", "700 32px Inter"];
      // Both fonts have to be there before anything is measured or drawn, or the canvas would use
      // another font without complaint.
      await Promise.all(fonts.map((font) => document.fonts.load(font)));
      // Without it the browser bends letters to whole pixels, as only its own pages show them.
      context.textRendering = "geometricPrecision";
      context.font = fonts[0]!;
      context.fillStyle = "#123";
      // The first style covers eight characters, the space included, so the bold part begins where
      // their measured width ends.
      const { width } = context.measureText("Harbour ");
      const baseline = 65;
      context.fillText("Harbour ", 20, baseline);
      context.font = fonts[1]!;
      context.fillStyle = "#d20";
      context.fillText("lights", 20 + width, baseline);
    },
  },
};

test.each(Object.entries(CASES))(
  "%s look as the browser draws them",
  async (_name, { children, blobs, draw }) => {
    // The frame becomes the scene that is rendered. Its place at 500, 80 must not shift the
    // picture, and its white fill matches the canvas filled below.
    const frame = {
      type: "FRAME",
      name: "Card",
      x: 500,
      y: 80,
      w: W,
      h: H,
      fillPaints: [solid(0xffffff)],
      children,
    };
    await pasteDesignClipboard(world, await designClipboard([frame], blobs));
    // A single notice, since without pictures there is no message that the layers are on their
    // way.
    expect(told).toEqual(["Pasted 1 frame from Figma|"]);
    const expected = new OffscreenCanvas(W, H);
    const context = expected.getContext("2d")!;
    context.fillStyle = "#fff";
    context.fillRect(0, 0, W, H);
    await draw(context);
    const share = difference(await pixelsOfScene(), expected);
    // Of 300 × 200 = 60,000 pixels, fewer than 600 may differ.
    expect(share).toBeLessThan(0.01);
    // The label counts top layers, so the frame is one layer however many children it has. One
    // undo must then take all of them away.
    expect(world.history.undoLabels).toEqual(["Paste from Figma (1 layer)"]);
    world.history.undo();
    expect(layers()).toEqual([]);
  },
);

/** A picture of four colours: red and green above blue and white. */
async function fourColours(): Promise<Uint8Array> {
  const canvas = new OffscreenCanvas(40, 20);
  const context = canvas.getContext("2d")!;
  // The lowest bit of the index picks the column and the next one the row: index 2, blue, goes to
  // 0, 10. The blob is a PNG by default, which keeps the colours exact for the comparison later.
  for (const [at, fill] of ["#f00", "#0f0", "#00f", "#fff"].entries()) {
    context.fillStyle = fill;
    context.fillRect(20 * (at % 2), 10 * (at >> 1), 20, 10);
  }
  return new Uint8Array(await (await canvas.convertToBlob()).arrayBuffer());
}

test("pictures come along once, cropped as they were, and missing ones are told of", async () => {
  // The hash is made from the blob's index, so both uses of blob 0 are the same picture. Index 9
  // points past the single blob in the copy, which makes that picture the missing one.
  const picture = (dataBlob: number, fields: object) => ({
    type: "IMAGE",
    image: { hash: new Uint8Array([dataBlob, 2]), name: "colours.png", dataBlob },
    originalImageWidth: 40,
    originalImageHeight: 20,
    ...fields,
  });
  // The right half of the picture, stretched over the box.
  const half = { m00: 0.5, m01: 0, m02: 0.5, m10: 0, m11: 1, m12: 0 };
  const frame = {
    type: "FRAME",
    w: W,
    h: H,
    children: [
      { type: "RECTANGLE", fillPaints: [picture(0, { imageScaleMode: "STRETCH", transform: half })] },
      { type: "RECTANGLE", x: 100, fillPaints: [picture(0, { imageScaleMode: "FILL" })] },
      { type: "RECTANGLE", x: 200, fillPaints: [picture(9, { imageScaleMode: "FIT" })] },
    ],
  };
  const copied = await designClipboard([frame], [await fourColours()]);
  await pasteDesignClipboard(world, copied);
  expect(told).toEqual([
    "Bringing your Figma layers in…|",
    "Pasted 1 frame from Figma|1 picture could not be loaded.",
  ]);
  // Two points in the first box and two in the second. The cropped right half shows green above
  // and white below; the filled box keeps the middle of the picture, so red at its left and green
  // at its right are both still there.
  const context = (await pixelsOfScene()).getContext("2d")!;
  const colours = [
    [10, 10],
    [90, 90],
    [110, 10],
    [190, 10],
  ].map(([x, y]) => [...context.getImageData(x!, y!, 1, 1).data.slice(0, 3)].join());
  expect(colours).toEqual(["0,255,0", "255,255,255", "255,0,0", "0,255,0"]);
  // Pasting the same copy again must reuse the asset instead of adding another. The asset's name
  // has lost the ending ".png".
  await pasteDesignClipboard(world, copied);
  expect([...world.assets.values()].map(({ name }) => name)).toEqual(["colours"]);
});

test("copies of components show what lies in them, with their own changes", async () => {
  const text = { type: "TEXT", textData: { characters: "Label" }, fillPaints: [solid(0)] };
  const id = (localID: number) => ({ sessionID: 5, localID });
  const component = { type: "SYMBOL", guid: id(1), w: 80, h: 40, children: [{ ...text, guid: id(2) }] };
  // The path names the text inside the component, and the change belongs to the first copy alone;
  // the plain copy has to keep "Label".
  const changes = [{ guidPath: { guids: [id(2)] }, textData: { characters: "Save" } }];
  const copy = { type: "INSTANCE", symbolData: { symbolID: id(1), symbolOverrides: changes } };
  const plain = { type: "INSTANCE", x: 200, symbolData: { symbolID: id(1) } };
  // The component is handed over apart from the copied layers. Two texts in the result, not three,
  // show that it is not pasted itself.
  await pasteDesignClipboard(world, await designClipboard([copy, plain], [], [component]));
  const { Chars } = world.components;
  expect(layers().flatMap((eid) => (hasComponent(world, eid, Chars) ? Chars[eid]! : []))).toEqual([
    "Save",
    "Label",
  ]);
});

test("layers go into the selected group; a text without its font arrives as its outlines", async () => {
  const { Geometry, Group, Position, Selected, VectorPath } = world.components;
  const group = createEntity(world);
  attachComponent(world, group, Group);
  const box = addShape(world, { x: 40, y: 40, width: 400, height: 200, parent: group });
  // The group's box has to be worked out before the paste, which reads it to find the middle.
  settleSubtree(world, group);
  attachComponent(world, group, Selected, false);
  // Glyph outlines are measured in font sizes with y pointing up. At size 20 and position 10, 30
  // the point 0.5, 1 becomes 10 + 10 = 20 and 30 − 20 = 10, as in the path expected below.
  const letter = pathBytes("M", 0, 0, "L", 0.5, 0, "L", 0.5, 1, "Z");
  const text = {
    type: "TEXT",
    ...{ x: 700, y: 900, w: 100, h: 40 },
    fontName: { family: "No Such Sans", style: "Bold Italic", postscript: "" },
    textData: { characters: "l" },
    derivedTextData: { glyphs: [{ commandsBlob: 0, position: { x: 10, y: 30 }, fontSize: 20 }] },
    fillPaints: [solid(0)],
  };
  await pasteDesignClipboard(world, await designClipboard([text, { ...text, x: 750 }], [letter]));
  expect(told).toEqual([
    "Pasted 2 layers from Figma|No Such Sans isn’t available here, so that text arrives as outlines.",
  ]);
  const pasted = queryEntities(world, [Selected]);
  expect(pasted.map((eid) => [parentOf(world, eid), Geometry[eid], VectorPath[eid]?.paths[0]?.d])).toEqual(
    Array(2).fill([group, GeometryKind.PATH, "M10 30L20 30L20 10Z"]),
  );
  // In the middle of the group, whose box begins at its first layer.
  expect(pasted.map((eid) => [Position.x[eid], Position.y[eid]])).toEqual([
    [165, 120],
    [215, 120],
  ]);
  expect(world.history.undoLabels.at(-1)).toBe("Paste from Figma (2 layers)");
  world.history.undo();
  expect(layers().filter((eid) => parentOf(world, eid) === group)).toEqual([box]);
});

test("layers go into the open scene when nothing takes them", async () => {
  const scene = addShape(world, { x: 100, y: 100, width: 400, height: 200 });
  attachComponent(world, scene, world.components.Scene);
  // Nothing is selected here, so the paste has to fall back on this scene.
  world.selection.scene = scene;
  const box = { type: "RECTANGLE", ...{ x: 700, y: 900, w: 100, h: 40 }, fillPaints: [solid(0)] };
  await pasteDesignClipboard(world, await designClipboard([box]));
  const [pasted] = queryEntities(world, [world.components.Selected]);
  const { x, y } = world.components.Position;
  // Positions count from the scene's corner: 200 − 50 = 150 and 100 − 20 = 80. The scene's own
  // place at 100, 100 does not enter.
  expect([parentOf(world, pasted), x[pasted], y[pasted]]).toEqual([scene, 150, 80]);
});

test("damaged copies are refused in one sentence and change nothing, however they are packed", async () => {
  const children = [
    { type: "RECTANGLE", fillPaints: [solid(0xff0000)] },
    { type: "TEXT", textData: { characters: "Hi" } },
  ];
  const [schema, message] = [
    writeSchema(),
    writeMessage(messageOf([{ type: "FRAME", children }], [pathBytes("M", 1, 2)])),
  ];
  // The whole data is pasted first, so a later refusal comes from the damage and not from the data
  // itself. The undo empties the world again for the loop.
  await pasteDesignClipboard(world, await packClipboard(schema, message, "zstd"));
  expect(told).toEqual(["Pasted 1 frame from Figma|"]);
  world.history.undo();
  const whole = await packClipboard(schema, message);
  // Three ways to break the page itself: its end cut off, four letters too many at the start of
  // the data, and no data at all.
  const html = [
    whole.slice(0, -60),
    whole.replace("(figma)", "(figma)AAAA"),
    whole.replace(/\(figma\).*\(\/figma\)/, "(figma)(/figma)"),
  ];
  // A fixed seed gives the same damage in each run, so a failure can be repeated. The product
  // stays below 2 to the power of 53, so the remainder is exact.
  let seed = 7;
  const random = (below: number) => {
    seed = (seed * 48_271) % 2_147_483_647;
    return seed % below;
  };
  for (let i = 0; i < 60; i++) {
    // Even rounds damage the message, odd ones the schema, while the other half stays whole. The
    // copy made by `slice` keeps the originals intact for the next round.
    const damaged = (i % 2 ? schema : message).slice();
    for (let n = 0; n < 3; n++) damaged[random(damaged.length)] = random(256);
    html.push(await packClipboard(i % 2 ? damaged : schema, i % 2 ? message : damaged));
  }
  let refused = 0;
  for (const page of html) {
    told.length = 0;
    // Compared after a refusal, to show that not even an empty undo step was left behind.
    const step = world.history.newestSerial;
    await pasteDesignClipboard(world, page);
    expect(told.length).toBe(1);
    if (/^(Couldn’t paste|Nothing to paste)/.test(told[0]!)) {
      refused++;
      // Damage that can still be read may paste something; that is undone, so the next page again
      // starts from an empty world.
      expect(world.history.newestSerial).toBe(step);
    } else world.history.undo();
    expect(layers()).toEqual([]);
  }
  // Keeps the test from passing when hardly any of the 63 pages was really damaged.
  expect(refused).toBeGreaterThan(10);
});
