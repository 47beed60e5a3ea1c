/*
 * Drives a whole canvas page with seeded random input and then checks what must hold whatever came
 * before. The first test throws unrelated events at a small document, lets everything go, and
 * expects an idle canvas whose history can be undone to the starting rows. The second drags layers
 * in turned scenes and compares their corners just before and after the release. The third edits
 * one layer among moving groups and expects the untouched ones to stay put at several times. The
 * random numbers of a run come from one generator, so adding or dropping a single call changes
 * everything that follows it.
 */
import { addBox, type CanvasTest, createCanvasTest } from "@canvas/testing";
import { entityScreenQuad } from "@document/camera";
import { groupSelection, selectEntitiesOnly } from "@document/clips";
import { setKeyframe } from "@document/keyframes";
import { addTextAnimation, findTextPreset } from "@document/text-animator";
import {
  appendChild,
  attachComponent,
  EditorTool,
  type EditorWorld,
  entityExists,
  entitySubtree,
  GeometryKind,
  parentOf,
  queryEntities,
  selectedLayers,
  setComponent,
  TextAlign,
} from "@document/world/core";
import { serializeEntityRow } from "@document/world/rows";
import { seededRandom } from "@ground/basics";
import { addShaderEffect, findLayerEffect, readEffectParams, writeEffectParams } from "@picture/effects";
import { addText } from "@picture/text/testing";
import { expect, test } from "vitest";

/**
 * Two scenes with children and two boxes outside of any scene. Places are x, y, width and height,
 * those of children counted from their parent.
 */
function buildWorld({ world }: CanvasTest): void {
  const first = addBox(world, [60, 60, 260, 220], { scene: true });
  addBox(world, [20, 20, 80, 60], { parent: first });
  addBox(world, [120, 90, 90, 80], { parent: first });
  const second = addBox(world, [400, 80, 260, 240], { scene: true });
  addBox(world, [40, 40, 100, 100], { parent: second });
  addBox(world, [150, 380, 140, 90]);
  // A box without height, so that the input also meets a layer with no area.
  addBox(world, [420, 400, 200, 0]);
}

/**
 * Serialized rows can be compared as a whole. The order counts too: after all undoing the query
 * must list the same entities in the same order.
 */
const rows = (world: EditorWorld) =>
  queryEntities(world, [world.components.Computed]).map((eid) => serializeEntityRow(world, eid));

const KEYS = [" ", "Shift", "Alt", "Meta", "Control", "a"];
/**
 * MOVE stands here three times, so three picks in five land on it.
 */
const TOOLS = [EditorTool.MOVE, EditorTool.MOVE, EditorTool.MOVE, EditorTool.HAND, EditorTool.SCALE];

/** Mostly somewhere a press does something: a layer, a handle, a label. */
function aim(world: EditorWorld, random: () => number): [x: number, y: number] {
  // Index 0 is left out: of 5 regions this picks 1 to 4. With a single region it gives 1, where
  // nothing is, and the next line falls back to a free point.
  const region = world.hitRegions[1 + Math.floor(random() * (world.hitRegions.length - 1))];
  // The free point may lie up to 50 pixels left of or above the canvas origin.
  if (!region || random() < 0.3) return [random() * 900 - 50, random() * 700 - 50];
  const { target } = region;
  const quad = target.kind === "hud" ? target.quad : entityScreenQuad(world, target.id);
  // The middle between two opposite corners is also right for a turned quad.
  return [(quad[0].x + quad[2].x) / 2, (quad[0].y + quad[2].y) / 2];
}

