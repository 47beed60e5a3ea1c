/*
 * Composes frames at random and then does what the design check says, round after round, to show
 * that the advice runs out instead of going in circles. One seeded source is handed through all
 * the helpers, so a seed gives the same draws each time. Their order matters: one more draw
 * anywhere changes all that is chosen after it, and so the frame a seed stands for.
 */
import { addAsset, createStage } from "@canvas/offline/testing";
import { attachComponent, BlendMode, type EditorWorld, setComponent } from "@document/world/core";
import { type Random, seededRandom } from "@ground/basics";
import { expect, test } from "vitest";
import { call } from "../assistant/tools/testing";
import { callsIn } from "./testing";

const COLORS = ["#f4efe4", "#14110f", "#ff5522", "#223344", "#ffffff", "#8a8f98", "#e7c14b"];
const WORDS = [
  "Harbour lights",
  "Open all night",
  "Come by",
  "A line that says a little more",
  "Sale",
  "Since 1984",
];

/** A photo: of one colour, of many, or clear but for its border. */
async function addPicture(world: EditorWorld, random: Random): Promise<string> {
  const context = new OffscreenCanvas(300, 200).getContext("2d")!;
  // 0 is one colour, 1 is tiles, 2 is a border.
  const kind = Math.floor(random() * 3);
  if (kind < 2)
    for (let at = 0; at < (kind ? 24 : 1); at++) {
      context.fillStyle = COLORS[Math.floor(random() * COLORS.length)]!;
      // Six columns and four rows of 50 fill the 300 by 200: tile 13 lies at 50, 100.
      if (kind) context.fillRect((at % 6) * 50, Math.floor(at / 6) * 50, 50, 50);
      else context.fillRect(0, 0, 300, 200);
    }
  else {
    // A stroke lies half on each side of its line, so 6 of the 12 are inside the picture; the rest
    // stays clear.
    context.lineWidth = 12;
    context.strokeRect(0, 0, 300, 200);
  }
  const file = new File([await context.canvas.convertToBlob()], "photo.png", { type: "image/png" });
  return addAsset(world, file, { width: 300, height: 200 });
}

async function composeRandomly(world: EditorWorld, random: Random): Promise<number> {
  const one = <T>(list: readonly T[]) => list[Math.floor(random() * list.length)]!;
  // Both ends can be drawn, as the result is rounded.
  const between = (from: number, to: number) => Math.round(from + random() * (to - from));
  const [width, height] = one([
    [1080, 1920],
    [1080, 1080],
    [1920, 1080],
  ] as const);
  const side = Math.min(width, height);
  const layers: object[] = [];
  for (let count = between(2, 6); count > 0; count--) {
    // Places may begin outside the frame and sizes may reach past it, so that layers cut by its
    // edge come up too.
    const place = { x: between(-60, width * 0.7), y: between(-60, height * 0.9) };
    const size = { width: between(200, width), height: between(100, height) };
    const rest = random() < 0.15 ? { opacity: one([0.1, 0.5, 0.8]) } : {};
    const kind = random();
    if (kind < 0.5)
      layers.push({
        ...{ type: "text", text: one(WORDS), color: one(COLORS), ...place, ...rest },
        font_size: between(side * 0.02, side * 0.14),
      });
    else if (kind < 0.75) layers.push({ type: "shape", color: one(COLORS), ...place, ...size, ...rest });
    else
      layers.push({ type: "image", media_id: await addPicture(world, random), ...place, ...size, ...rest });
  }
  const create = { name: "Poster", width, height, background: one(COLORS) };
  const made = await call(world, "compose_frame", { create, layers });
  const ids: number[] = made.layers.map(({ id }: { id: number }) => id);
  const { Appearance, IsMask } = world.components;
  // Blending is set on the component itself, after the frame is made.
  for (const id of ids)
    if (random() < 0.15)
      setComponent(world, id, Appearance, { blendMode: one([BlendMode.MULTIPLY, BlendMode.SCREEN]) });
  // With more than two layers, at least one stays outside the group.
  if (ids.length > 2 && random() < 0.4) {
    const { group_id } = await call(world, "group_layers", { layer_ids: ids.slice(0, 2) });
    if (random() < 0.5) {
      // The mask begins at the group's corner and may be smaller than what it holds, which can cut
      // texts.
      const box = { x: 0, y: 0, width: between(100, 900), height: between(100, 900) };
      const { layer_id } = await call(world, "add_shape", { parent_id: group_id, ...box });
      attachComponent(world, layer_id, IsMask);
    }
  }
  return made.frame_id;
}

const MOST_ROUNDS = 3;

test.each(Array.from({ length: 12 }, (_, at) => at + 1))(
  "whoever does what the check says comes to an end (seed %i)",
  async (seed) => {
    const { world } = await createStage();
    const frame_id = await composeRandomly(world, seededRandom(seed));
    let rounds = 0;
    // Goes round once more than mending is allowed: after three rounds of fixes the fourth check
    // must bring no calls. If it does, the count ends at 4 and the test fails.
    for (; rounds <= MOST_ROUNDS; rounds++) {
      const { issues } = await call(world, "check_design", { frame_id });
      const calls = issues.flatMap(({ fix }: { fix: string }) => callsIn(fix));
      // Issues may be left over, as long as none of them has a call to make.
      if (!calls.length) break;
      // One after another, since each call changes the world that the next one works on.
      for (const [name, args] of calls) await call(world, name, args);
    }
    expect(rounds).toBeLessThanOrEqual(MOST_ROUNDS);
  },
);
