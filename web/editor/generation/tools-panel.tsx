import {
  defaultGenerationSettings,
  editSelectedImages,
  type GenerationSettings,
  generatedMediaOf,
  generateMedia,
  IMAGE_EDITS,
  imageFillOf,
  readFirstConfig,
} from "@ai/generation";
import { useLiveValue } from "@engine/live";
import { notices } from "@engine/page";
import { isFeatureOff } from "@engine/settings";
import { hasComponent, selectedLayers } from "@engine/world/core";
import { useEngine } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { Button, DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from "@ui/kit";
import { For, Show } from "solid-js";
import { CaptionsDialog, useAutoCaptions } from "./captions";
import { openPromptInput } from "./prompt-input";

interface Tool {
  feature: string;
  icon: IconName;
  label: string;
  run(): void;
}

/** What can be made of the selected pictures and scenes, over the canvas. */
export function AiEditToolsPanel() {
  const { world } = useEngine();
  const { Generating } = world.components;
  const hasPicture = useLiveValue(
    () => selectedLayers(world).some((layer) => imageFillOf(world, layer) !== null),
    false,
  );
  const isWaiting = useLiveValue(
    () => selectedLayers(world).some((layer) => hasComponent(world, layer, Generating)),
    false,
  );
  const captions = useAutoCaptions();
  const hasCaptions = () => captions.isOffered() && !isFeatureOff("genai.auto-captions");
  const isGenerated = useLiveValue(() => generatedMediaOf(world).length > 0, false);

  const tools: readonly Tool[] = [
    {
      feature: "genai.remove-background",
      icon: "remove-background",
      label: "Remove background",
      run: () => void editSelectedImages(world, IMAGE_EDITS.removeBackground),
    },
    {
      feature: "genai.upscale",
      icon: "arrow-scale",
      label: "Upscale",
      run: () => void editSelectedImages(world, IMAGE_EDITS.upscale),
    },
    {
      feature: "genai.edit-with-prompt",
      icon: "edit-pencil",
      label: "Edit with prompt",
      run: () => openPromptInput(),
    },
  ];
  const offered = tools.filter(({ feature }) => !isFeatureOff(feature));

  /** Does something with the settings that the selection was made with. */
  async function withConfig(use: (config: GenerationSettings) => void) {
    const config = await readFirstConfig(world);
    if (config) use(config);
    else notices.info("Nothing to rerun", "This media wasn’t made with a prompt.");
  }
  const rerun = (config: GenerationSettings) =>
    void generateMedia(world, config).catch((error) =>
      notices.error("Couldn’t rerun", notices.explain(error)),
    );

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
              Auto-Captions
            </Button>
          </Show>
          <Show when={hasPicture()}>
            <For each={offered}>
              {(tool) => (
                <Button variant="ghost" disabled={isWaiting()} onClick={() => tool.run()}>
                  <Icon name={tool.icon} />
                  {tool.label}
                </Button>
              )}
            </For>
          </Show>
          <Show when={isGenerated()}>
            <DropdownMenu placement="top">
              <DropdownMenuTrigger as={Button} variant="ghost">
                More
                <Icon name="chevron-down" />
              </DropdownMenuTrigger>
              <DropdownMenuContent>
                <Show when={hasPicture()}>
                  <DropdownMenuItem onSelect={() => openPromptInput(defaultGenerationSettings("VIDEO"))}>
                    Make video
                  </DropdownMenuItem>
                </Show>
                <DropdownMenuItem onSelect={() => void withConfig(rerun)}>Rerun</DropdownMenuItem>
                <DropdownMenuItem onSelect={() => void withConfig(openPromptInput)}>Reuse</DropdownMenuItem>
              </DropdownMenuContent>
            </DropdownMenu>
          </Show>
        </div>
      </Show>
    </>
  );
}
