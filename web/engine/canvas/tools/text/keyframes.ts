import type { EditorWorld } from "@engine/world/core";

/** Texts that change over time: an edit then works on the text of the current keyframe. */
export interface TextKeyframeEditing {
  hasKeyframes(world: EditorWorld, text: number): boolean;
  begin(world: EditorWorld, text: number): void;
  /** Stores the edited text in its keyframe when `commit` is set. */
  end(world: EditorWorld, text: number, commit: boolean): void;
}

let editing: TextKeyframeEditing = { hasKeyframes: () => false, begin: () => {}, end: () => {} };

export const textKeyframes = (): TextKeyframeEditing => editing;

export function registerTextKeyframeEditing(keyframes: TextKeyframeEditing): void {
  editing = keyframes;
}
