/*
 * Shows the presets of every template family under its label, narrowed by a search on their names.
 * The families are loaded together when the panel is made, and the search then works on what was
 * loaded. A press runs `place`, which either replaces the template around the single selected
 * layer or places a new one and brings it into view. While that runs, the `busy` signal disables
 * all the cards.
 */
import { zoomToFitFrame } from "@engine/canvas/camera";
import { isTemplateMount } from "@engine/edit/kinds";
import { notices } from "@engine/page";
import { ancestorsOf, selectedLayers } from "@engine/world/core";
import { placeTemplate, replaceTemplate } from "@templates/programs";
import { FAMILIES } from "@templates/registry/families";
import type { TemplateFamily, TemplatePreset } from "@templates/registry/family";
import { SearchField, useEngine } from "@ui/controls";
import { createResource, createSignal, For, Show } from "solid-js";
import { SidePanelTabs } from "../side-panel/tabs";
import { PresetCard } from "./preset-card";

/**
 * The loads run side by side, and the result keeps the order of FAMILIES. One load that fails
 * fails the whole list.
 */
const loadAll = () =>
  Promise.all([...FAMILIES.values()].map(async (family) => ({ family, contents: await family.load() })));

/** All templates. A press places one, or makes it of the selected one, which keeps its pictures. */
export function TemplatesPanel() {
  const engine = useEngine();
  // The empty initial value lets `matching` run before the loads are done.
  const [families] = createResource(loadAll, { initialValue: [] });
  const [query, setQuery] = createSignal("");
  const [busy, setBusy] = createSignal<string | null>(null);

  // The query is matched as one piece of text, not word by word: “ Big Sale ” becomes “big sale”
  // and finds “The Big Sale Today” but not “Sale, big”. An empty query is part of any name, so it
  // keeps every preset. Families left without presets drop out, heading included.
  const matching = () => {
    const words = query().trim().toLowerCase();
    return families()
      .map(({ family, contents }) => ({
        family,
        contents,
        presets: contents.presets.filter(({ name }) => name.toLowerCase().includes(words)),
      }))
      .filter(({ presets }) => presets.length > 0);
  };

  async function place(family: TemplateFamily, preset: TemplatePreset) {
    const { world } = engine;
    // Selection and host are settled before the first await, so selecting something else during
    // the load doesn't change what is replaced.
    const selected = selectedLayers(world);
    // The selected layer is tried first, then its ancestors, so a press also works with a layer
    // deep inside a template selected. With none or several selected there is no host, and a new
    // template is placed.
    const host =
      selected.length === 1
        ? [selected[0], ...ancestorsOf(world, selected[0])].find((eid) => isTemplateMount(world, eid))
        : undefined;
    setBusy(preset.slug);
    try {
      if (host !== undefined) await replaceTemplate(world, host, family, preset);
      else zoomToFitFrame(world, await placeTemplate(world, family, preset));
    } catch (error) {
      notices.error("Couldn’t place the template", notices.explain(error));
    } finally {
      // Runs after a failure too; otherwise the cards would stay disabled.
      setBusy(null);
    }
  }

  return (
    <section aria-label="Templates" class="flex min-h-0 flex-1 flex-col">
      <header class="mt-1 flex h-7 shrink-0 items-center pr-2 pl-3">
        <SidePanelTabs />
      </header>
      <div class="shrink-0 px-3 pt-1 pb-2">
        <SearchField value={query()} onValue={setQuery} placeholder="Search" label="Search templates" />
      </div>
      <div class="min-h-0 flex-1 overflow-y-auto px-3 pb-3">
        <For
          each={matching()}
          fallback={
            <Show when={query().trim()}>
              {(words) => <p class="text-muted-foreground">No templates match “{words()}”</p>}
            </Show>
          }
        >
          {({ family, contents, presets }) => (
            <section aria-label={family.label}>
              <h3 class="flex h-9 items-center font-semibold">{family.label}</h3>
              <div class="grid grid-cols-2 gap-2">
                <For each={presets}>
                  {(preset) => (
                    <PresetCard
                      contents={contents}
                      preset={preset}
                      busy={busy() === preset.slug}
                      disabled={busy() !== null}
                      onPlace={() => void place(family, preset)}
                    />
                  )}
                </For>
              </div>
            </section>
          )}
        </For>
      </div>
    </section>
  );
}
