/*
 * Picks the one mode that the inspector shows for the current editor state. The tool, a picked
 * keyframe stretch and an inspected asset are tried in that order before the selected layers
 * count, and the first match returns. A single layer then runs through the ordered table, while
 * several layers must agree on a kind.
 */
import {
  isAdjustmentLayer,
  isAudioLayer,
  isCaptionLayer,
  isGroupLayer,
  isMaskLayer,
  isScene,
  isSequence,
  isShapeLayer,
  isTemplateMount,
  isTextLayer,
  isZoomLayer,
} from "@canvas/edit/kinds";
import { EditorTool, type EditorWorld, type EditorTool as Tool } from "@document/world/core";

/** The first test that a single layer passes names what is inspected: a layer can be several things at once. */
const LAYER_MODES = [
  ["template", isTemplateMount],
  ["scene", isScene],
  ["mask", isMaskLayer],
  ["sequence", isSequence],
  ["caption", isCaptionLayer],
  ["audio", isAudioLayer],
  ["zoom", isZoomLayer],
  ["adjustment", isAdjustmentLayer],
  ["text", isTextLayer],
  ["shape", isShapeLayer],
  ["group", isGroupLayer],
] as const;

export type InspectorMode =
  (typeof LAYER_MODES)[number][0] | "scene-tool" | "keyframe" | "asset" | "text-multi" | "stage";

export interface InspectorInput {
  nodes: ReadonlySet<number>;
  keyframes: ReadonlySet<number>;
  tool: Tool;
  /** A stretch between keyframes is picked on the timeline. */
  hasPickedSegment: boolean;
  inspectedAsset: string | null;
  selectedAssets: { has(id: string): boolean };
}

/** What the panel shows. */
export function inspectorMode(world: EditorWorld, input: InspectorInput): InspectorMode {
  const { nodes, inspectedAsset } = input;
  if (input.tool === EditorTool.SCENE) return "scene-tool";
  if (input.keyframes.size && input.hasPickedSegment) return "keyframe";
  // An inspected asset counts only while it is selected: "a" with just "b" selected falls through
  // to the layers.
  if (inspectedAsset !== null && input.selectedAssets.has(inspectedAsset)) return "asset";
  if (nodes.size > 1) {
    const isEach = (test: typeof isTextLayer) => [...nodes].every((eid) => test(world, eid));
    // A mixed selection, such as a text and a box, ends as "stage".
    return isEach(isTextLayer) ? "text-multi" : isEach(isZoomLayer) ? "zoom" : "stage";
  }
  // At most one entity is left here; with none the loop is skipped and "stage" is returned.
  for (const eid of nodes) {
    const found = LAYER_MODES.find(([, test]) => test(world, eid));
    if (found) return found[0];
  }
  return "stage";
}
