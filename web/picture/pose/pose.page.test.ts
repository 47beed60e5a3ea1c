/*
 * Checks that tilted layers look the same on the live stage and in a film, and that outlines and
 * presses agree with what is drawn. The tests build a small scene, pose layers through stand,
 * draw, and then read pixels or ask for the layer at a point. Drawing has to come before picking,
 * because a posed layer is registered while it is drawn. Films go through the image encoder and
 * are decoded to pixels, so both kinds of picture can be measured alike.
 */
import { findTopHitRegion } from "@canvas/input";
import { createImageEncoder } from "@canvas/offline";
import { addClip, addScene, animate } from "@canvas/offline/testing";
import { addShape, createStage } from "@canvas/run/stage.testing";
import { entityScreenQuad } from "@document/camera";
import { runFrameSystem } from "@document/loop";
import {
  appendChild,
  attachComponent,
  BlendMode,
  createEntity,
  deleteEntity,
  detachComponent,
  type EditorWorld,
  moveToParent,
  setComponent,
  TextAnimatorBasis,
  TextMotion,
  TransitionType,
} from "@document/world/core";
import { type Point, pointInQuad, type Quad, resizeEntity } from "@document/world/geometry";
import { addShaderEffect, findLayerEffect, formatShaderChannel, writeEffectParams } from "@picture/effects";
import { loadFontWithTimeout } from "@picture/text";
import { addText } from "@picture/text/testing";
import { expect, test } from "vitest";

type Params = Record<string, number | boolean>;

/**
 * Puts an effect on a layer with the values of its first preset, over which params are laid.
 * Returns the effect, since it is the effect and not the layer that carries the animated channels.
 */
function stand(world: EditorWorld, layer: number, params: Params, key = "transform-3d"): number {
  // The layer may have been added or resized just before, so its computed width is brought up to
  // date before it serves as the reference size.
  runFrameSystem(world, "transform");
  const definition = findLayerEffect(key)!;
  const effect = addShaderEffect(world, layer, definition);
  const refSize = world.components.Computed.width[layer];
  writeEffectParams(world, effect, definition, { ...definition.presets[0].params, refSize, ...params });
  return effect;
}

/**
 * White fails by its green and blue. Only the first three values are looked at, so a longer run of
 * pixel data can be passed as it is.
 */
const isRed = ([r, g, b]: Iterable<number>) => r > 200 && g < 60 && b < 60;

/** How many pixels of a picture are red where `quad` says they aren't, or the other way round; its edge is left out. */
function strayPixels(picture: ImageData, quad: Quad | null): number {
  const { data, width, height } = picture;
  // Four points, two pixels off in both directions, tell whether a sample lies close to the edge.
  const near: Point[] = [-2, 2].flatMap((x) => [-2, 2].map((y) => ({ x, y })));
  let strays = 0;
  // Every third pixel in both directions is enough to find a wrong area, and takes a ninth of the
  // work.
  for (let y = 3; y < height; y += 3) {
    for (let x = 3; x < width; x += 3) {
      // Half a pixel is added to test the pixel's centre. Without a quad no point is inside, so
      // any red sample counts as a stray.
      const isIn = (point: Point) => quad !== null && pointInQuad(x + 0.5 + point.x, y + 0.5 + point.y, quad);
      const within = isIn({ x: 0, y: 0 });
      // If a nearby point lies on the other side of the edge, the pixel may be a blend of both
      // colours and says nothing.
      if (near.some((point) => isIn(point) !== within)) continue;
      const at = 4 * (y * width + x);
      if (isRed(data.subarray(at, at + 3)) !== within) strays++;
    }
  }
  return strays;
}

/**
 * Renders the frames as images and decodes them, in the order asked for. A failed render throws
 * with its whole result, so that the test shows the reason.
 */
