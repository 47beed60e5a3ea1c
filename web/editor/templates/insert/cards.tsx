import { entityDisplayName } from "@document/commands";
import { useLiveValue } from "@document/live";
import { notices } from "@ground/page";
import type { CatalogueEntry } from "@templates/catalogue";
import { useEngine } from "@ui/controls";
import { createSignal, For, Show } from "solid-js";
import { createGrowingLimit } from "../tile/growing-limit";
import { TemplatePresetCard } from "./card";
import { placeOrReplace, selectedTemplates } from "./place-or-replace";

/** Places one template at a time. */
export function usePlacing() {
  const engine = useEngine();
  const [busy, setBusy] = createSignal<string | null>(null);
  // The panel may stand before the project is read in.
  const replaced = useLiveValue((world) => {
    const [host, ...others] = selectedTemplates(world);
    if (host === undefined) return null;
    return others.length ? `${others.length + 1} templates` : `“${entityDisplayName(world, host)}”`;
  }, null);
  return {
    /** The key of the one that is being placed. */
    busy,
    /** What a press would replace, in words. */
    replaced,
    async place(entry: CatalogueEntry) {
      if (busy() !== null) return;
      setBusy(entry.key);
      try {
        await placeOrReplace(engine.world, entry);
      } catch (error) {
        notices.error("Couldn’t place the template", notices.explain(error));
      } finally {
        setBusy(null);
      }
    },
  };
}

/** Templates to press or drag. Below them stands what a press would replace. */
export function TemplateCards(props: {
  entries: readonly CatalogueEntry[];
  placing: ReturnType<typeof usePlacing>;
}) {
  const { busy, replaced, place } = props.placing;
  const { limit, endRef } = createGrowingLimit(() => props.entries.length);
  return (
    <>
      <div class="grid grid-cols-2 gap-2 px-3 pb-3">
        <For each={props.entries.slice(0, limit())}>
          {(entry) => (
            <TemplatePresetCard
              entry={entry}
              busy={busy() === entry.key}
              disabled={busy() !== null}
              onPlace={() => void place(entry)}
            />
          )}
        </For>
      </div>
      <div ref={endRef} />
      {/* Those that bring a frame of their own always come beside it. */}
      <Show when={props.entries.some(({ frame }) => !frame) && replaced()}>
        {(name) => (
          <p class="sticky bottom-0 border-t bg-background px-3 py-2 text-muted-foreground text-pretty text-xs">
            Click a template to replace {name()}, or drag it onto the canvas to add it.
          </p>
        )}
      </Show>
    </>
  );
}
