import { type Easing, parseKeyframeEasing } from "@document/world/animation";
import type { EditorWorld, TextAnimatorBasis } from "@document/world/core";
import { createSlots } from "@ground/basics";
import type { TextAnimatorSettings } from "./settings";

/** The easing of animations that name none. */
export const DEFAULT_ANIMATION_EASING = "cubicBezier(0.001,0,0,1)";

const PLAY_MS = 1200;
const PAUSE_MS = 700;

interface Preview {
  world: EditorWorld;
  entity: number;
  settings: TextAnimatorSettings;
  phase: "in" | "out";
  start: number;
  ease: Easing | null;
}

/** A previewed animator at one moment. */
export interface PreviewState extends TextAnimatorSettings {
  progress: number;
  ease: Easing | null;
  spanFrames: number;
  fps: number;
}

let preview: Preview | null = null;
let frame = 0;
/** The frame loop rests when nothing happens; it gives what wakes it. */
export const previewActivity = createSlots<{ markActivity: () => void }>("animation preview", {
  markActivity: () => {},
});

function keepFramesComing() {
  frame = 0;
  previewActivity.markActivity();
  if (preview) frame = requestAnimationFrame(keepFramesComing);
}

/** Plays an animation on a layer over and over, without changing the document. */
export function startAnimationPreview(
  world: EditorWorld,
  entity: number,
  settings: TextAnimatorSettings & { easing?: string },
  phase: "in" | "out",
): void {
  const ease = parseKeyframeEasing(settings.easing ?? DEFAULT_ANIMATION_EASING);
  preview = { world, entity, settings, phase, start: performance.now(), ease };
  if (!frame) frame = requestAnimationFrame(keepFramesComing);
}

/** Plays an animation on a layer a single time. */
export function playAnimationOnce(
  ...[world, entity, settings, phase]: Parameters<typeof startAnimationPreview>
) {
  startAnimationPreview(world, entity, settings, phase);
  const started = preview;
  setTimeout(() => preview === started && stopAnimationPreview(), PLAY_MS);
}

export function stopAnimationPreview(): void {
  preview = null;
  previewActivity.markActivity();
}

/** The layer on which a preview runs; with `world`, only when it is a layer of that world. */
export const previewedEntity = (world?: EditorWorld): number | null =>
  preview && (!world || preview.world === world) ? preview.entity : null;

/** The previewed animator of a layer, as it stands now; null for every other layer. */
export function getAnimationPreviewState(
  world: EditorWorld,
  entity: number,
  countUnits: (basis: TextAnimatorBasis) => number = () => 1,
): PreviewState | null {
  if (preview?.world !== world || preview.entity !== entity) return null;
  const { settings, phase, start, ease } = preview;
  const units = settings.delay > 0 ? Math.max(1, countUnits(settings.basis)) : 1;
  const playMs = PLAY_MS + settings.delay * 1000 * (units - 1);
  const share = Math.min(1, ((performance.now() - start) % (playMs + PAUSE_MS)) / playMs);
  const fps = world.frameRate || 60;
  const progress = phase === "in" ? share : 1 - share;
  return { ...settings, progress, ease, spanFrames: (playMs / 1000) * fps, fps };
}