/** One thing that can happen to a canvas, in no sensible order with what came before. */
function strike({ world, canvas, pointer, key, frame }: CanvasTest, random: () => number): void {
  const pick = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)];
  const [x, y] = aim(world, random);
  // One event in ten comes from a second pointer, which may press or let go while the first is
  // still down.
  const pointerId = random() < 0.9 ? 1 : 2;
  const button = pick([0, 0, 0, 0, 1, 2]);
  const shared = { pointerId, button, shiftKey: random() < 0.2, altKey: random() < 0.2 };
  // One number chooses the event by rising limits: 22 in 100 are presses, 40 moves, 14 releases,
  // 10 keys, and the rest share what is left. A new kind has to take its share from a neighbour.
  const kind = random();
  // The list turns a button into its bit in `buttons`: 0 into 1, 1 into 4, 2 into 2. Moves below
  // pick their bits freely, so they may contradict the press before them.
  if (kind < 0.22) pointer("pointerdown", x, y, { ...shared, buttons: [1, 4, 2][button] });
  else if (kind < 0.62) pointer("pointermove", x, y, { ...shared, buttons: pick([0, 1, 1, 1, 1, 3]) });
  else if (kind < 0.76) pointer("pointerup", x, y, shared);
  else if (kind < 0.86) key(pick(["keydown", "keyup", "keyup"] as const), pick(KEYS));
  else if (kind < 0.89) window.dispatchEvent(new Event("blur"));
  else if (kind < 0.91) window.dispatchEvent(new PointerEvent("pointercancel", { pointerId }));
  else if (kind < 0.94) world.selection.tool = pick(TOOLS);
  else if (kind < 0.96) (random() < 0.7 ? world.history.undo : world.history.redo)();
  else if (kind < 0.98)
    canvas.dispatchEvent(new WheelEvent("wheel", { deltaY: random() * 40 - 20, ctrlKey: true }));
  else
    for (const eid of queryEntities(world, [world.components.Geometry]).slice(0, 3))
      if (entityExists(world, eid)) attachComponent(world, eid, world.components.Selected, false);
  // Without a frame the next event meets the hit regions of an older picture, as when input comes
  // faster than drawing.
  if (random() < 0.7) frame();
}

/** Whatever was held when the storm passed is let go by leaving the window. */
function calm({ world, frame }: CanvasTest): void {
  window.dispatchEvent(new Event("blur"));
  // The storm may have left the hand or the scale tool on.
  world.selection.tool = EditorTool.MOVE;
  frame();
  frame();
}

test.each([1, 7, 23])(
  "no order of input leaves a gesture open or a change that cannot be undone (seed %i)",
  async (seed) => {
    const canvasTest = await createCanvasTest();
    const { world } = canvasTest;
    buildWorld(canvasTest);
    canvasTest.frame();
    // Taken after the first frame and before any strike: this is the state that undoing has to
    // reach.
    const before = rows(world);
    const random = seededRandom(seed);
    for (let i = 0; i < 90; i += 1) strike(canvasTest, random);
    calm(canvasTest);
    expect(world.history.isTransacting).toBe(false);
    // No gesture shows, no pointer is down and no key counts as held.
    expect([world.hudMode, world.pointer.state, world.keys.size]).toEqual(["idle", "lifted", 0]);
    expect(queryEntities(world, [world.components.Dragging])).toEqual([]);
    // This runs to the very start of the history, so buildWorld must leave no steps of its own
    // there, or its boxes would go too.
    while (world.history.canUndo) world.history.undo();
    expect(rows(world)).toEqual(before);
    canvasTest.dispose();
  },
);

