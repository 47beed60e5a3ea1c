import { groupSelection, selectEntities, setClipEnd } from "@engine/clips";
import { addScene, createStage } from "@engine/render/offline/testing";
import { expect, test } from "vitest";
import { FAMILIES } from "../registry/families";
import { addTemplateLayer, editTemplate } from ".";

test("a template's clip follows its loop as far as there is room, and not where somebody trimmed it", async () => {
  const { world } = await createStage();
  const scene = addScene(world, { width: 1080, height: 1350, length: 2000 });
  const carousel = FAMILIES.get("carousel01")!;
  const [preset] = (await carousel.load()).presets;
  const place = async () => (await addTemplateLayer(world, scene, carousel, preset))!;
  const [first, second] = [await place(), await place()];
  selectEntities(world, [first, second]);
  groupSelection(world, true);
  const { start, end } = world.components.Computed;
  const spans = () => [first, second].map((clip) => [start[clip], end[clip]]);
  const last = (change: number) =>
    editTemplate(world, first, "Edit", ({ params }) => ({
      params: { ...params, duration: Number(params.duration) * change },
    }));
  const [[, length], next] = spans();

  last(0.5);
  const [[, shorter]] = spans();
  expect(shorter).toBeLessThan(length!);
  expect(spans()[1]).toEqual(next);
  last(1.2);
  expect(spans()[0][1]).toBeGreaterThan(shorter!);
  last(4);
  expect(spans()).toEqual([[0, length], next]);

  world.history.transaction("Trim", () => setClipEnd(world, first, 20));
  last(1.5);
  expect(spans()).toEqual([[0, 20], next]);
});
