import { settleEdits } from "@engine/canvas/gestures";
import { isTemplateMount } from "@engine/edit/kinds";
import { useLiveValue } from "@engine/live";
import { notices } from "@engine/page";
import { entityDisplayName, keysLabel } from "@engine/world/commands";
import {
  ancestorsOf,
  type EditorWorld,
  selectedLayers,
  selectInStep,
  stackingOrderOf,
} from "@engine/world/core";
import { templates } from "@engine/world/templates";
import { type CatalogueEntry, loadPreset, searchCatalogue } from "@templates/catalogue";
import { followTemplateCatalog } from "@templates/catalogue/arrivals";
import { placeTemplate } from "@templates/catalogue/place";
import { replaceTemplate } from "@templates/programs";
import { SearchField, useEngine } from "@ui/controls";
import { isFocusHeld, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, For, onCleanup, onMount, Show } from "solid-js";
import { SidePanelTabs } from "../../side-panel/tabs";
import { createGrowingLimit } from "../tile/growing-limit";
import { TemplatePresetCard } from "./card";
import {
  FOLDERS,
  openFolder,
  parentFolder,
  setOpenFolderId,
  type TemplateFolder,
  TemplateFolderRow,
} from "./folders";

/** The template of a selected layer. */
function templateOf(world: EditorWorld, layer: number): number | null {
  const around = [layer, ...ancestorsOf(world, layer)].find((eid) => isTemplateMount(world, eid));
  // A dock's frame is selected for the dock that brought it.
  return around ?? stackingOrderOf(world, layer).find((eid) => templates.isOwnClip(world, eid)) ?? null;
}

/** The templates that are selected, as long as nothing else is. */
function selectedTemplates(world: EditorWorld): number[] {
  const hosts = selectedLayers(world).map((layer) => templateOf(world, layer));
  return hosts.every((host) => host !== null) ? [...new Set(hosts)] : [];
}

