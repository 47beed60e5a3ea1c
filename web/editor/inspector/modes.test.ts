/*
 * Checks the choice of inspector mode as a table: each row gives the expected mode, the selected
 * entities and the input fields that differ from an idle state. One world serves every row, and
 * its layers are made while the module loads, before the first row runs.
 */
import {
  appendChild,
  attachComponent,
  type Component,
  type ComponentStores,
  createEntity,
  EditorTool,
  GeometryKind,
  setComponent,
} from "@document/world/core";
import { createTestWorld } from "@document/world/core/testing";
import { expect, test } from "vitest";
import { type InspectorInput, inspectorMode } from "./modes";

const world = createTestWorld();
const { components } = world;

/**
 * A null kind leaves Geometry unset, as in the rows for groups, sequences and adjustment layers;
 * tags are attached without values.
 */
function layer(kind: GeometryKind | null, ...tags: (keyof ComponentStores)[]): number {
  const eid = createEntity(world);
  if (kind !== null) setComponent(world, eid, components.Geometry, kind);
  for (const tag of tags) attachComponent(world, eid, components[tag] as Component);
  return eid;
}
const { RECT, TEXT } = GeometryKind;
const text = layer(TEXT);
const box = layer(RECT);
/**
 * It carries Scene as well, so the row expecting "template" also pins that the template test comes
 * before the scene test.
 */
const template = layer(RECT, "Scene", "MountScript");
setComponent(world, template, components.Key, "velk:bento");
/**
 * Linked to the template in the tree, yet expected as "shape": the template's mode must not spill
 * over to it.
 */
const shot = layer(RECT);
appendChild(world, shot, template);

test.each<[string, number[], Partial<InspectorInput>]>([
  ["stage", [], {}],
  ["scene-tool", [text], { tool: EditorTool.SCENE }],
  ["keyframe", [text], { keyframes: new Set([99]), hasPickedSegment: true }],
  // A selected keyframe alone leaves its layer's properties in sight.
  ["text", [text], { keyframes: new Set([99]) }],
  ["asset", [text], { inspectedAsset: "a", selectedAssets: new Set(["a", "b"]) }],
  ["text", [text], { inspectedAsset: "a", selectedAssets: new Set(["b"]) }],
  ["text-multi", [text, layer(TEXT)], {}],
  ["stage", [text, box], {}],
  // Several things at once: the first test that holds decides.
  ["template", [template], {}],
  ["scene", [layer(RECT, "Scene")], {}],
  ["mask", [layer(RECT, "IsMask")], {}],
  ["sequence", [layer(null, "Group", "Sequential")], {}],
  ["caption", [layer(TEXT, "Caption")], {}],
  ["audio", [layer(RECT, "Audio")], {}],
  ["adjustment", [layer(null, "AdjustmentLayer")], {}],
  ["shape", [shot], {}],
  ["group", [layer(null, "Group")], {}],
])("%s is shown for %j with %o", (mode, nodes, input) => {
  const rest = { keyframes: new Set<number>(), tool: EditorTool.MOVE, hasPickedSegment: false };
  const assets = { inspectedAsset: null, selectedAssets: new Set<string>() };
  // The row's input is spread last so that its fields replace the idle ones.
  expect(inspectorMode(world, { nodes: new Set(nodes), ...rest, ...assets, ...input })).toBe(mode);
});
