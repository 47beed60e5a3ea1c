import { isFeatureOff } from "@engine/settings";
import { Icon } from "@ui/icons";
import { Button, Spinner } from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { CaptionsDialog, useAutoCaptions } from "./captions";
import { openPromptInput } from "./prompt-input";
import { SelectionMenu, useSelectionTools } from "./selection-tools";

/** What can be made of the selected pictures and scenes, over the canvas. */
export function AiEditToolsPanel() {
  const selection = useSelectionTools();
  const { hasPicture, isWaiting, isGenerated } = selection;
  const [lastTool, setLastTool] = createSignal("");
  const captions = useAutoCaptions();
  const hasCaptions = () => captions.isOffered() && !isFeatureOff("genai.auto-captions");
  const edit = {
    icon: "edit-pencil",
    label: "Edit with prompt",
    run: () => openPromptInput(),
  } as const;
  const offered = [...selection.tools, ...(isFeatureOff("genai.edit-with-prompt") ? [] : [edit])];
  return (
    <>
      <CaptionsDialog status={captions.status()} />
      <Show when={hasCaptions() || (hasPicture() && offered.length > 0) || isGenerated()}>
        <div
          role="toolbar"
          aria-label="AI tools"
          class="absolute bottom-16 left-1/2 z-10 flex h-9 -translate-x-1/2 items-center gap-0.5 rounded-xl border bg-background px-1 shadow-lift"
        >
          <Show when={hasCaptions()}>
            <Button
              variant="ghost"
              disabled={captions.status() !== null}
              onClick={() => void captions.generateAll()}
            >
              <Icon name="captions" />
              {captions.isAutomatic() ? "Auto-Captions" : "Captions"}
            </Button>
          </Show>
          <Show when={hasPicture()}>
            <For each={offered}>
              {(tool) => (
                <Button
                  variant="ghost"
                  disabled={isWaiting()}
                  onClick={() => {
                    setLastTool(tool.label);
                    tool.run();
                  }}
                >
                  <Show when={isWaiting() && lastTool() === tool.label} fallback={<Icon name={tool.icon} />}>
                    <Spinner label="At work" />
                  </Show>
                  {tool.label}
                </Button>
              )}
            </For>
          </Show>
          <SelectionMenu tools={selection} />
        </div>
      </Show>
    </>
  );
}
