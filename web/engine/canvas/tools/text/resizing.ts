/*
 * Turns a drag on the selection's frame into a sizing mode for the selected texts: a side handle
 * moves only "auto" texts to "auto-height", any other handle sets "fixed", and growing sets "auto"
 * again.
 */
import { selectedLayers } from "@engine/canvas/camera";
import type { TextResizing } from "@engine/canvas/gestures";
import { captureTextScaleBase, scaleTextType, setTextSizing, textSizingOf } from "@engine/text/style";
import { EditorTool, type EditorWorld, GeometryKind, hasComponent } from "@engine/world/core";

const selectedTexts = (world: EditorWorld): number[] => {
  const { Geometry } = world.components;
  return selectedLayers(world).filter(
    (eid) => hasComponent(world, eid, Geometry) && Geometry[eid] === GeometryKind.TEXT,
  );
};

/** What the handles of the selection's frame do to texts. */
export const textResizing: TextResizing = {
  grow(world) {
    const texts = selectedTexts(world);
    // With no text selected, nothing is written to the history and false is returned.
    if (texts.length === 0) return false;
    world.history.transaction("Text grow", () => {
      for (const text of texts) setTextSizing(world, text, "auto");
    });
    return true;
  },
  begin(world, handle) {
    const texts = selectedTexts(world);
    // The scale tool leaves the sizing modes alone and only has the base captured.
    if (world.selection.tool === EditorTool.SCALE) {
      captureTextScaleBase(world, texts);
      return;
    }
    const sideways = handle === "l" || handle === "r";
    for (const text of texts) {
      if (!sideways) setTextSizing(world, text, "fixed");
      else if (textSizingOf(world, text) === "auto") setTextSizing(world, text, "auto-height");
    }
  },
  scaleType: scaleTextType,
};
