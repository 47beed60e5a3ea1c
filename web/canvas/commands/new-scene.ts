/*
 * Wraps selected layers that share a parent in a new scene without moving them on the canvas.
 * checkCreateScene decides whether that is possible and words the refusal; frameSelection does the
 * work and doesn't repeat those checks, apart from leaving out scenes, adjustment layers and what
 * has another parent. The command runs the check first and shows its reason as a notice. The steps
 * of framing build on one another: box, order and adjustments are read before any layer moves.
 */
import { createScene } from "@canvas/tools";
import {
  arrangeLayers,
  boxAround,
  holdEnds,
  lastOf,
  liftOverlapping,
  passTransition,
  selectInStep,
} from "@document/clips";
import { selectedForEdit } from "@document/commands/delete";
import type { Command } from "@document/commands/table";
import { adjustmentLayers, takeOverTransform } from "@document/transforms";
import { findKeyframeTrack } from "@document/world/animation";
import {
  activateScene,
  ancestorsOf,
  type EditorWorld,
  hasComponent,
  parentOf,
  sceneOf,
  setComponent,
  stackingOrderOf,
} from "@document/world/core";
import { translationAffine } from "@document/world/geometry";
import { templates } from "@document/world/templates";
import { notices } from "@ground/page";

/**
 * "empty" is the one refusal without a reason, and the command passes over it in silence.
 */
type SceneCheck = { ok: true; eids: number[] } | { ok: false; kind: "empty" | RefusalKind; reason?: string };
type RefusalKind = "frames" | "split" | "template" | "group" | "keyframes";

const refuse = (kind: RefusalKind, reason: string): SceneCheck => ({
  ok: false,
  kind,
  reason,
});

/**
 * Looks at what lies above the entity and not at the entity itself, so this doesn't refuse a
 * selected template as a whole.
 */
const isInsideTemplate = (world: EditorWorld, eid: number): boolean =>
  ancestorsOf(world, eid).some((above) => templates.getTemplateDrawingSurface(world, above) !== null);

/** Whether the selected layers can go into a new scene, and if not, what to tell the person. */
export function checkCreateScene(world: EditorWorld): SceneCheck {
  const { AdjustmentLayer, Scene } = world.components;
  // Adjustment layers don't count as content: a selection of nothing else is "empty", and one
  // beside ordinary layers is no obstacle.
  const eids = selectedForEdit(world).filter((eid) => !hasComponent(world, eid, AdjustmentLayer));
  if (!eids.length) return { ok: false, kind: "empty" };
  const scenes = eids.filter((eid) => hasComponent(world, eid, Scene)).length;
  if (scenes === eids.length) {
    const are = scenes === 1 ? "That is already a scene" : "Those are all scenes";
    return refuse("frames", `${are}, and a scene cannot go inside another scene.`);
  }
  // Here the selection is mixed. With one scene and two layers the message says "1 of the selected
  // items is a scene".
  if (scenes) {
    const [are, them] = scenes === 1 ? ["is a scene", "it"] : ["are scenes", "them"];
    return refuse(
      "frames",
      `${scenes} of the selected items ${are}, and a scene cannot go inside another scene. Deselect ${them} and try again.`,
    );
  }
  // Parents are counted. Layers directly on the canvas have null as their parent, so together they
  // make one place.
  const places = new Set(eids.map((eid) => parentOf(world, eid))).size;
  if (places > 1) {
    return refuse(
      "split",
      `The ${eids.length} selected items live in ${places} different places. A new scene can only wrap items that sit side by side.`,
    );
  }
  if (eids.some((eid) => isInsideTemplate(world, eid))) {
    return refuse(
      "template",
      "This selection is inside a template scene. Drag it out onto the canvas first, then try again.",
    );
  }
  // All share one parent by now, so the first layer speaks for the rest. The last ancestor is the
  // outermost; undefined means the layer lies directly on the canvas, which is fine.
  const root = ancestorsOf(world, eids[0]).at(-1);
  if (root !== undefined && !hasComponent(world, root, Scene)) {
    return refuse(
      "group",
      "This selection is inside a group on the canvas, where a scene could not be played. Ungroup it first, then try again.",
    );
  }
  // Framing rebases the transform of each layer, and a position track would go on giving the old
  // coordinates. Tracks for other properties are not looked for here.
  const moving = eids.filter(
    (eid) =>
      findKeyframeTrack(world, eid, "position.x") !== null ||
      findKeyframeTrack(world, eid, "position.y") !== null,
  ).length;
  if (moving) {
    const [have, them] =
      moving === 1
        ? ["One of the selected items has", "it"]
        : [`${moving} of the selected items have`, "them"];
    return refuse(
      "keyframes",
      `${have} position keyframes. A new scene would move ${them} without moving the animation, so this is refused rather than silently broken.`,
    );
  }
  return { ok: true, eids };
}