async function filmFrames(world: EditorWorld, eid: number, frames: number[]): Promise<ImageData[]> {
  const film = await createImageEncoder(world, { eid, frames, scale: 1, blob: true });
  const result = await film.render();
  if (result.type !== "success") throw new Error(JSON.stringify(result));
  return Promise.all(
    result.data.map(async ({ blob }) => {
      const bitmap = await createImageBitmap(blob!);
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext("2d")!;
      context.drawImage(bitmap, 0, 0);
      return context.getImageData(0, 0, bitmap.width, bitmap.height);
    }),
  );
}

test.each([true, false])(
  "a turning card is drawn, filmed, outlined and picked alike, its back shown: %s",
  async (backface) => {
    const { world, canvas, draw } = await createStage(480, 270);
    const { Computed } = world.components;
    const scene = addScene(world, { width: 480, height: 270, fill: 0xffffff, length: 420 });
    const card = addClip(world, scene, { x: 130, y: 60, width: 200, height: 130, fill: 0xff0000 }, 20, 400);
    setComponent(world, card, world.components.Rotation, 12);
    const effect = stand(world, card, { perspective: 60, rotateX: 10, backface });
    animate(world, effect, formatShaderChannel("transform-3d", "rotateY"), { 0: 0, 360: 360 });
    // One full turn in steps of 10 degrees, both ends included: 37 frames, each as many degrees as
    // its number.
    const frames = Array.from({ length: 37 }, (_, at) => 10 * at);
    // The card starts at frame 20 of the scene, so its own frame 0 is the film's frame 20.
    const film = await filmFrames(
      world,
      scene,
      frames.map((frame) => frame + 20),
    );
    const shown: number[] = [];
    let first: ImageData | null = null;
    for (const [at, frame] of frames.entries()) {
      // The live stage is set by the card's own time, which is why nothing is added here.
      Computed.localTime[card] = frame;
      draw();
      const onCanvas = world.ctx!.getImageData(0, 0, canvas.width, canvas.height);
      // The picture at 0 degrees is kept to compare with the one drawn after the whole turn.
      first ??= onCanvas;
      const isFacing = Math.cos((frame * Math.PI) / 180) > 0;
      // With its back hidden, a card that is turned away must leave no red at all.
      const quad = backface || isFacing ? entityScreenQuad(world, card) : null;
      // The frame number is compared too, so that a failure tells at which angle it happened.
      expect([frame, strayPixels(onCanvas, quad), strayPixels(film[at], quad)]).toEqual([frame, 0, 0]);
      // The mean of the four corners, a point inside the card as it is seen.
      const middle = entityScreenQuad(world, card).reduce(
        (sum, { x, y }) => ({ x: sum.x + x / 4, y: sum.y + y / 4 }),
        {
          x: 0,
          y: 0,
        },
      );
      const hit = findTopHitRegion(world, { clientX: middle.x, clientY: middle.y })?.target.id;
      if (hit === card) shown.push(frame);
    }
    Computed.localTime[card] = 0;
    draw();
    const again = world.ctx!.getImageData(0, 0, canvas.width, canvas.height).data;
    // Nothing from the turn may linger in reused canvases: the same pose has to give the very same
    // pixels.
    expect(again.every((value, at) => value === first!.data[at])).toBe(true);
    // Edge on, at 90 and 270 degrees, a hit is uncertain. With the back shown 34 to 37 of the
    // angles must answer; with it hidden, the front is seen from 0 to 80 and from 280 to 360,
    // which makes 18, and 17 to 19 are accepted.
    expect(shown.length).toBeGreaterThan(backface ? 33 : 16);
    expect(shown.length).toBeLessThan(backface ? 38 : 20);
  },
);

