import type { GenerationSettings } from "@ai/generation";
import { projectSignal } from "@ground/basics";
import { createSignal } from "solid-js";

/** Whether the composer stands over the canvas. */
export const [promptInputOpen, setPromptInputOpen] = createSignal(false);
/** What it begins with; null for a new picture. */
const [promptInputConfig, setPromptInputConfig] = projectSignal<GenerationSettings | null>(null);

export { promptInputConfig };

export function openPromptInput(config: GenerationSettings | null = null): void {
  setPromptInputConfig(config);
  setPromptInputOpen(true);
}