/** The adjustment layers that change some of the layers that a new scene goes around. They don't reach into one. */
function adjustmentsOf(world: EditorWorld, layers: readonly number[]) {
  // A target counts as inside when it is one of the layers or lies anywhere within one. With
  // layers 1 and 2, targets 1, 2 and 7 give others [7] and changesAll true; targets 1 and 7 give
  // others [7] and changesAll false.
  const inside = new Set(layers);
  const isInside = (eid: number) => [eid, ...ancestorsOf(world, eid)].some((at) => inside.has(at));
  return adjustmentLayers
    .listAdjustmentLayers(world)
    .map((eid) => ({ eid, targets: adjustmentLayers.targetsOf(world, eid) }))
    .filter(({ targets }) => targets.some(isInside))
    .map(({ eid, targets }) => ({
      eid,
      others: targets.filter((target) => !isInside(target)),
      changesAll: layers.every((layer) => targets.includes(layer)),
    }));
}

/** Puts the selected layers that lie side by side into a new scene around them. They stay where they are. */
export function frameSelection(world: EditorWorld): number | null {
  const { AdjustmentLayer, AdjustTargets, Scene } = world.components;
  // A set, because membership is asked for again below, while the order of the selection doesn't
  // matter.
  const selected = new Set(
    selectedForEdit(world).filter(
      (eid) => !hasComponent(world, eid, Scene) && !hasComponent(world, eid, AdjustmentLayer),
    ),
  );
  const [first] = selected;
  if (first === undefined) return null;
  const parent = parentOf(world, first);
  // Brings the layers into stacking order, which the later steps rely on when they take the last
  // one as the frontmost. Selected layers under another parent than the first drop out here.
  const layers = stackingOrderOf(world, parent).filter((eid) => selected.has(eid));
  if (!layers.length) return null;
  return world.history.transaction("Framing selection", () => {
    const { x, y, width, height } = boxAround(world, layers);
    // Read before createScene, so the new scene is not in it. The parent's order is later rebuilt
    // from this list: for 1, 2, 3, 4 with 2 and 4 being framed, it becomes 1, 3, scene.
    const order = stackingOrderOf(world, parent);
    const adjustments = adjustmentsOf(world, layers);
    // An adjustment layer moves in with the layers if it changes nothing outside them and lies
    // under the same parent.
    const adjusting = adjustments.filter(({ eid, others }) => !others.length && order.includes(eid));
    const inside = new Set([...layers, ...adjusting.map(({ eid }) => eid)]);
    // Inside another scene a ground would hide the picture beneath, and its edges would cut off shadows, and what moves
    // within a group.
    const scene = createScene(world, { x, y, width, height, parent, hasGround: parent === null });
    // Taken while the layers are still in their old place; the function it returns is called with
    // the scene once the new order stands, and only inside a parent.
    const keepEnds = holdEnds(world, layers);
    passTransition(world, lastOf(world, layers), scene);
    arrangeLayers(
      world,
      scene,
      order.filter((eid) => inside.has(eid)),
    );
    // The scene starts at the corner of the box, so each child gives up that offset: with the box
    // at 100, 40, a layer at 130, 60 comes to lie at 30, 20 within the scene and looks unmoved.
    for (const eid of inside) takeOverTransform(world, eid, translationAffine(-x, -y));
    // An adjustment that stays outside can't reach the layers any more. If it changed all of them,
    // the scene takes their place among its targets; if it changed just some, its targets stay as
    // they are, since the scene would spread the effect to the rest.
    for (const { eid, others, changesAll } of adjustments) {
      if (!inside.has(eid) && changesAll)
        setComponent(world, eid, AdjustTargets, { eids: [...others, scene] });
    }
    // Where the frontmost of them was.
    arrangeLayers(
      world,
      parent,
      order.flatMap((eid) => (eid === layers.at(-1) ? scene : inside.has(eid) ? [] : eid)),
    );
    if (parent !== null) keepEnds(scene);
    liftOverlapping(world, [scene]);
    selectInStep(world, [scene]);
    // Inside another scene it plays on that one's clock.
    activateScene(world, sceneOf(world, scene));
    // The transaction hands this on as the result of frameSelection.
    return scene;
  });
}

export const sceneCommands: readonly Command[] = [
  {
    name: "create-scene",
    label: "Create scene",
    keys: ["Alt+Mod+G"],
    // Wider than the check on purpose of the notice: selected scenes keep the command enabled, and
    // the person is told why it can't be done.
    enabled: (world) => selectedForEdit(world).length > 0,
    perform(world) {
      const check = checkCreateScene(world);
      if (check.ok) frameSelection(world);
      else if (check.reason) {
        // Only the refusal over scenes gets this hint, as the other reasons already name what to
        // do or why it stops.
        const wayOut = check.kind === "frames" ? " To play one as a part of another, drag it there." : "";
        notices.info("Couldn’t create a scene", check.reason + wayOut);
      }
    },
  },
];