test("layers of one space hide each other by their depth, where they cross too, and so do they answer", async () => {
  const { world, draw, pixel } = await createStage(300, 200);
  const scene = addScene(world, { width: 300, height: 200, fill: 0xffffff, length: 10 });
  const box = { x: 50, y: 50, width: 200, height: 100 };
  // Lies lowest, and comes to the front where it is turned towards the viewer.
  const turned = addClip(world, scene, { ...box, fill: 0xff0000 }, 0, 10);
  const flat = addClip(world, scene, { ...box, fill: 0x0000ff }, 0, 10);
  stand(world, turned, { rotateY: 30, perspective: 0 });
  // Makes the scene sort its layers by depth. Without it the blue one, added last, would cover the
  // red one everywhere.
  stand(world, scene, { preserve3d: true, perspective: 10 }, "perspective-3d");
  draw();
  // Joins the colour that is drawn with the layer that is picked, so that a difference between the
  // two shows.
  const at = (x: number) => {
    const colour = isRed(pixel(x, 100)) ? "red" : "blue";
    return `${colour} ${findTopHitRegion(world, { clientX: x, clientY: 100 })?.target.id}`;
  };
  // The layers cross at their middle, x = 150. At 110 the red one comes towards the viewer, at 190
  // it goes back behind the blue one.
  expect([at(110), at(190)]).toEqual([`red ${turned}`, `blue ${flat}`]);
  const [filmed] = await filmFrames(world, scene, [0]);
  // Four bytes for each pixel in rows of 300: for x = 110 the red value of row 100 is at 4 * 30110
  // = 120440.
  const inFilm = (x: number) => filmed.data.subarray(4 * (100 * 300 + x), 4 * (100 * 300 + x) + 3);
  expect([isRed(inFilm(110)), isRed(inFilm(190))]).toEqual([true, false]);

  setComponent(world, flat, world.components.Appearance, { opacity: 0.5 });
  runFrameSystem(world, "motion");
  draw();
  // What stands behind it shows through.
  const [red, green, blue] = pixel(190, 100);
  // Half blue over red gives about 128 for both. Divided by 32 and rounded, values from 112 to 143
  // count as 4, so small rounding differences don't matter.
  expect([Math.round(red / 32), green, Math.round(blue / 32)]).toEqual([4, 0, 4]);
});

test("a space within another one leaves the pictures of that one alone", async () => {
  const { world, draw, pixel } = await createStage(300, 200);
  const scene = addScene(world, { width: 300, height: 200, fill: 0xffffff, length: 10 });
  const frame = addClip(world, scene, { x: 20, y: 20, width: 260, height: 160, fill: 0x00ff00 }, 0, 10);
  // Placed within the frame at 20, 20, the squares start at x 50 and 150 on the scene, and at y
  // 50.
  for (const x of [30, 130])
    addShape(world, { x, y: 30, width: 60, height: 60, fill: 0xff0000, parent: frame });
  // Both containers sort by depth, so the inner group opens while the outer one is still being
  // filled.
  for (const container of [scene, frame])
    stand(world, container, { preserve3d: true, perspective: 10 }, "perspective-3d");
  draw();
  // One point in each square and one on the frame alone. A picture that the inner space had
  // overwritten would show the wrong colour or white.
  const seen = [pixel(60, 60), pixel(170, 60), pixel(150, 150)].map((colour) => colour.slice(0, 3).join());
  expect(seen).toEqual(["255,0,0", "255,0,0", "0,255,0"]);
});

test("a layer that is seen from the eye of its group looks alike in a picture of its own", async () => {
  const { world } = await createStage(300, 200);
  const scene = addScene(world, { width: 300, height: 200, fill: 0xffffff, length: 10 });
  const group = addShape(world, { width: 300, height: 200, parent: scene });
  const card = addShape(world, { x: 50, y: 50, width: 200, height: 100, fill: 0xff0000, parent: group });
  // With a perspective of 0 the card has no eye of its own, so what makes it narrower to one side
  // can only come from the group.
  stand(world, card, { rotateY: 50, perspective: 0 });
  stand(world, group, { perspective: 100 }, "perspective-3d");
  /** How high the card is near its left and near its right edge. */
  const heights = ({ data, width, height }: ImageData) => {
    const columns = Array.from({ length: width }, (_, x) => {
      let count = 0;
      // Counts the red pixels of one column, which is the card's height there.
      for (let y = 0; y < height; y++) if (isRed(data.subarray(4 * (y * width + x)))) count++;
      return count;
    }).filter((count) => count > 0);
    // The fifth column from either end, so that the soft outermost ones aren't measured.
    return [columns.at(4)!, columns.at(-5)!];
  };
  const [onScene] = await filmFrames(world, scene, [0]);
  // Here the card itself is what is filmed, so the picture is cut to it while the eye of its group
  // must still count.
  const [alone] = await filmFrames(world, card, [0]);
  const [left, right] = heights(onScene);
  // Makes sure that the perspective is strong. If both sides were equally high, a card drawn
  // without any eye would pass the comparison below.
  expect(Math.abs(left - right)).toBeGreaterThan(30);
  for (const [at, height] of heights(alone).entries())
    expect(Math.abs(height - [left, right][at])).toBeLessThan(4);
});

