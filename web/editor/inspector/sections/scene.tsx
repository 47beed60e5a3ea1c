/*
 * Lists the preset scene sizes in collapsible categories and adds a scene of the size that is
 * pressed. The section owns the world and the act of adding, while a category just reports the
 * chosen size.
 */
import { addSceneOfSize } from "@canvas/tools";
import { formatDimensions } from "@ground/basics";
import { PanelSection, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { SCENE_SIZE_PRESETS, type SceneSize, type SceneSizeGroup } from "../scene-sizes";

/** What the scene tool offers besides drawing: frames of usual sizes. */
export function SceneSection() {
  const world = useWorld();
  return (
    <PanelSection title="Scene" class="gap-0 px-1">
      <For each={SCENE_SIZE_PRESETS}>
        {(category) => (
          <ScenePresetCategory category={category} onSelect={(size) => addSceneOfSize(world, size)} />
        )}
      </For>
    </PanelSection>
  );
}

/**
 * Shared by the category headings and the size rows, which add their own left padding. The hover
 * colour appears at once, as its duration is 0, and fades when the pointer leaves.
 */
const rowLook =
  "flex h-7 w-full items-center rounded-md pr-2 text-left transition-colors duration-leave hover:bg-accent hover:duration-0 focus-visible:-outline-offset-1";

/**
 * Knows nothing of the world: the caller decides through onSelect what a chosen size does.
 */
export function ScenePresetCategory(props: {
  category: SceneSizeGroup;
  onSelect: (size: SceneSize) => void;
}) {
  // Each category keeps its own state and starts open. Closing it takes its size rows out of the
  // page, and the state is lost when the category itself is removed.
  const [isOpen, setOpen] = createSignal(true);
  return (
    <div class="flex flex-col">
      <button
        type="button"
        aria-expanded={isOpen()}
        class={cn(rowLook, "font-medium")}
        onClick={() => setOpen((open) => !open)}
      >
        <Icon name="chevron-down" class={cn("text-muted-foreground", !isOpen() && "-rotate-90")} />
        <Icon name={props.category.icon} class="mr-1 text-muted-foreground" />
        {props.category.label}
      </button>
      <Show when={isOpen()}>
        <For each={props.category.items}>
          {(size) => (
            <button type="button" class={cn(rowLook, "pl-[52px]")} onClick={() => props.onSelect(size)}>
              <span class="min-w-0 flex-1 truncate">{size.label}</span>
              <span class="text-muted-foreground">{formatDimensions(size.width, size.height)}</span>
            </button>
          )}
        </For>
      </Show>
    </div>
  );
}
