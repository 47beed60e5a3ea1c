import { filterEffectOf } from "@canvas/edit/filters";
import { isTextLayer } from "@canvas/edit/kinds";
import { selectEntitiesOnly } from "@document/clips";
import { animationName, getAnimationPhase } from "@document/text-animator";
import { type EditorWorld, hasComponent, PaintKind, parentOf, TextAnimatorBasis } from "@document/world/core";
import { showAnimation } from "@editor/animation/open-panels";
import { createSlots } from "@ground/basics";

/** Fills, strokes, shadows, colour stops, effects and animations: what belongs to a layer and can be animated. */

const PAINT_LABELS: Partial<Record<PaintKind, string>> = {
  [PaintKind.LINEAR_GRADIENT]: "Gradient",
  [PaintKind.RADIAL_GRADIENT]: "Gradient",
  [PaintKind.ANGULAR_GRADIENT]: "Gradient",
  [PaintKind.IMAGE]: "Image",
  [PaintKind.VIDEO]: "Video",
  [PaintKind.SEQUENCE]: "Sequence",
  [PaintKind.WAVEFORM]: "Waveform",
  [PaintKind.HTML]: "HTML",
  [PaintKind.SURFACE]: "Surface",
  [PaintKind.SHADER]: "Shader",
};

/** The parts of a text that an animation moves one after another. */
const MOVED_PARTS: Partial<Record<TextAnimatorBasis, string>> = {
  [TextAnimatorBasis.LINE]: "Lines",
  [TextAnimatorBasis.WORD]: "Words",
  [TextAnimatorBasis.CHAR]: "Letters",
};

/** A layer often has two that differ in nothing but their direction. */
function animationLabel(world: EditorWorld, animation: number): string {
  const layer = parentOf(world, animation);
  const isOfText = layer !== null && isTextLayer(world, layer);
  const parts = isOfText && MOVED_PARTS[world.components.TextAnimator.basis[animation]];
  return `${parts || animationName(world, animation)} ${getAnimationPhase(world, animation)}`;
}

/** For the folder that knows the shaders by name. */
export const shaderNames = createSlots<{ labelOf: (world: EditorWorld, eid: number) => string | null }>(
  "shader names",
  { labelOf: () => null },
);
export function subItemLabel(world: EditorWorld, eid: number): string {
  const c = world.components;
  if (hasComponent(world, eid, c.TextAnimator)) return animationLabel(world, eid);
  if (hasComponent(world, eid, c.Name) && c.Name[eid]) return c.Name[eid];
  const shader = hasComponent(world, eid, c.Shader) ? shaderNames.labelOf(world, eid) : null;
  if (shader) return shader;
  if (hasComponent(world, eid, c.Stroke)) return "Stroke";
  if (hasComponent(world, eid, c.Shadow)) return "Shadow";
  if (hasComponent(world, eid, c.Paint)) return PAINT_LABELS[c.Paint[eid]] ?? "Fill";
  if (hasComponent(world, eid, c.ColorStop)) return "Stop";
  if (hasComponent(world, eid, c.Effect)) return filterEffectOf(c.Effect.type[eid])?.label ?? "Shader";
  return `Sub-item ${eid}`;
}

type Opener = (world: EditorWorld, eid: number) => (() => void) | null;
const openers = new Set<Opener>();

/** A panel that shows the settings of some sub-items; it answers null for the others. */
export function registerSubItemOpener(open: Opener): () => void {
  openers.add(open);
  return () => openers.delete(open);
}

/** A click on a sub-item's row or on its bar. */
export function openSubItem(world: EditorWorld, eid: number): void {
  for (const opener of openers) {
    const open = opener(world, eid);
    if (open) {
      open();
      return;
    }
  }
}

/** Shows the settings of an animation in the property panel, for which its layer has to be selected. */
export function openTextAnimator(world: EditorWorld, animator: number): void {
  const layer = parentOf(world, animator);
  if (layer === null) return;
  selectEntitiesOnly(world, [layer]);
  showAnimation(layer, animator);
}
