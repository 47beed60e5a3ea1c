/*
 * Makes random edits to an editor world from a seeded source, so that a run in which several
 * people edit can be repeated. One source is passed to `edit` again and again; each call reads the
 * live layers anew, draws one kind of step and runs it in one history transaction. The order of
 * draws is part of the result: a draw added or left out shifts those after it.
 */
import {
  addAdjustmentLayer,
  canAddAdjustmentLayer,
  duplicateSelection,
  groupSelection,
  splitAtPlayhead,
  ungroupEntities,
  useSelectionAsMask,
} from "@document/clips";
import { toggleChannelKeyframe } from "@document/world/animation";
import {
  appendChild,
  attachComponent,
  createEntity,
  deleteEntity,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  isLayer,
  moveToParent,
  noneOf,
  parentOf,
  queryEntities,
  sceneOf,
  selectEntitiesOnly,
  setComponent,
} from "@document/world/core";
import { putEntriesTogether, takeEntriesApart } from "@document/world/rows";
import { seededRandom } from "@ground/basics";

// People who edit at random, for tests in which several do.

/** The same numbers for the same seed. */
export function createRandom(seed: number) {
  const next = seededRandom(seed);
  // The end is excluded: `below(3)` gives 0, 1 or 2. `below(0)` gives 0, so `oneOf` of an empty
  // list answers undefined, and still uses up one number.
  const below = (end: number) => Math.floor(next() * end);
  return { next, below, oneOf: <T>(list: readonly T[]) => list[below(list.length)] };
}
export type Random = ReturnType<typeof createRandom>;

export const liveEntities = (world: EditorWorld) => queryEntities(world, [noneOf(world.components.Deleted)]);
export const liveLayers = (world: EditorWorld) => liveEntities(world).filter((eid) => isLayer(world, eid));

