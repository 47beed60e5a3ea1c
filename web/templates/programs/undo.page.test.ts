/*
 * Plays thirty random steps on templates in an offline stage and notes what the document shows at
 * each undo depth. Then it goes back to the start, forward to the end, and forty times to and fro,
 * comparing the world with the state noted for the depth it is at. Everything random comes from
 * one seeded generator, so a failing seed fails again with the same choices, as long as no draw is
 * added, removed or reordered.
 */
import { addAsset, addScene, createStage } from "@canvas/offline/testing";
import { duplicateSelection, selectEntitiesOnly } from "@document/clips";
import type { EditorWorld } from "@document/world/core";
import { expect, test } from "vitest";
import { createMulberry32 } from "../draw/random";
import { FAMILIES } from "../families/index";
import {
  editTemplate,
  listTemplateMounts,
  mountTemplatePreset,
  moveShotOutOfFrame,
  moveTemplateIntoFrame,
  persistTemplateNow,
  replaceTemplate,
} from ".";
import { currentTemplate } from "./settings";
import { hostKind } from "./surfaces";

const LISTED = ["carousel01", "flicker01", "wheel01", "screenrec01"].map((id) => FAMILIES.get(id)!);

/** What stands in the document, and what each template shows. */
const stateOf = (world: EditorWorld) =>
  listTemplateMounts(world).map((mount) => {
    const { template, params, images } = currentTemplate(world, mount)!;
    // A setting that is undefined counts as one that isn't there, and sorting makes the order of
    // the keys irrelevant.
    const settings = Object.entries(params).filter(([, value]) => value !== undefined);
    return [mount, hostKind(world, mount), template, images, settings.sort().join()];
  });

test.each([1, 2, 5, 10])(
  "what is done quickly with templates can be undone and redone, seed %d",
  async (seed) => {
    const random = createMulberry32(seed);
    // From 0 to count - 1, so it needs a count of at least 1 to serve as an index.
    const below = (count: number) => Math.floor(random() * count);
    const { world } = await createStage();
    const { history } = world;
    const scene = addScene(world, { width: 1080, height: 1350, length: 300 });
    const photo = addAsset(world, new File([], "photo.png"), { width: 300, height: 400 });
    const family = () => LISTED[below(LISTED.length)];
    const first = async (chosen: (typeof LISTED)[number]) => (await chosen.load()).presets[0];
    // The count falls between 3 and 14, the duration between 2 and 7.
    const edit = (host: number) =>
      editTemplate(world, host, "Edit", ({ params }) => ({
        params: { ...params, count: 3 + below(12), duration: 2 + below(6) },
      }));
    // An edit is listed twice and so comes up in 2 of 8 draws. Undo holds back while a single
    // template stands, because the next step needs one to act on.
    const actions: ((host: number) => unknown)[] = [
      edit,
      edit,
      (host) => editTemplate(world, host, "Fill", ({ images }) => ({ images: images.length ? [] : [photo] })),
      async (host) => {
        const chosen = family();
        await replaceTemplate(world, host, chosen, await first(chosen));
      },
      (host) => {
        selectEntitiesOnly(world, [host]);
        duplicateSelection(world);
      },
      (host) =>
        hostKind(world, host) === "scene"
          ? moveTemplateIntoFrame(world, host, scene)
          : moveShotOutOfFrame(world, host),
      () => listTemplateMounts(world).length > 1 && history.undo(),
      () => persistTemplateNow(world),
    ];
    const chosen = family();
    await mountTemplatePreset(world, chosen, await first(chosen));
    const states = new Map<number, unknown>();
    for (let step = 0; step < 30; step++) {
      const mounts = listTemplateMounts(world);
      await actions[below(actions.length)](mounts[below(mounts.length)]);
      // Copies are brought to life a moment later.
      await new Promise((resolve) => setTimeout(resolve));
      // Steps that end at the same depth overwrite each other, so after an undo the newer branch
      // replaces the one it dropped.
      states.set(history.undoCount, stateOf(world));
    }
    const end = history.undoCount;
    // No state is noted for the depths before the first template, so these are passed without a
    // comparison.
    while (history.canUndo) history.undo();
    while (history.undoCount < end) history.redo();
    expect(stateOf(world)).toEqual(states.get(end));
    for (let step = 0; step < 40; step++) {
      if (below(3) === 0) await persistTemplateNow(world);
      // A draw of 0, or nothing left to undo, leads to a redo if there is one.
      if (below(2) && history.canUndo) history.undo();
      else if (history.canRedo) history.redo();
      // One action may add several entries to the history; a depth at which no step ended has no
      // state and is compared with itself.
      expect(stateOf(world)).toEqual(states.get(history.undoCount) ?? stateOf(world));
    }
  },
);
