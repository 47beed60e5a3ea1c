/*
 * Shows a toolbar over the canvas with what suits the selection: fitting to the scene, captions,
 * picture tools and a menu with the rest. The bar is there as soon as one of these has something
 * to offer. A press on a picture tool notes its label for the selected layers and then runs it;
 * while one of them carries Generating, that note decides which button spins.
 */
import { layerAssetId } from "@canvas/edit/media-uses";
import { fitToScene, isLargerThanScene } from "@canvas/tools";
import { useLiveValue } from "@document/live";
import { hasComponent, selectedLayers } from "@document/world/core";
import { isFeatureOff } from "@ground/settings";
import { useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, Spinner } from "@ui/kit";
import { For, Show } from "solid-js";
import { CaptionsDialog, useAutoCaptions } from "./captions";
import { openPromptInput } from "./prompt-input";
import { GenerationOptionsMenu, useSelectionTools } from "./selection-tools";

/** What can be made of the selected pictures, films and scenes, over the canvas. */
export function AiEditToolsPanel() {
  const { world } = useEngine();
  const selection = useSelectionTools();
  const { hasPicture, isWaiting, isGenerated } = selection;
  /** The tool that each layer was last given to: several may be at work. */
  const lastTools = new Map<number, string>();
  // The first selected layer with Generating decides. Without a note for it, because no tool was
  // pressed for it here, no button spins, though isWaiting still disables them.
  const toolAtWork = useLiveValue<string | undefined>(() => {
    const { Generating } = world.components;
    const layer = selectedLayers(world).find((eid) => hasComponent(world, eid, Generating));
    return layer === undefined ? undefined : lastTools.get(layer);
  }, undefined);
  // Two separate questions: some selected layer has an asset, and then isLargerThanScene judges by
  // the world, not by the layer that was found.
  const isTooLarge = useLiveValue(
    () => selectedLayers(world).some((layer) => layerAssetId(world, layer)) && isLargerThanScene(world),
    false,
  );
  // The dialog that shows this status stands outside the toolbar's Show, so it stays when the bar
  // goes.
  const captions = useAutoCaptions();
  const hasCaptions = () => captions.isOffered() && !isFeatureOff("genai.auto-captions");
  const edit = {
    icon: "edit-pencil",
    label: "Edit with prompt",
    // Opens the input without settings, where Reuse and Make video pass some in.
    run: () => openPromptInput(),
  } as const;
  // Put together once, when the panel is set up. With all features off it is empty, and a picture
  // alone then brings up no bar.
  const offered = [...selection.tools, ...(isFeatureOff("genai.edit-with-prompt") ? [] : [edit])];
  return (
    <>
      <CaptionsDialog status={captions.status()} />
      <Show when={isTooLarge() || hasCaptions() || (hasPicture() && offered.length > 0) || isGenerated()}>
        <div
          role="toolbar"
          aria-label="AI tools"
          class="absolute bottom-16 left-1/2 z-10 flex h-9 max-w-[calc(100%-1rem)] -translate-x-1/2 animate-untouchable rounded-xl border bg-background shadow-lift"
        >
          <div class="flex min-w-0 items-center gap-0.5 scroll-row px-1 *:shrink-0">
            <Show when={isTooLarge()}>
              <Button variant="ghost" onClick={() => fitToScene(world)}>
                <Icon name="media-fit-type" />
                Fit to scene
              </Button>
            </Show>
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
                      // Noted before the tool runs, so that the label is there once Generating
                      // appears. If layers 4 and 7 are upscaled together and 7 is selected alone
                      // later, its entry still points at Upscale.
                      for (const layer of selectedLayers(world)) lastTools.set(layer, tool.label);
                      tool.run();
                    }}
                  >
                    <Show when={toolAtWork() === tool.label} fallback={<Icon name={tool.icon} />}>
                      <Spinner label="At work" />
                    </Show>
                    {tool.label}
                  </Button>
                )}
              </For>
            </Show>
            <GenerationOptionsMenu tools={selection} />
          </div>
        </div>
      </Show>
    </>
  );
}
