/*
 * Tells the resize gesture what a selection's handles do to the texts in it. `begin` prepares the
 * texts before a drag: under the Scale tool it also reaches those inside groups, otherwise it
 * takes just the texts selected themselves.
 */
import type { TextResizing } from "@canvas/gestures";
import { layerChildren } from "@canvas/snap";
import {
  EditorTool,
  type EditorWorld,
  GeometryKind,
  hasComponent,
  selectedLayers,
} from "@document/world/core";
import { captureTextScaleBase, holdTextSide, scaleTextWithBox, setTextSizing } from "@picture/text/style";

const textsAmong = (world: EditorWorld, layers: readonly number[]): number[] => {
  const { Geometry } = world.components;
  return layers.filter((eid) => hasComponent(world, eid, Geometry) && Geometry[eid] === GeometryKind.TEXT);
};

const selectedTexts = (world: EditorWorld): number[] => textsAmong(world, selectedLayers(world));

/** The layers with those in groups among them, which are resized with their group. */
const withGrouped = (world: EditorWorld, layers: readonly number[]): number[] =>
  layers.flatMap((eid) =>
    hasComponent(world, eid, world.components.Group) ? withGrouped(world, layerChildren(world, eid)) : eid,
  );

/** What the handles of the selection's frame do to texts. */
export const textResizing: TextResizing = {
  grow(world) {
    const texts = selectedTexts(world);
    // False reports that no text was there to grow, and returning early keeps an empty step out of
    // the history.
    if (texts.length === 0) return false;
    world.history.transaction("Text grow", () => {
      for (const text of texts) setTextSizing(world, text, "auto");
    });
    return true;
  },
  begin(world, handle) {
    if (world.selection.tool === EditorTool.SCALE) {
      // A group is no text itself, so its texts are found by going down through nested groups.
      captureTextScaleBase(world, textsAmong(world, withGrouped(world, selectedLayers(world))));
      return;
    }
    const texts = selectedTexts(world);
    // "l" and "r" hold the width, any other handle the height.
    const sideways = handle === "l" || handle === "r";
    for (const text of texts) holdTextSide(world, text, sideways ? "width" : "height");
  },
  scaleType: scaleTextWithBox,
};
