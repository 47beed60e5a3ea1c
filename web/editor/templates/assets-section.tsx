/*
 * Lists the pictures of the edited template and lets the user add or remove them. Chosen files are
 * imported into the project first, while dragged assets are there already; both end in the same
 * function, which keeps pictures and videos. The template holds asset ids, and each change hands
 * it a whole new list.
 */
import { openFilePicker } from "@engine/desktop";
import { importMediaFiles } from "@engine/media/import";
import { ASSET_DRAG_TYPE, MediaTile } from "@library/tiles";
import { PanelSection, useWorld } from "@ui/controls";
import { Button, TooltipIconButton } from "@ui/kit";
import { For, Show } from "solid-js";
import type { EditedTemplate } from "./edited-template";

/**
 * The same 28 pixels as the size-7 box around the tile.
 */
const THUMB = { width: 28, height: 28 };

/** The pictures of a template, one for each slot. */
export function AssetsSection(props: { edited: EditedTemplate }) {
  const world = useWorld();
  // Without a template the list is empty instead of failing.
  const images = () => props.edited.template()?.images ?? [];
  const add = (ids: readonly string[]) => {
    // Unknown ids and other types drop out: of a picture and a sound, the picture stays. An id
    // that is already listed is added again, which is why removal goes by place and not by id.
    const shown = ids.filter((id) => ["IMAGE", "VIDEO"].includes(world.assets.get(id)?.type ?? ""));
    // Nothing is changed when no id is left.
    if (shown.length) props.edited.change("Change template images", { images: [...images(), ...shown] });
  };
  // The import covers all chosen files, so one that does not suit the template still ends up in
  // the project.
  const choose = async () => {
    const assets = await importMediaFiles(world, await openFilePicker());
    add(assets.map(({ id }) => id));
  };
  return (
    <PanelSection title="Assets">
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the button in it does the same on the keyboard */}
      <div
        class="flex flex-col gap-1"
        onDragOver={(event) => {
          // The browser allows a drop only where this event is prevented. The data cannot be read
          // during a drag, so the type has to do.
          if (event.dataTransfer?.types.includes(ASSET_DRAG_TYPE)) event.preventDefault();
        }}
        onDrop={(event) => {
          // Several assets come as one text with commas between the ids.
          const ids = event.dataTransfer?.getData(ASSET_DRAG_TYPE);
          if (!ids) return;
          event.preventDefault();
          add(ids.split(","));
        }}
      >
        <Button variant="secondary" onClick={() => void choose()}>
          Add assets
        </Button>
        <ol class="flex max-h-56 flex-col overflow-y-auto">
          <For each={images()}>
            {(image, index) => (
              <li class="flex h-8 shrink-0 items-center gap-2">
                <span class="w-4 text-right text-muted-foreground text-xs">{index() + 1}</span>
                <Show
                  when={world.assets.get(image)}
                  fallback={<span class="flex-1 text-muted-foreground">Missing</span>}
                >
                  {(asset) => (
                    <>
                      <div class="size-7 shrink-0 overflow-hidden rounded-sm">
                        <MediaTile asset={asset()} size={THUMB} />
                      </div>
                      <span class="min-w-0 flex-1 truncate">{asset().name}</span>
                    </>
                  )}
                </Show>
                <TooltipIconButton
                  icon="close-remove-small"
                  label="Remove"
                  onClick={() =>
                    props.edited.change("Change template images", { images: images().toSpliced(index(), 1) })
                  }
                />
              </li>
            )}
          </For>
        </ol>
      </div>
    </PanelSection>
  );
}