/** One thing that a person does. Answers its kind. */
export function edit(world: EditorWorld, random: Random, name: string) {
  const c = world.components;
  const layers = liveLayers(world);
  // Undefined while there are no layers. The steps may use `layer!` because the kind is then fixed
  // to `addScene`, which doesn't touch it.
  const layer = random.oneOf(layers);
  const isKind = (kind: "Scene" | "Group" | "Sequential") => (eid: number) =>
    hasComponent(world, eid, c[kind]);
  const containers = layers.filter((eid) => isKind("Scene")(eid) || isKind("Group")(eid));
  const groups = layers.filter(isKind("Group"));
  const add = (parent: number | undefined, isScene = false) => {
    const eid = createEntity(world);
    setComponent(world, eid, c.Geometry, GeometryKind.RECT);
    setComponent(world, eid, c.Name, `${name}${eid}`);
    setComponent(world, eid, c.Position, { x: random.below(1000), y: 0 });
    if (isScene) attachComponent(world, eid, c.Scene);
    // Without a parent the entity stays at the top, with neither a delay nor a trim.
    if (parent === undefined) return;
    appendChild(world, eid, parent);
    // In a sequential parent the new layer starts where the parent was last computed to end: with
    // an end of 40 its delay is 40. An end that is missing or negative counts as 0.
    if (hasComponent(world, parent, c.Sequential))
      setComponent(world, eid, c.Delay, Math.max(0, c.Computed.end[parent] ?? 0));
    // Lasts 10 to 59, so a new layer is never empty in time.
    setComponent(world, eid, c.Trim, { start: 0, end: 10 + random.below(50) });
  };
  const kinds: Record<string, () => void> = {
    add: () => add(random.oneOf(containers)),
    // Kinds are drawn by key with equal chance, so this second key makes adding a layer twice as
    // likely as any other step.
    addAgain: () => add(random.oneOf(containers)),
    addScene: () => add(undefined, true),
    move: () =>
      setComponent(world, layer!, c.Position, { [random.below(2) ? "x" : "y"]: random.below(1000) }),
    style: () => setComponent(world, layer!, c.Appearance, { opacity: random.below(100) / 100 }),
    rename: () => setComponent(world, layer!, c.Name, `${name} ${random.below(1000)}`),
    fill() {
      const fill = createEntity(world);
      setComponent(world, fill, c.Paint, 0);
      setComponent(world, fill, c.Color, random.below(0xffffff));
      appendChild(world, fill, layer!);
    },
    group() {
      // Only layers under the same parent are grouped. Each sibling joins with a chance of 0.4, so
      // a group may also hold the drawn layer alone.
      const siblings = layers.filter((eid) => parentOf(world, eid) === parentOf(world, layer!));
      selectEntitiesOnly(world, [layer!, ...siblings.filter(() => random.next() < 0.4)]);
      groupSelection(world, random.next() < 0.3);
    },
    ungroup() {
      const group = random.oneOf(groups);
      if (group !== undefined) ungroupEntities(world, [group], "Ungroup");
    },
    remove: () => deleteEntity(world, layer!),
    key() {
      // Only 0, 10, 20 and 30 occur, so a later toggle can meet a keyframe that an earlier one
      // set.
      for (const scene of layers.filter(isKind("Scene"))) c.Computed.localTime[scene] = random.below(4) * 10;
      toggleChannelKeyframe(world, layer!, random.oneOf(["opacity", "position.x"])!);
    },
    copy() {
      selectEntitiesOnly(world, [layer!]);
      duplicateSelection(world);
    },
    cut() {
      const scene = sceneOf(world, layer!);
      // A scene itself, or a layer outside any scene, isn't cut; the step then changes nothing.
      if (scene === null || scene === layer) return;
      world.selection.scene = scene;
      const [start = 0, end = 0] = [c.Computed.start[layer!], c.Computed.end[layer!]];
      // The middle of the layer, in whole numbers: from 10 to 41 it is 25.5, rounded to 26. Scene,
      // playhead and selection have to be set before the split, which is handed nothing but the
      // world.
      c.Computed.localTime[scene] = Math.round((start + end) / 2);
      selectEntitiesOnly(world, [layer!]);
      splitAtPlayhead(world);
    },
    mask() {
      const siblings = layers.filter((eid) => parentOf(world, eid) === parentOf(world, layer!));
      selectEntitiesOnly(world, siblings.slice(0, 3));
      useSelectionAsMask(world);
    },
    adjust() {
      selectEntitiesOnly(world, [layer!]);
      if (canAddAdjustmentLayer(world)) addAdjustmentLayer(world);
    },
    template() {
      const { Template } = c;
      const before = Template.params[layer!] ?? {};
      // The three images are only defaults: what the layer's own template already says replaces
      // them.
      const settings = {
        images: ["a", "b", "c"],
        ...(hasComponent(world, layer!, Template) && putEntriesTogether(before)),
      };
      // Changes either one number or one image. `with` answers a copy, so the list in `settings`
      // stays as it was read.
      const change = random.below(2)
        ? { [random.oneOf(["count", "size", "gap"])!]: random.below(100) }
        : { images: settings.images.with(random.below(3), `i${random.below(100)}`) };
      const next = takeEntriesApart({ ...settings, ...change }, before);
      setComponent(world, layer!, Template, { family: "carousel", params: next });
    },
    words() {
      const words = c.Chars[layer!] ?? "";
      // One more than the length, so that a letter can also go after the last one: "ab" has the
      // places 0, 1 and 2.
      const at = random.below(words.length + 1);
      setComponent(
        world,
        layer!,
        c.Chars,
        words.slice(0, at) + String.fromCharCode(97 + random.below(26)) + words.slice(at),
      );
    },
    put() {
      const to = random.oneOf(containers.filter((eid) => !hasComponent(world, eid, c.Sequential)));
      if (to === undefined || hasComponent(world, layer!, c.Scene)) return;
      // Climbs from the target to the top. If the layer is the target or holds it, the move would
      // put it inside itself: with group 7 in layer 5, moving 5 into 7 meets 5 on the way up and
      // stops.
      for (let at: number | null = to; at !== null; at = parentOf(world, at)) if (at === layer) return;
      moveToParent(world, layer!, to);
    },
  };
  const kind = layer === undefined ? "addScene" : random.oneOf(Object.keys(kinds))!;
  // The kind is also the name of the transaction, and is answered even when the step found nothing
  // to do.
  world.history.transaction(kind, kinds[kind]!);
  return kind;
}
