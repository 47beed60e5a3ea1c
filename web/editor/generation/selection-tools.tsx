/*
 * Offers what can be done with the selected layers: edits of pictures, and a rerun or reuse of the
 * settings that generated media were made with. useSelectionTools builds the tool list and the
 * live flags; the menu takes that result as a prop, so that it follows the same flags as the
 * caller of the hook. Rerun and Reuse read the settings when they are chosen, through withConfig,
 * which hands them on or shows a notice with the reason why there are none.
 */
import {
  defaultGenerationSettings,
  editSelectedImages,
  type GenerationSettings,
  generatedMediaOf,
  generateMedia,
  imageFillOf,
  readFirstConfig,
} from "@ai/generation";
import { useLiveValue } from "@document/live";
import { hasComponent, selectedLayers } from "@document/world/core";
import { notices } from "@ground/page";
import { isFeatureOff } from "@ground/settings";
import { useEngine } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { Button, DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from "@ui/kit";
import { For, Show } from "solid-js";
import { tellFailure } from "./failure";
import { openPromptInput } from "./prompt-input";

interface Tool {
  feature: string;
  icon: IconName;
  label: string;
  run(): void;
}

/**
 * The keys are the strings that firstConfig may resolve to in place of settings. withConfig looks
 * its notice up by them, so a new reason needs an entry here.
 */
const NO_CONFIG = {
  "no prompt": { title: "Nothing to rerun", text: "This media wasn’t made with a prompt." },
  forgotten: {
    title: "Nothing to rerun",
    text: "Only whoever made it can, as long as they keep the creation.",
  },
  "out of reach": { title: "Its settings can’t be read just now", text: "Try again in a moment." },
} as const;

/** How the selected media were made. */
function useGenerationInfo() {
  const { world } = useEngine();
  return {
    isGenerated: useLiveValue(() => generatedMediaOf(world).length > 0, false),
    // Nothing is read before the call, and the answer has to be awaited, unlike the live flag
    // above.
    firstConfig: () => readFirstConfig(world),
  };
}

/** What can be made of the selected pictures. */
export function useSelectionTools() {
  const { world } = useEngine();
  const { Generating } = world.components;
  const tools: readonly Tool[] = [
    {
      feature: "genai.remove-background",
      icon: "remove-background",
      label: "Remove background",
      run: () => void editSelectedImages(world, "removeBackground"),
    },
    {
      feature: "genai.upscale",
      icon: "arrow-scale",
      label: "Upscale",
      run: () => void editSelectedImages(world, "upscaleImage"),
    },
  ];
  // Features that are switched off are dropped once, when the hook runs, while the flags are
  // accessors that follow the selection. One fitting layer is enough: of two selected layers, a
  // single one with an image fill makes hasPicture() true.
  return {
    tools: tools.filter(({ feature }) => !isFeatureOff(feature)),
    hasPicture: useLiveValue(
      () => selectedLayers(world).some((layer) => imageFillOf(world, layer) !== null),
      false,
    ),
    isWaiting: useLiveValue(
      () => selectedLayers(world).some((layer) => hasComponent(world, layer, Generating)),
      false,
    ),
    ...useGenerationInfo(),
  };
}

/** The rest of what can be done with the selection; beside the open composer all of it. */
export function GenerationOptionsMenu(props: {
  tools: ReturnType<typeof useSelectionTools>;
  hasTools?: boolean;
}) {
  const { world } = useEngine();
  // Taken apart once: the accessors stay live, but another object passed later as props.tools
  // would go unnoticed.
  const { tools, hasPicture, isWaiting, isGenerated, firstConfig } = props.tools;
  // The tools panel leaves hasTools out, since it has its own buttons for the same tools.
  const showsTools = () => !!props.hasTools && hasPicture() && tools.length > 0;

  /** Does something with the settings that the selection was made with. */
  async function withConfig(use: (config: GenerationSettings) => void) {
    const config = await firstConfig();
    if (typeof config === "object") use(config);
    else notices.info(NO_CONFIG[config].title, NO_CONFIG[config].text);
  }
  // The promise is dropped, so its failure has to be caught here; withConfig does not wait for the
  // new media.
  const rerun = (config: GenerationSettings) =>
    void generateMedia(world, config).catch((error) => tellFailure("Couldn’t rerun", error));
  return (
    <Show when={isGenerated() || showsTools()}>
      <DropdownMenu placement="top">
        <DropdownMenuTrigger as={Button} variant="ghost">
          More
          <Icon name="chevron-down" />
        </DropdownMenuTrigger>
        <DropdownMenuContent>
          <Show when={showsTools()}>
            <For each={tools}>
              {(tool) => (
                <DropdownMenuItem disabled={isWaiting()} onSelect={() => tool.run()}>
                  {tool.label}
                </DropdownMenuItem>
              )}
            </For>
          </Show>
          <Show when={isGenerated()}>
            <Show when={hasPicture()}>
              <DropdownMenuItem onSelect={() => openPromptInput(defaultGenerationSettings("VIDEO"))}>
                Make video
              </DropdownMenuItem>
            </Show>
            <DropdownMenuItem onSelect={() => void withConfig(rerun)}>Rerun</DropdownMenuItem>
            <DropdownMenuItem onSelect={() => void withConfig(openPromptInput)}>Reuse</DropdownMenuItem>
          </Show>
        </DropdownMenuContent>
      </DropdownMenu>
    </Show>
  );
}
