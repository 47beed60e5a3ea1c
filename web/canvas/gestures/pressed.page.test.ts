/*
 * Fills a canvas with random layers from a fixed seed, draws it and compares what the pixels show
 * with what a press would hit. A fill colour is the link between the two: the map that fillWorld
 * returns leads from the colour read at a pixel back to its layer. From there the nearest
 * interactive layer, going outwards, is the one that findTopHitRegion has to name.
 */
import { findTopHitRegion } from "@canvas/input";
import {
  ancestorsOf,
  appendChild,
  attachComponent,
  createEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  refreshInteractive,
  setComponent,
} from "@document/world/core";
import { seededRandom } from "@ground/basics";
import { expect, test } from "vitest";
import { addBox, createCanvasTest } from "../testing";

/** Shapes in shapes and groups, each in a colour of its own: turned, rounded, masked, hidden or clear. */
function fillWorld(world: EditorWorld, random: () => number): Map<number, number> {
  const { Appearance, ClipsContent, CornerRadius, Geometry, Group, Hidden, IsMask, Rotation } =
    world.components;
  const colours = new Map<number, number>();
  const addLayer = (parent: number | undefined, depth: number): void => {
    let layer: number;
    if (random() < 0.3 && depth < 3) {
      layer = createEntity(world);
      attachComponent(world, layer, Group);
      if (parent !== undefined) appendChild(world, layer, parent);
      for (let count = 1 + Math.floor(random() * 3); count > 0; count--) addLayer(layer, depth + 1);
    } else {
      // The map's size serves as a running number, so successive boxes differ: the first gets
      // 0x102030, the second 0x152943. A box must be entered into the map before the next one is
      // made.
      const fill = 0x102030 + 0x050913 * colours.size;
      const [x, y, width, height] = [300, 240, 160, 140].map((most) => 30 + random() * most);
      layer = addBox(world, [x! - 50, y! - 50, width!, height!], { parent, fill });
      colours.set(fill, layer);
      const kind = random();
      if (kind < 0.3) setComponent(world, layer, Geometry, GeometryKind.ELLIPSE);
      else if (kind < 0.5) setComponent(world, layer, CornerRadius, 60 * random());
      if (random() < 0.3 && depth < 3) addLayer(layer, depth + 1);
      if (random() < 0.3) attachComponent(world, layer, ClipsContent);
    }
    if (random() < 0.4) setComponent(world, layer, Rotation, 360 * random());
    if (random() < 0.1) attachComponent(world, layer, Hidden);
    if (random() < 0.1) setComponent(world, layer, Appearance, { opacity: 0 });
    // The mask's fill of 0 is not entered into the map, so a pixel of that colour is passed over.
    if (random() < 0.2)
      attachComponent(world, addBox(world, [20, 20, 90, 70], { parent: layer, fill: 0 }), IsMask);
  };
  world.history.untrack(() => {
    for (let count = 0; count < 5; count++) addLayer(undefined, 0);
  });
  refreshInteractive(world);
  return colours;
}

test.each([1, 2, 3, 4, 5, 6])(
  "a press goes to the layer that is seen there, among any others: %d",
  async (seed) => {
    const { world, frame, dispose } = await createCanvasTest(500, 400);
    const colours = fillWorld(world, seededRandom(seed));
    for (let count = 0; count < 3; count++) frame();
    const { data } = world.ctx!.getImageData(0, 0, 500, 400);
    const colourAt = (x: number, y: number) => {
      // Four bytes to a pixel, 500 pixels to a row: (6, 6) starts at byte 12024.
      const at = 4 * (y * 500 + x);
      return (data[at]! << 16) | (data[at + 1]! << 8) | data[at + 2]!;
    };
    const strays: string[] = [];
    for (let y = 6; y < 394; y += 7) {
      for (let x = 6; x < 494; x += 7) {
        const colour = colourAt(x, y);
        const seen = colours.get(colour);
        // Blended pixels along an outline belong to no single layer, so a sample counts when the
        // points 3 pixels around it have its colour too. The loops begin at 6 and end early enough
        // to keep those points on the canvas.
        const isEdge = [-3, 0, 3].some((dx) => [-3, 0, 3].some((dy) => colourAt(x + dx, y + dy) !== colour));
        if (seen === undefined || isEdge) continue;
        const picked = [seen, ...ancestorsOf(world, seen)].find((eid) =>
          hasComponent(world, eid, world.components.Interactive),
        );
        const pressed = findTopHitRegion(world, { clientX: x + 0.5, clientY: y + 0.5 })?.target.id;
        if (pressed !== picked) strays.push(`${x}, ${y}: ${pressed} instead of ${picked}`);
      }
    }
    dispose();
    expect(strays).toEqual([]);
  },
);
