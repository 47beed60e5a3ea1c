/*
 * Lets one browse template folders or search the whole catalogue, and place what is found. Words
 * in the field take precedence over the open folder, which stays remembered beneath them. Moves
 * between folders go through `open`, and one step back through `goBack`, used by the delete keys
 * and the button that clears the search. The query is lost with the panel, while the open folder
 * is kept in the folders module.
 */
import { keysLabel } from "@document/commands";
import { keyOf } from "@document/commands/keys";
import { searchCatalogue } from "@templates/catalogue";
import { followTemplateCatalog } from "@templates/catalogue/arrivals";
import { SearchField } from "@ui/controls";
import { isFocusHeld, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, For, onCleanup, onMount, Show } from "solid-js";
import { SidePanelTabs } from "../../side-panel-tabs";
import { TemplateCards, usePlacing } from "./cards";
import {
  FOLDERS,
  openFolder,
  parentFolder,
  setOpenFolderId,
  type TemplateFolder,
  TemplateFolderRow,
} from "./folders";

/** All templates. A press places one, or makes it of the selected one, which keeps its pictures. */
export function TemplateInsertPanel() {
  followTemplateCatalog();
  const [query, setQuery] = createSignal("");
  // Made once here and handed to both the results and the folder's cards, so a placing under way
  // still blocks presses after a switch between them.
  const placing = usePlacing();
  let panel!: HTMLElement;
  let search!: HTMLInputElement;
  let list!: HTMLDivElement;

  const words = () => query().trim();
  // A memo because the count, the test for no results and the cards all read it: one search serves
  // them all.
  const found = createMemo(() => (words() ? searchCatalogue(words()) : []));
  const canGoBack = () => words() !== "" || openFolder() !== null;
  // Focus goes to the panel itself, so that the delete keys go on working as the way back after
  // the pressed row has gone.
  const open = (id: string | null) => {
    setQuery("");
    setOpenFolderId(id);
    list.scrollTop = 0;
    panel.focus({ preventScroll: true });
  };
  // With words in the field, back means to the folder the search began in; without, to the one
  // above. From a search inside “a/b” the steps are “a/b”, then “a”, then null, the top list.
  const goBack = () => open((words() ? openFolder()?.id : parentFolder()?.id) ?? null);

  onMount(() => {
    const find = (event: KeyboardEvent) => {
      const isFind = (event.metaKey || event.ctrlKey) && !event.shiftKey && !event.altKey;
      // Leaves before preventDefault, so in these cases the key keeps its usual effect.
      if (!isFind || keyOf(event) !== "k" || isFocusHeld()) return;
      event.preventDefault();
      search.select();
    };
    // Listens on the window, so the shortcut works with the focus outside the panel; it has to be
    // removed when the panel goes.
    window.addEventListener("keydown", find);
    onCleanup(() => window.removeEventListener("keydown", find));
  });

  // Top folders show even when empty, so Favourites can explain itself. A part shows only while it
  // has entries, and appears once some arrive.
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
        // `on:keydown` binds straight to the section, where Solid's onKeyDown would wait for the
        // event at the document. Stopping the event therefore works before listeners further up
        // get it.
        const isBack = event.key === "Backspace" || event.key === "Delete";
        // In a text field these keys have to go on deleting characters.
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
          // Unlike `goBack`, this leaves the open folder and the scroll position untouched.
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
              <TemplateCards entries={found()} placing={placing} />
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
                  <TemplateCards entries={folder.entries()} placing={placing} />
                </Show>
              </Show>
            )}
          </Show>
        </Show>
      </div>
    </section>
  );
}

/**
 * Each crumb brings its own slash, since something always follows it: a parent's crumb or the
 * current place. Inside a part the line reads “All templates / A / B”; during a search the parent
 * is left out.
 */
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
