/*
 * Draws a scene, rebuilds it in a second scene from what `describeNode` returns, and demands the
 * same pictures from both. One test rebuilds from stored components, the other from the
 * description sentences alone, which `programOf` parses back into element code. Both insert their
 * programs with `insertProgramNodes` and compare four frames that `pictures` encodes. The last
 * test reads the command line's help instead.
 */
import { createImageEncoder } from "@canvas/offline";
import { addAsset, addScene } from "@canvas/offline/testing";
import { createStage } from "@canvas/run/stage.testing";
import type { EditorWorld } from "@document/world/core";
import { fixtureFile } from "@picture/media/testing/fixtures";
import { insertProgramNodes } from "@templates/elements";
import { expect, test } from "vitest";
import { describeNode, type NodeRecord } from "./nodes";
import { cliCallerFor } from "./router";

/**
 * `imagePaint` has no entry because `programOf` turns it into the `src` of its layer. A type
 * without an entry would yield `e.undefined` in the program.
 */
const TAGS: Record<string, string> = {
  group: "Group",
  rect: "Rect",
  image: "Image",
  text: "Text",
  solidPaint: "SolidPaint",
  linearGradientPaint: "LinearGradientPaint",
  colorStop: "ColorStop",
};

/** Builds a node again from nothing but what was told of it. */
function programOf(node: NodeRecord): string {
  // A text comes last and may hold anything.
  const [told, chars] = node.description.split(/(?:^|; )text: (.*)/s);
  // The text is split off first because it may hold the separator itself: in "text: Harbour;
  // lights" the second half would otherwise be read as a fact. What is left, such as "size:
  // 300x200; pos: 20,10", becomes `{ size: "300x200", pos: "20,10" }`.
  const facts = Object.fromEntries(
    told!.split("; ").map((fact) => fact.split(/: (.*)/s).slice(0, 2) as [string, string]),
  );
  const listOf = (name: string) => (node[name] ?? []) as NodeRecord[];
  const props: Record<string, unknown> = { name: node.name };
  // Spreads one fact over several numeric props: "300x200" split at "x" gives width 300 and height
  // 200. A fact that is not told sets nothing, so the element keeps its default.
  const take = (fact: string, names: string[], separator: RegExp | string = ",") => {
    const values = facts[fact]?.split(separator) ?? [];
    for (const [at, name] of names.entries()) if (values[at] !== undefined) props[name] = Number(values[at]);
  };
  take("size", ["width", "height"], "x");
  take("pos", ["x", "y"]);
  // Splitting "12°" at the sign leaves "12" and an empty rest, which has no name and is dropped.
  take("rotation", ["rotation"], "°");
  take("cornerRadius", ["cornerRadius"]);
  take("opacity", ["opacity"]);
  // The same word means two things: a single place along the gradient for a colour stop, an x and
  // y distance elsewhere.
  take("offset", node.type === "colorStop" ? ["offset"] : ["offsetX", "offsetY"]);
  for (const time of ["start", "end", "sourceIn", "sourceOut"])
    if (facts[time]) props[time] = Number.parseFloat(facts[time]);
  // With a `sourceOut` the program gives that alone, not an `end` as well.
  if (props.sourceOut !== undefined) delete props.end;
  if (facts.color) props.color = facts.color;
  if (facts.weight) props.fontWeight = facts.weight;
  if (facts.align) props.textAlign = facts.align;
  // The greedy first group keeps spaces in a family name: "Open Sans 40px" gives "Open Sans" and
  // "40". The size is still a string here and becomes a number on the next line.
  if (facts.font) [, props.fontFamily, props.fontSize] = /^(.*) (\d+)px$/.exec(facts.font)!;
  if (props.fontSize) props.fontSize = Number(props.fontSize);
  // Runs after the plain facts, so an animated property replaces its single value with the list of
  // keyframes. A track of "position.x" sets `x`.
  for (const track of listOf("keyframeTracks")) {
    const name = track.description.replace("property: ", "").replace("position.", "");
    props[name] = (track.keyframes as NodeRecord[]).map(({ description }) => {
      // "time: 1s; value: 1; easing: steps(3)" gives 1, 1 and "steps(3)". Without an easing the
      // last group is undefined, and the spread below adds no key.
      const [, time, value, easing] = /^time: (.*)s; value: ([^;]*)(?:; easing: (.*))?$/.exec(description)!;
      return { time: Number(time), value: Number(value), ...(easing && { easing }) };
    });
  }
  const paints = listOf("paints");
  const picture = paints.find(({ type }) => type === "imagePaint");
  if (picture) props.src = /asset: ([^;]*)/.exec(picture.description)![1];
  // A text element takes its characters as children, so its colour has to come in as `fill`, read
  // from the first paint.
  if (node.type === "text") props.fill = /color: (#\w+)/.exec(paints[0]!.description)![1];
  const parts = node.type === "text" ? [] : paints.filter((paint) => paint !== picture);
  // Goes down into paints, colour stops and children in that order, and each comes back as the
  // source of one element.
  const inside = [...parts, ...listOf("colorStops"), ...listOf("children")].map(programOf);
  const children = node.type === "text" ? JSON.stringify(chars) : `[${inside.join(",")}]`;
  const tag = facts.shape === "ellipse" ? "Ellipse" : TAGS[node.type];
  return `e.${tag}({ ...${JSON.stringify(props)}, get children() { return ${children}; } })`;
}

async function pictures(world: EditorWorld, eid: number): Promise<string[]> {
  // All four frames lie within the 90 that both scenes last.
  const encoder = await createImageEncoder(world, { eid, frames: [0, 20, 45, 80], resolution: 180 });
  const result = await encoder.render();
  if (result.type !== "success") throw new Error("No pictures");
  return result.data.map(({ base64 }) => base64);
}

test("whatever a project holds can be built again from its components", async () => {
  const { world } = await createStage();
  const [scene, copy] = [addScene(world, { length: 90 }), addScene(world, { length: 90 })];
  const head = 'import * as e from "velk-host:@velk/jsx"; export default () => ';
  const code = `${head}[
    e.Rect({ width: 300, height: 200, x: 20, y: 10, fill: "gold", strokeWidth: 8, get children() { return [
      e.Stroke({ color: "navy" }),
      e.Shadow({ color: "red", opacity: 0.8, blur: [{ time: 0, value: 0 }, { time: 2, value: 30 }], offsetX: 20 }),
      e.Node({ components: { Geometry: 2, Size: { width: 150, height: 150 }, IsMask: {} } })]; } }),
    e.Text({ x: 350, y: 40, fontSize: 60, fill: "#00aa88", children: "Harbour" }),
    e.Rect({ x: 350, y: 200, width: 100, height: 100, fill: "tomato", get children() { return [
      e.Effect({ type: "layer-blur", value: 6 }), e.Effect({ type: "glow" })]; } }),
  ]`;
  // The id of the first layer is needed by the next program, whose adjustment names it as its
  // target. Hence two insertions in this order.
  const [rect] = await insertProgramNodes(world, { code, parentId: scene });
  await insertProgramNodes(world, {
    code: `${head}e.Node({ components: { AdjustmentLayer: {}, AdjustTargets: { eids: [${rect}] } },
      get children() { return e.Effect({ type: "invert", value: 1 }); } })`,
    parentId: scene,
  });
  // Takes the known fields off a record, so that `lists` holds only the lists of nodes below it.
  // Their names are not passed on: what a node is must follow from its components alone.
  const build = ({
    id: _,
    name: _name,
    type: _type,
    description: _told,
    components,
    ...lists
  }: NodeRecord): string =>
    `e.Node({ components: ${JSON.stringify(components)}, get children() { return [${Object.values(lists)
      .flatMap((list) => (list as NodeRecord[]).map(build))
      .join(",")}]; } })`;
  const told = describeNode(world, scene, 9, true);
  await insertProgramNodes(world, {
    code: `${head}[${(told.children as NodeRecord[]).map(build).join(",")}]`,
    parentId: copy,
  });
  const [before, after] = [await pictures(world, scene), await pictures(world, copy)];
  // At least three of the four pictures must differ, or two blank or motionless scenes would pass
  // as equal.
  expect(new Set(before).size).toBeGreaterThan(2);
  // Compares to booleans, so a failure shows which frame is off instead of printing whole encoded
  // pictures.
  expect(after.map((picture, at) => picture === before[at])).toEqual([true, true, true, true]);
});

test("what is told of layers is enough to build them again", async () => {
  const { world } = await createStage();
  const src = addAsset(world, await fixtureFile("card.png", "image/png"), { width: 100, height: 80 });
  const [scene, copy] = [addScene(world, { length: 90 }), addScene(world, { length: 90 })];
  const head = 'import * as e from "velk-host:@velk/jsx"; export default () => ';
  const code = `${head}[
    e.Rect({ width: 300, height: 200, x: 20, y: 10, cornerRadius: 30, rotation: 12, end: 2,
      get children() { return e.LinearGradientPaint({ get children() { return [
        e.ColorStop({ offset: 0, color: "tomato" }), e.ColorStop({ offset: 0.8, color: "navy" })]; } }); } }),
    e.Group({ x: 300, y: 60, start: 0.5, get children() { return [
      e.Ellipse({ width: 120, height: 80, fill: "gold", opacity: [{ time: 0, value: 0.2 }, { time: 1, value: 1, easing: "steps(3)" }] }),
      e.Text({ y: 90, fontSize: 40, fontWeight: "bold", fill: "#00aa88", children: "Harbour; lights" })]; } }),
    e.Image({ src: ${JSON.stringify(src)}, x: 400, y: 200, width: 150, height: 90, start: 1, end: 3 }),
  ]`;
  await insertProgramNodes(world, { code, parentId: scene });
  // Without the fourth argument the records carry no `components`, which leaves only descriptions
  // and lists to build from.
  const told = (describeNode(world, scene, 9).children ?? []) as NodeRecord[];
  expect(told).toHaveLength(3);
  await insertProgramNodes(world, { code: `${head}[${told.map(programOf).join(",")}]`, parentId: copy });
  const [before, after] = [await pictures(world, scene), await pictures(world, copy)];
  expect(new Set(before).size).toBeGreaterThan(2);
  expect(after.map((picture, at) => picture === before[at])).toEqual([true, true, true, true]);
});

test("the help says of each procedure what it is for", async () => {
  const { procedures } = (await cliCallerFor("help")!({})) as { procedures: Record<string, unknown> };
  expect(procedures["node.render"]).toContain("film");
  // Collects the procedures whose help is empty, so a failure names them.
  expect(Object.keys(procedures).filter((name) => !procedures[name])).toEqual([]);
});