/** All templates. A press places one, or makes it of the selected one, which keeps its pictures. */
export function TemplateInsertPanel() {
  const engine = useEngine();
  followTemplateCatalog();
  const [query, setQuery] = createSignal("");
  const [busy, setBusy] = createSignal<string | null>(null);
  let panel!: HTMLElement;
  let search!: HTMLInputElement;
  let list!: HTMLDivElement;

  const words = () => query().trim();
  const found = createMemo(() => (words() ? searchCatalogue(words()) : []));
  const canGoBack = () => words() !== "" || openFolder() !== null;
  const open = (id: string | null) => {
    setQuery("");
    setOpenFolderId(id);
    list.scrollTop = 0;
    panel.focus({ preventScroll: true });
  };
  const goBack = () => open((words() ? openFolder()?.id : parentFolder()?.id) ?? null);

  async function place(entry: CatalogueEntry) {
    if (busy() !== null) return;
    const { world } = engine;
    settleEdits(world);
    const hosts = selectedTemplates(world);
    setBusy(entry.key);
    try {
      if (!hosts.length || entry.frame) await placeTemplate(world, entry);
      else {
        const selected = [...selectedLayers(world)];
        const preset = await loadPreset(entry);
        const before = world.history.newestSerial;
        for (const host of hosts) await replaceTemplate(world, host, entry.family, preset);
        if (hosts.length > 1) {
          // Each of them selected its own frame alone, and the next press is for all of them again.
          selectInStep(world, selected);
          world.history.velkFoldSince(before);
        }
      }
    } catch (error) {
      notices.error("Couldn’t place the template", notices.explain(error));
    } finally {
      setBusy(null);
    }
  }

  onMount(() => {
    const find = (event: KeyboardEvent) => {
      const isFind = (event.metaKey || event.ctrlKey) && !event.shiftKey && !event.altKey;
      if (!isFind || event.key.toLowerCase() !== "k" || isFocusHeld()) return;
      event.preventDefault();
      search.select();
    };
    window.addEventListener("keydown", find);
    onCleanup(() => window.removeEventListener("keydown", find));
  });

  // The panel may stand before the project is read in.
  const replaced = useLiveValue((world) => {
    const [host, ...others] = selectedTemplates(world);
    if (host === undefined) return null;
    return others.length ? `${others.length + 1} templates` : `“${entityDisplayName(world, host)}”`;
  }, null);
  const Cards = (props: { entries: readonly CatalogueEntry[] }) => {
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
        <Show when={replaced()}>
          {(name) => (
            <p class="sticky bottom-0 border-t bg-background px-3 py-2 text-muted-foreground text-pretty text-xs">
              Click a template to replace {name()}, or drag it onto the canvas to add it.
            </p>
          )}
        </Show>
      </>
    );
  };

  const Folders = (props: { folders: readonly TemplateFolder[] }) => (
    <div class="flex flex-col">
      <For each={props.folders.filter(({ parent, entries }) => !parent || entries().length)}>
        {(folder) => <TemplateFolderRow folder={folder} onOpen={() => open(folder.id)} />}
      </For>
    </div>
  );

  return (
    <section
      ref={panel}
      aria-label="Templates"
      tabIndex={-1}
      class="flex min-h-0 flex-1 flex-col outline-none"
      on:keydown={(event) => {
        const isBack = event.key === "Backspace" || event.key === "Delete";
        if (!isBack || event.target instanceof HTMLInputElement) return;
        // The canvas would delete what is selected, also where there is no way back any more.
        event.preventDefault();
        event.stopPropagation();
        if (canGoBack()) goBack();
      }}
    >
      <header class="mt-1 flex h-7 shrink-0 items-center pr-2 pl-3">
        <SidePanelTabs />
      </header>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the field in it takes the keys */}
      <div
        class="flex shrink-0 flex-col gap-1 px-3 pt-1 pb-2"
        onKeyDown={(event) => {
          if (event.key !== "Escape") return;
          event.stopPropagation();
          setQuery("");
          panel.focus({ preventScroll: true });
        }}
      >
        <SearchField
          ref={(input) => (search = input)}
          value={query()}
          onValue={setQuery}
          placeholder="Search"
          label="Search templates"
          shortcut={keysLabel("Mod+K")}
        />
        <Show when={canGoBack()}>
          <nav aria-label="Folder" class="-ml-1 flex h-6 min-w-0 items-center text-muted-foreground">
            <TemplateBreadcrumb label="All templates" onOpen={() => open(null)} />
            <Show when={!words() && parentFolder()}>
              {(parent) => <TemplateBreadcrumb label={parent().name} onOpen={() => open(parent().id)} />}
            </Show>
            <span aria-current="location" class="truncate px-1 text-foreground">
              {words() ? `Results (${found().length})` : openFolder()?.name}
            </span>
            <Show when={words()}>
              <TooltipIconButton
                icon="close-remove-small"
                label="Clear search"
                class="-mr-1 ml-auto h-6"
                onClick={goBack}
              />
            </Show>
          </nav>
        </Show>
      </div>
      <div ref={list} class="min-h-0 flex-1 scroll-py-1 overflow-y-auto pt-0.5">
        <Show
          when={!words()}
          fallback={
            <Show
              when={found().length}
              fallback={<p class="px-3 text-muted-foreground">No templates match “{words()}”</p>}
            >
              <Cards entries={found()} />
            </Show>
          }
        >
          <Show when={openFolder()} keyed fallback={<Folders folders={FOLDERS} />}>
            {(folder) => (
              <Show when={!folder.folders} fallback={<Folders folders={folder.folders!} />}>
                <Show
                  when={folder.entries().length}
                  fallback={<p class="px-3 text-muted-foreground">{folder.empty}</p>}
                >
                  <Cards entries={folder.entries()} />
                </Show>
              </Show>
            )}
          </Show>
        </Show>
      </div>
    </section>
  );
}

const TemplateBreadcrumb = (props: { label: string; onOpen: () => void }) => (
  <>
    <button
      type="button"
      class="h-5 shrink-0 rounded-sm px-1 hover:text-foreground"
      onClick={() => props.onOpen()}
    >
      {props.label}
    </button>
    <span class="px-0.5">/</span>
  </>
);
