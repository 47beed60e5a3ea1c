import { markSystemClipboard, setClipboardKind } from "@document/commands";
import { type EditorWorld, entityExists, parentOf, setComponent } from "@document/world/core";
import { createSignal } from "solid-js";
import type { EasingText } from "./easing";
import { easingForDisplay, easingForStorage } from "./easing-presets";
import { TEXT_CHARS_PROPERTY } from "./text-keyframes";

const [copied, setCopied] = createSignal<EasingText | null>(null);

/** The easing copied last, as people read it; null before the first. Reactive. */
export const readCopiedEasing = copied;

export function copyEasing(easing: EasingText): void {
  setCopied(easing);
  setClipboardKind("ease");
  void markSystemClipboard();
}

/** Whether a keyframe has a curve. That of a text says how its words change. */
export function hasEasingCurve(world: EditorWorld, keyframe: number): boolean {
  const track = parentOf(world, keyframe);
  return track === null || world.components.KeyframeTrack.property[track] !== TEXT_CHARS_PROPERTY;
}

export function copyEasingOf(world: EditorWorld, keyframe: number): void {
  if (hasEasingCurve(world, keyframe))
    copyEasing(easingForDisplay(world, keyframe, world.components.Keyframe.easing[keyframe] ?? ""));
}

/** Gives keyframes the copied easing. Whether there was one. */
export function pasteEasing(world: EditorWorld, keyframes: Iterable<number>): boolean {
  const easing = copied();
  const targets = [...new Set(keyframes)].filter(
    (keyframe) => entityExists(world, keyframe) && hasEasingCurve(world, keyframe),
  );
  if (easing === null || !targets.length) return false;
  world.history.transaction("Paste ease", () => {
    for (const keyframe of targets) {
      const stored = easingForStorage(world, keyframe, easing);
      setComponent(world, keyframe, world.components.Keyframe, { easing: stored });
    }
  });
  return true;
}
