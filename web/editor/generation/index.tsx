/*
 * Resumes generations and image edits once the engine is ready, and shows the composer or the
 * selection's tools, but neither while a clip path has a target.
 */
import { resumeGenerations, resumeImageEdits } from "@ai/generation";
import { clipPathTarget } from "@canvas/mask";
import { useLiveValue } from "@document/live";
import { onDemand, useEngine } from "@ui/controls";
import { createEffect, on, onCleanup, Show } from "solid-js";
import { promptInputOpen, setPromptInputOpen } from "./prompt-input";
import { AiEditToolsPanel } from "./tools-panel";

const PromptComposer = onDemand(() => import("./composer").then(({ PromptComposer }) => PromptComposer));

/** Generating over the canvas: the composer while it is open, else what fits the selection. */
export function GenerationOverlay() {
  const engine = useEngine();
  const { world } = engine;
  createEffect(
    on(
      () => engine.initialized,
      (isOpen) => {
        // The effect also runs at mount, when the engine may not be ready.
        if (!isOpen) return;
        resumeGenerations(world);
        resumeImageEdits(world);
      },
    ),
  );
  const isClipping = useLiveValue(() => clipPathTarget(world) !== null, false);
  // The signal belongs to the module; left true, it would open the composer at the next mount.
  onCleanup(() => setPromptInputOpen(false));
  return (
    <Show when={!isClipping()}>
      <Show when={promptInputOpen()} fallback={<AiEditToolsPanel />}>
        <PromptComposer />
      </Show>
    </Show>
  );
}