test.each([3, 14, 58])(
  "what is let go stays where it was held, in turned scenes and groups, at any zoom (seed %i)",
  async (seed) => {
    const random = seededRandom(seed);
    // A whole number with both limits included, so within(0, 4) can index all five layers.
    const within = (least: number, most: number) => Math.round(least + random() * (most - least));
    const page = await createCanvasTest();
    const { world, frame, pointer } = page;
    const { Rotation } = world.components;
    // The seeds cover all three zooms: 3 gives 1, 14 gives 1.7 and 58 gives 0.3.
    const zoom = [1, 0.3, 1.7][seed % 3]!;
    world.camera = { a: zoom, b: 0, c: 0, d: zoom, e: 20, f: 30 };
    // Dividing by the zoom keeps the sizes on screen alike: at 0.3 the scene's width of 420
    // becomes 1400 units, which show as 420 pixels again.
    const box = (place: [number, number, number, number], options = {}) =>
      addBox(world, place.map((side) => side / zoom) as typeof place, options);
    const scene = box([60, 60, 420, 380], { scene: true });
    const inner = box([40, 40, 200, 180], { scene: true, parent: scene });
    // One layer lies in the nested scene, three in the outer one, and the last in none. The third
    // and fourth are grouped below.
    const layers = [
      box([20, 20, 80, 50], { parent: inner }),
      box([260, 50, 90, 60], { parent: scene }),
      box([160, 250, 50, 40], { parent: scene }),
      box([200, 300, 60, 50], { parent: scene }),
      box([540, 80, 120, 90]),
    ];
    selectEntitiesOnly(world, layers.slice(2, 4));
    groupSelection(world, false);
    const group = parentOf(world, layers[2]!)!;
    // The outer scene stays upright. A layer in the inner scene or in the group is turned by its
    // own angle and by its parent's.
    for (const eid of [inner, group, ...layers]) setComponent(world, eid, Rotation, within(-90, 90));
    frame();
    // Eight numbers for each entity, x and y of its four corners. The parents are included, so a
    // parent that shifts at the release is noticed as well.
    const places = () =>
      [scene, inner, group, ...layers].map((eid) =>
        entityScreenQuad(world, eid).flatMap(({ x, y }) => [x, y]),
      );

    let drags = 0;
    for (let i = 0; i < 25; i++) {
      selectEntitiesOnly(world, [layers[within(0, 4)]!]);
      world.selection.tool = random() < 0.2 ? EditorTool.SCALE : EditorTool.MOVE;
      frame();
      frame();
      // Half of them by a handle.
      const handles = world.hitRegions.flatMap(({ target }) => (target.kind === "hud" ? [target.quad] : []));
      // The list holds all display regions, not just handles. If it is empty the index finds
      // nothing, and the press goes to a layer.
      const handle = random() < 0.5 ? handles[within(0, handles.length - 1)] : undefined;
      // This layer is drawn anew, so it need not be the selected one.
      const [from, , to] = handle ?? entityScreenQuad(world, layers[within(0, 4)]!);
      const [x, y] = [(from.x + to.x) / 2, (from.y + to.y) / 2];
      const [endX, endY] = [x + within(-180, 180), y + within(-150, 150)];
      pointer("pointerdown", x, y);
      // The last move already reaches the point of release, so letting go adds no way of its own.
      for (const part of [0.3, 0.7, 1]) {
        frame();
        pointer("pointermove", x + (endX - x) * part, y + (endY - y) * part);
      }
      frame();
      if (world.history.isTransacting) drags++;
      // Measured while the pointer is still down: the release may not change what the person last
      // saw.
      const held = places();
      pointer("pointerup", endX, endY);
      frame();
      frame();
      const moved = places().flatMap((place, at) => place.map((side, k) => Math.abs(side - held[at]![k]!)));
      expect(Math.max(...moved)).toBeLessThan(1);
    }
    // Presses that miss would pass the check above without testing anything, so some of the 25
    // must have opened an undo step.
    expect(drags).toBeGreaterThan(5);
    page.dispose();
  },
);

/** Two groups that turn, grow, tilt, are mirrored or come in, some with a flying layer, in one scene. */
function buildMovingGroups({ world, frame }: CanvasTest, random: () => number) {
  const { Flip, Rotation, UniformScale } = world.components;
  const whole = (least: number, most: number) => Math.round(least + random() * (most - least));
  // Two keyframes, at time 0 and at time 60, written in one undo step.
  const key = (eid: number, channel: string, values: [number, number]) =>
    world.history.transaction("Key", () =>
      values.forEach((value, at) => void setKeyframe(world, eid, channel, { time: at * 60, value })),
    );
  const tilt = (eid: number) => {
    const definition = findLayerEffect("transform-3d")!;
    const effect = addShaderEffect(world, eid, definition);
    const params = readEffectParams(world, effect, definition);
    writeEffectParams(world, effect, definition, { ...params, rotateX: 20, rotateY: whole(-40, 40) });
  };
  const ways: ((group: number) => void)[] = [
    (group) => setComponent(world, group, Rotation, whole(-90, 90)),
    (group) => setComponent(world, group, UniformScale, 0.7 + random()),
    (group) => setComponent(world, group, Flip, { x: -1, y: 1 }),
    (group) => key(group, "rotation", [whole(-30, 30), whole(-90, 90)]),
    (group) => key(group, "scale", [1, 0.7 + random()]),
    (group) => void addTextAnimation(world, group, findTextPreset(random() < 0.5 ? "spin" : "twist")!, "in"),
    tilt,
  ];
  const scene = addBox(world, [20, 20, 760, 560], { scene: true });
  const layers: number[] = [];
  for (const _ of [0, 1]) {
    const members = [0, 1, 2].map(() => {
      const at = [whole(60, 480), whole(60, 360), whole(50, 110), whole(40, 90)] as const;
      return addBox(world, [...at], { parent: scene });
    });
    const text = addText(world, "Some words", {
      x: whole(60, 400),
      y: whole(60, 360),
      textAlign: TextAlign.CENTER,
    });
    appendChild(world, text, scene);
    members.push(text);
    frame();
    selectEntitiesOnly(world, members);
    const group = groupSelection(world)!;
    // Each of the seven ways is drawn by itself with a chance of one in four, so a group may get
    // several at once or none.
    for (const change of ways) if (random() < 0.25) change(group);
    // This one moves within its group while the group itself may be moving.
    if (random() < 0.4) key(members[0]!, "position.x", [0, whole(-100, 200)]);
    layers.push(...members);
  }
  return { scene, layers };
}

