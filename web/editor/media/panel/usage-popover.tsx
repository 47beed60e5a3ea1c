import { type MediaUse, sceneLayerLabel } from "@canvas/edit/media-uses";
import { CloseButton, Popover, PopoverContent, PopoverTitle, Separator } from "@ui/kit";
import { For } from "solid-js";

/** The places where a file is used, to go to one of them. */
export function MediaUsagePopover(props: {
  anchor: HTMLElement | undefined;
  name: string;
  uses: readonly MediaUse[];
  onReveal: (use: MediaUse) => void;
  onClose: () => void;
}) {
  return (
    <Popover
      open
      onOpenChange={(open) => !open && props.onClose()}
      anchorRef={() => props.anchor}
      placement="right-start"
      gutter={8}
    >
      <PopoverContent>
        <header class="flex h-11 shrink-0 items-center pr-2 pl-3">
          <PopoverTitle class="min-w-0 flex-1 truncate font-medium text-base">
            Used in {props.uses.length} places
          </PopoverTitle>
          <CloseButton onClick={() => props.onClose()} />
        </header>
        <Separator class="mx-2 w-auto" />
        <div class="flex max-h-[min(60vh,480px)] flex-col overflow-y-auto p-2">
          <span class="truncate px-1 pb-1 text-muted-foreground">{props.name}</span>
          <For each={props.uses}>
            {(use) => (
              <button
                type="button"
                class="flex h-7 shrink-0 items-center gap-2 rounded-md px-1 text-left hover:bg-accent"
                onClick={() => props.onReveal(use)}
              >
                <span class="min-w-0 flex-1 truncate">{sceneLayerLabel(use)}</span>
                <span class="text-muted-foreground">Reveal</span>
              </button>
            )}
          </For>
        </div>
      </PopoverContent>
    </Popover>
  );
}