test("a tilted card is pressed where it is seen: beside its group's flat box, and below what nobody sees", async () => {
  const { world, draw } = await createStage(480, 270);
  const { AdjustmentLayer, Group, Interactive } = world.components;
  const scene = addScene(world, { width: 480, height: 270, fill: 0xffffff, length: 100 });
  const group = createEntity(world);
  for (const tag of [Group, Interactive]) attachComponent(world, group, tag);
  appendChild(world, group, scene);
  const card = addShape(world, { x: 150, y: 60, width: 150, height: 150, fill: 0xff0000, parent: group });
  // The card itself can't be pressed now, so a press on it has to be answered by its group.
  detachComponent(world, card, Interactive, false);
  stand(world, card, { perspective: 60, rotateY: 50 });
  draw();
  const corners = entityScreenQuad(world, card);
  // The highest corner, which belongs to the side that the perspective enlarges.
  const near = corners.reduce((a, b) => (b.y < a.y ? b : a));
  expect(near.y).toBeLessThan(50);
  const pressed = (clientX: number, clientY: number) =>
    findTopHitRegion(world, { clientX, clientY })?.target.id;
  // At y = 57 the press is above the flat box, which starts at 60, but below the corner. The
  // card's middle is at 225, so the 2 pixels lead inwards from whichever side the corner is on.
  expect(pressed(near.x + (near.x < 225 ? 2 : -2), 57)).toBe(group);

  // In front of the half that is turned away lies what has no picture.
  moveToParent(world, card, scene);
  const adjustment = createEntity(world);
  attachComponent(world, adjustment, AdjustmentLayer);
  resizeEntity(world, adjustment, { width: 480, height: 270 });
  // Added after the card, the adjustment lies over it in the order of the layers and covers the
  // whole scene.
  appendChild(world, adjustment, scene);
  attachComponent(world, card, Interactive);
  stand(world, scene, { preserve3d: true, perspective: 10 }, "perspective-3d");
  draw();
  // One point on either side of the middle at 225: the card answers on the half that comes forward
  // and also on the one behind the adjustment's plane.
  expect([pressed(210, 135), pressed(240, 135)]).toEqual([card, card]);
});

test("a tilted layer blends with the one below it, and fades with its clip, that being tilted too", async () => {
  const { world, draw, pixel } = await createStage(300, 200);
  const { Appearance, Computed, Transition } = world.components;
  const scene = addScene(world, { width: 300, height: 200, fill: 0xffffff, length: 60 });
  const box = { x: 50, y: 50, width: 200, height: 100 };
  const below = addClip(world, scene, { ...box, fill: 0x00ffff }, 0, 30);
  const above = addClip(world, scene, { ...box, fill: 0xffff00 }, 0, 30);
  for (const layer of [below, above]) stand(world, layer, { rotateY: 20 });
  setComponent(world, above, Appearance, { blendMode: BlendMode.MULTIPLY });
  draw();
  // Cyan multiplied by yellow leaves only green: each of red and blue is 0 in one of the two.
  expect(pixel(150, 100).slice(0, 3)).toEqual([0, 255, 0]);

  deleteEntity(world, above);
  const next = addClip(world, scene, { ...box, fill: 0x00ffff }, 30, 30);
  // The transition lies around the cut at frame 30, where the first clip gives way to the next,
  // and is fully black there.
  setComponent(world, below, Transition, { type: TransitionType.FADE_TO_BLACK, duration: 20 }, false);
  // Both clips are made visible by hand, since both take part at the cut.
  Computed.visibility[below] = Computed.visibility[next] = 1;
  Computed.localTime[scene] = 30;
  draw();
  // Any cyan left would mean that the tilted clip was drawn without the fade.
  expect(pixel(150, 100)).toEqual([0, 0, 0, 255]);
});

