/*
 * Connects the animations of one layer with the panels beside the inspector. Which panels are open
 * is kept in signals shared by all layers, so the hook first takes over what the previous layer
 * left open and afterwards acts on them only as their host. A preset goes from `preview` to
 * `pick`, which either changes the target animation or adds a new one and opens it.
 */
import { clipRate, setTimelinePlayhead } from "@document/clips";
import { useLiveQuery } from "@document/live";
import {
  addTextAnimation,
  applyTextAnimationPreset,
  getAnimationPhase,
  listLayerAnimators,
  playAnimationOnce,
  replaceWithClipboardAnimations,
  sortedKeyframesOf,
  startAnimationPreview,
  stopAnimationPreview,
  type TextAnimationPreset,
} from "@document/text-animator";
import { ChildOf, type EditorWorld, noneOf, TextAnimatorOrigin } from "@document/world/core";
import { closeWithSubject, useWorld } from "@ui/controls";
import { untrack } from "solid-js";
import {
  animationEditorHost,
  closeAnimationPanels,
  closePresets,
  openAnimation,
  presetsPickerOpen,
  presetTarget,
  setAnimationEditorHost,
  setOpenAnimation,
  showAnimation,
} from "./open-panels";

/** Panels that were open for the layer selected before go on with a like animation of this one. */
function takeOverPanels(world: EditorWorld, layer: number): void {
  const host = animationEditorHost();
  if (host === null || host === layer) return;
  const before = openAnimation();
  const phase = before === null ? null : getAnimationPhase(world, before);
  const animations = listLayerAnimators(world, layer);
  // Prefers an animation of the same phase, then the first one. With none at all both signals
  // become null, which closes the panels.
  const next = animations.find((animation) => getAnimationPhase(world, animation) === phase) ?? animations[0];
  // The picker does not move along, since its target belongs to the layer before.
  closePresets();
  setOpenAnimation(next ?? null);
  setAnimationEditorHost(next === undefined ? null : layer);
}

/**
 * For playing a preset only; adding or applying one passes it on unchanged.
 */
const centred = (preset: TextAnimationPreset) => ({
  ...preset,
  origin: preset.origin ?? TextAnimatorOrigin.CENTER,
});

/**
 * A layer that only comes in at the playhead would be gone as soon as it got its entrance: the playhead goes to where
 * it has arrived. Whether it had to.
 */
function restAfterEntrance(world: EditorWorld, layer: number, animation: number): boolean {
  const { Computed, Keyframe } = world.components;
  const { scene } = world.selection;
  const last = sortedKeyframesOf(world, animation).at(-1);
  if (scene === null || last === undefined) return false;
  // With a delay of 40, a last keyframe at 30 and a rate of 2, the layer arrives at 40 + 30 / 2 =
  // 55. A playhead at 42 then moves to 55, while one before the start or already at 55 stays.
  // Rounding up keeps it from stopping short of the arrival.
  const arrives = (Computed.delay[layer] ?? 0) + (Keyframe.time[last] ?? 0) / clipRate(world, layer);
  const now = Computed.localTime[scene] ?? 0;
  if (now < (Computed.start[layer] ?? 0) || now >= arrives) return false;
  setTimelinePlayhead(world, Math.ceil(arrives));
  return true;
}

/** The animations of a layer, which of them is open beside the inspector, and how presets are tried and taken. */
export function useLayerAnimations(layer: number) {
  const world = useWorld();
  const { Deleted, TextAnimator } = world.components;
  const animations = useLiveQuery([TextAnimator, noneOf(Deleted), ChildOf(layer)]);
  // Untracked, so that later changes of the panel signals do not run the takeover again.
  untrack(() => takeOverPanels(world, layer));

  const isHost = () => animationEditorHost() === layer;
  const isPicking = () => isHost() && presetsPickerOpen();
  const edited = () => {
    const animation = openAnimation();
    return isHost() && animation !== null && animations().includes(animation) ? animation : null;
  };
  // Once another layer is host, this one must leave the panels alone. An open picker stays too, as
  // it may have no animation yet.
  closeWithSubject(edited, openAnimation, () => {
    if (isHost() && !isPicking()) closeAnimationPanels();
  });
  const open = (animation: number) => showAnimation(layer, animation);
  const add = (preset: TextAnimationPreset) => {
    const animation = addTextAnimation(world, layer, preset, "in");
    open(animation);
    // Moving the playhead skips the entrance just added, so it is played once in return.
    if (restAfterEntrance(world, layer, animation)) playAnimationOnce(world, layer, centred(preset), "in");
  };

  function leavePicker(): void {
    closePresets();
    if (edited() === null) closeAnimationPanels();
  }
  function preview(preset: TextAnimationPreset | null): void {
    if (!preset) {
      stopAnimationPreview();
      return;
    }
    const target = presetTarget();
    const phase = target === null ? "in" : getAnimationPhase(world, target);
    startAnimationPreview(world, layer, centred(preset), phase);
  }
  function pick(preset: TextAnimationPreset): void {
    stopAnimationPreview();
    // Read before closePresets, which clears it; otherwise a pick meant to change an animation
    // would add another.
    const target = presetTarget();
    closePresets();
    if (target === null) add(preset);
    else applyTextAnimationPreset(world, target, preset);
  }
  function pasteAll(): void {
    const last = replaceWithClipboardAnimations(world, layer);
    if (last !== null) open(last);
  }

  return { animations, isPicking, edited, open, add, leavePicker, preview, pick, pasteAll };
}