test.each([5, 8, 12, 105])(
  "what nobody touches stays where it is, at all moments (seed %i)",
  async (seed) => {
    const random = seededRandom(seed);
    const page = await createCanvasTest();
    const { world, frame, pointer } = page;
    const { Chars, Computed, Geometry } = world.components;
    const { scene, layers } = buildMovingGroups(page, random);
    // The time is set on the scene directly, and the frames bring the layers to it.
    const show = (time: number) => {
      Computed.localTime[scene] = time;
      frame();
      frame();
    };
    // Behind all entrances.
    const placesAt = (time: number) => {
      show(time);
      return layers.map((eid) => entityScreenQuad(world, eid).flatMap(({ x, y }) => [x, y]));
    };
    // 40 lies between the two keyframes, 60 on the second and 140 after both.
    const MOMENTS = [40, 60, 140];
    let drags = 0;
    for (let i = 0; i < 10; i++) {
      const now = Math.floor(random() * 70);
      // Measured anew in each round, so that earlier edits count as given. It leaves the scene at
      // the last moment, which is why the time is set again below.
      const before = MOMENTS.map(placesAt);
      const eid = layers[Math.floor(random() * layers.length)]!;
      selectEntitiesOnly(world, [eid]);
      show(now);
      // A text may change its length instead of being dragged, which can change the bounds of its
      // group without any gesture.
      if (Geometry[eid] === GeometryKind.TEXT && random() < 0.4) {
        setComponent(world, eid, Chars, random() < 0.5 ? "Many more words than before" : "Few");
      } else {
        // By its frame, by a handle, or beside a corner.
        const regions = world.hitRegions.flatMap(({ target }) =>
          target.kind === "hud" ? [target.quad] : [],
        );
        const [from, , to] = regions[Math.floor(random() * regions.length)]!;
        const [x, y] = [(from.x + to.x) / 2, (from.y + to.y) / 2];
        const way = { x: random() * 120 - 60, y: random() * 120 - 60 };
        pointer("pointerdown", x, y);
        for (const part of [0.5, 1]) {
          frame();
          pointer("pointermove", x + way.x * part, y + way.y * part);
        }
        frame();
        if (world.history.isTransacting) drags++;
        pointer("pointerup", x + way.x, y + way.y);
      }
      frame();
      // A press may select another layer than the one chosen above. Both may move, with everything
      // inside them.
      const touched = new Set(
        [eid, ...selectedLayers(world)].flatMap((layer) => entitySubtree(world, layer)),
      );
      // The index pairs each moment with the places measured at the same moment before the edit.
      for (const [at, places] of MOMENTS.map(placesAt).entries()) {
        const moved = places.map((place, layer) =>
          touched.has(layers[layer]!)
            ? 0
            : Math.max(...place.map((side, k) => Math.abs(side - before[at]![layer]![k]!))),
        );
        expect(Math.max(...moved)).toBeLessThan(1);
      }
    }
    expect(drags).toBeGreaterThan(3);
    page.dispose();
  },
);