test("what lies over a tilted layer stays over it, also while tilted layers wait for each other", async () => {
  const { world, draw, pixel } = await createStage(200, 200);
  const below = addShape(world, { x: 50, y: 50, fill: 0xff0000 });
  // Flat and added later, so it is drawn directly, while the tilted layer below may still wait in
  // a batch. That batch has to be shown first.
  addShape(world, { x: 80, y: 80, width: 40, height: 40, fill: 0x0000ff });
  stand(world, below, { rotateX: 30 });
  draw();
  expect([pixel(100, 100), pixel(60, 100)]).toEqual([
    [0, 0, 255, 255],
    [255, 0, 0, 255],
  ]);
});

test("a group out of view is drawn where a tilted layer in it reaches into view", async () => {
  const { world, draw, pixel } = await createStage(200, 200);
  const group = createEntity(world);
  attachComponent(world, group, world.components.Group);
  const near = addShape(world, { x: -110, y: 50, fill: 0xff0000, parent: group });
  draw();
  // Flat, the shape doesn't reach this point, so the red found later comes from the pose alone.
  expect(isRed(pixel(20, 100))).toBe(false);
  // Brought nearer to the eye, the shape grows into view. The group's flat extent is still
  // outside, so it mustn't be skipped on account of that.
  stand(world, near, { perspective: 80, depth: 60 });
  draw();
  expect(isRed(pixel(20, 100))).toBe(true);
});

test("a word that an animation turns is seen in perspective, in the space that it lies in", async () => {
  const { world, canvas, draw } = await createStage(400, 120);
  // The letters are measured, so the font has to be there before anything is drawn.
  await loadFontWithTimeout(world, "Inter", "400", false);
  const { Group, TextAnimator } = world.components;
  const group = createEntity(world);
  attachComponent(world, group, Group);
  const text = addText(world, "HHHHHH", { x: 60, y: 30 });
  setComponent(world, text, world.components.TextStyle, { fontSize: 48 });
  appendChild(world, text, group);
  const animator = createEntity(world);
  const channels = { rotationY: -50, perspective: 100 };
  const fields = { motion: TextMotion.MOVE, basis: TextAnimatorBasis.LAYER, channels };
  setComponent(world, animator, TextAnimator, fields as never);
  appendChild(world, animator, text);
  // The animation ends at progress 1 with the letters at rest. The test sets the progress itself
  // to look at either end.
  animate(world, animator, "textAnimator.progress", { 0: 0, 30: 1 });
  /** How tall the first and the last letter are. */
  const heights = () => {
    draw();
    const { data, width, height } = world.ctx!.getImageData(0, 0, canvas.width, canvas.height);
    const columns = Array.from({ length: width }, (_, x) => {
      let ink = 0;
      // Dark pixels are counted as ink by their red value alone, as the text is drawn in dark on
      // light.
      for (let y = 0; y < height; y++) if (data[4 * (y * width + x)] < 128) ink++;
      return ink;
    }).filter((ink) => ink > 15);
    // The tallest of the four outermost columns on each side stands for the first and the last
    // letter.
    return [Math.max(...columns.slice(0, 4)), Math.max(...columns.slice(-4)), columns.length];
  };
  TextAnimator.progress[animator] = 1;
  const [left, right] = heights();
  expect(left).toBe(right);
  // Fully turned, the word is seen with the animation's own perspective, and its right end is
  // nearer.
  TextAnimator.progress[animator] = 0;
  const [far, near] = heights();
  expect(near - far).toBeGreaterThan(5);
  // A group's space without perspective takes over from the animation's own, so the turned letters
  // are all equally tall.
  stand(world, group, { perspective: 0 }, "perspective-3d");
  const [first, last] = heights();
  expect(Math.abs(first - last)).toBeLessThan(2);
});

test("in a film, a tilted layer that reaches beyond a large frame stays as sharp as in a small one", async () => {
  const { world, canvas, draw } = await createStage(3840, 2160);
  // Reaches 100 pixels beyond each side of the frame: 3840 + 200 by 2160 + 200. Its picture is
  // larger than the frame, and a limit on pixels that is too low would shrink it and blur the
  // lines.
  const layer = addShape(world, { x: -100, y: -100, width: 4040, height: 2360, fill: 0xffffff });
  // Twenty black lines with white gaps of the same width, the finest pattern that pixels can hold.
  // Any resizing turns it grey.
  for (let x = 2000; x < 2040; x += 2) {
    addShape(world, { x, y: 0, width: 1, height: 2360, fill: 0, parent: layer });
  }
  // So little that no line leaves its column.
  stand(world, layer, { perspective: 0, rotateY: 0.1 });
  world.mode = "offline-video";
  draw();
  // The layer starts at -100, so its line at 2000 is in column 1900. The 40 pixels of one row
  // cover all the lines.
  const { data } = canvas.getContext("2d")!.getImageData(1900, 1000, 40, 1);
  const columns = Array.from({ length: 40 }, (_, at) => (data[4 * at]! > 127 ? 255 : 0));
  // How far the worst pixel is from pure black or white, whichever is closer. An even grey would
  // give about 127.
  const softest = Math.max(...columns.map((wanted, at) => Math.abs(data[4 * at]! - wanted)));
  expect(softest).toBeLessThan(20);
});

test.each(["transform-3d", "perspective-3d"])(
  "what stands still in a group with %s does so while another layer flies out of it",
  async (key) => {
    const { world, draw } = await createStage(800, 400);
    const { Computed, Group } = world.components;
    const scene = addScene(world, { width: 800, height: 400, fill: 0xffffff, length: 90 });
    const group = createEntity(world);
    attachComponent(world, group, Group);
    appendChild(world, group, scene);
    const card = addClip(world, group, { x: 150, y: 100, width: 120, height: 120, fill: 0xff0000 }, 0, 90);
    const flying = addClip(world, group, { x: 300, y: 100, width: 60, height: 60, fill: 0x00ff00 }, 0, 90);
    runFrameSystem(world, "transform");
    const pose = { rotateY: 45, perspective: 60 };
    world.history.transaction("Stand", () => {
      // In the first case the group itself is tilted. In the second the card is, and the group
      // only lends its eye, so both the pivot and the eye are tested for staying put.
      if (key === "transform-3d") return stand(world, group, pose);
      stand(world, card, { ...pose, perspective: 0 });
      return stand(world, group, { perspective: 60 }, key);
    });
    // At first the content reaches from x 150 to 360, at the end to 660. A pose that followed this
    // extent would push the card aside.
    world.history.transaction("Fly", () => animate(world, flying, "position.x", { 0: 300, 60: 600 }));
    const places = [0, 30, 60].map((frame) => {
      Computed.localTime[scene] = frame;
      // Drawn twice, so that a pose which lags one frame behind a change of size would show as
      // well.
      draw();
      draw();
      // Rounded to whole pixels, since tiny differences in the sums are no movement.
      return entityScreenQuad(world, card).flatMap(({ x, y }) => [Math.round(x), Math.round(y)]);
    });
    expect(places[1]).toEqual(places[0]);
    expect(places[2]).toEqual(places[0]);
  },
);
