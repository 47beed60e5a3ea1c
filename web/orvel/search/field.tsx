import { ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import { IMAGE_SEARCH_ENTRY_ENABLED } from "@engine/settings/build";
import { Icon, type IconName } from "@ui/icons";
import { cn } from "@ui/kit";
import { createEffect, createSignal, createUniqueId, on, onCleanup, Show } from "solid-js";
import { useOrvel } from "../app/context";
import { ColorField } from "./color-field";
import { ActiveSearchFilterChips, chipClass, SearchFilterPanel } from "./filter-panel";
import { isFiltered, type SearchFilters } from "./filters";
import { ImageSearchMode, useImageSearch } from "./image-mode";
import { SearchSuggestionsPanel } from "./panel";
import { useSearch } from "./state";

const PANEL_NAMES = {
  ideas: "Search suggestions",
  colors: "Search colors",
  filters: "Search filters",
  image: "Search by image",
};
type Mode = keyof typeof PANEL_NAMES;

/** In the middle of the top bar: what is searched for, and below it what could be. */
export function SearchField() {
  const { place, routes, viewport } = useOrvel();
  const search = useSearch();
  const { asked, isActive, suggestions, run, clear, dropColor, setFilters } = search;
  const images = useImageSearch();
  const listId = createUniqueId();
  /** Colours and filters take the place of the ideas. */
  const [other, setOther] = createSignal<"colors" | "filters" | null>(null);
  const mode = (): Mode | null =>
    images.open() ? "image" : (other() ?? (suggestions.open() ? "ideas" : null));
  let wrap!: HTMLDivElement;
  let veil: HTMLButtonElement | undefined;
  let input!: HTMLInputElement;

  function close(): void {
    images.close();
    suggestions.close();
    setOther(null);
  }
  function show(): void {
    images.close();
    setOther(null);
    suggestions.show();
  }
  function toggle(wanted: "colors" | "filters"): void {
    const isOpen = mode() === wanted;
    images.close();
    suggestions.close();
    setOther(isOpen ? null : wanted);
    if (isOpen) {
      input.focus();
      suggestions.show();
    }
  }
  function toggleImage(): void {
    const isOpen = images.open();
    close();
    if (isOpen) {
      input.focus();
      suggestions.show();
    } else images.show();
  }
  function commit(text: string): void {
    // In words that nothing can be found by, the panel says so.
    if (suggestions.composing() || (!text && suggestions.draft().trim())) return;
    close();
    input.blur();
    run(text, asked().color);
  }
  function clearAll(): void {
    close();
    clear();
    input.blur();
  }
  /** Filters are chosen one after another, so their panel stays. */
  let isNarrowing = false;
  function narrow(filters: SearchFilters): void {
    isNarrowing = true;
    setFilters(filters);
    isNarrowing = false;
  }
  /** What Backspace takes away where no letter is left: the last thing that was added. */
  function dropRefinement(): void {
    const { filters, color } = asked();
    if (filters.owner) setFilters({ ...filters, owner: null });
    else if (filters.source) setFilters({ ...filters, source: null });
    else if (filters.type !== "all") setFilters({ ...filters, type: "all" });
    else if (color) dropColor();
  }
  function press(event: KeyboardEvent): void {
    if (event.isComposing || suggestions.composing()) return;
    if (event.key === "ArrowDown" || event.key === "ArrowUp") {
      event.preventDefault();
      setOther(null);
      suggestions.move(event.key === "ArrowDown" ? 1 : -1);
    } else if (event.key === "Enter") {
      event.preventDefault();
      commit(suggestions.selected());
    } else if (event.key === "Backspace" && !input.value) {
      // The field shows its words again, which stay as they are.
      event.preventDefault();
      dropRefinement();
    }
  }

  createEffect(on(isActive, (active) => !active && other() === "filters" && setOther(null)));
  createEffect(on(images.searched, () => input.blur(), { defer: true }));
  // Whatever else leads somewhere ends the search for words, too.
  createEffect(on(place.url, () => isNarrowing || close(), { defer: true }));
  createEffect(() => {
    if (!mode()) return;
    const pressed = (event: PointerEvent) => {
      // A press on the veil is over only when the button is let go: until then it covers the pictures.
      if (event.target !== veil && !wrap.contains(event.target as Node)) close();
    };
    const leave = (event: KeyboardEvent) => {
      if (event.key !== "Escape" || event.isComposing) return;
      event.preventDefault();
      event.stopPropagation();
      close();
    };
    document.addEventListener("pointerdown", pressed);
    document.addEventListener("keydown", leave, true);
    onCleanup(() => {
      document.removeEventListener("pointerdown", pressed);
      document.removeEventListener("keydown", leave, true);
    });
  });
  createEffect(() => {
    if (suggestions.index() >= 0) {
      document.getElementById(`${listId}-${suggestions.index()}`)?.scrollIntoView({ block: "nearest" });
    }
  });

  const FieldButton = (button: {
    label: string;
    icon: IconName;
    isOpen?: boolean;
    isOn?: boolean;
    onClick(): void;
  }) => (
    <button
      type="button"
      aria-label={button.label}
      title={button.label}
      aria-expanded={button.isOpen}
      class={cn(
        "grid size-6 shrink-0 place-items-center rounded-sm text-muted-foreground hover:text-foreground aria-expanded:text-foreground",
        button.isOn && "text-foreground",
      )}
      onClick={button.onClick}
    >
      <Icon name={button.icon} />
    </button>
  );

  return (
    <Show when={!routes.match.search.test(place.url().pathname)}>
      <div ref={wrap} class="relative">
        <search>
          <form
            action={routes.home()}
            class="flex h-7 items-center rounded-md bg-input pr-0.5 text-sm transition-colors duration-leave hover:bg-input-hover hover:duration-0 has-[input:focus-visible]:-outline-offset-1 has-[input:focus-visible]:outline has-[input:focus-visible]:outline-ring"
            onSubmit={(event) => {
              event.preventDefault();
              commit(suggestions.selected());
            }}
          >
            <Icon name="search" class="shrink-0 text-muted-foreground" />
            <Show when={asked().color}>
              {(color) => (
                <button
                  type="button"
                  aria-label={`Remove color ${color()}`}
                  title={`Remove color ${color()}`}
                  class={cn(chipClass, "shrink-0")}
                  onClick={dropColor}
                >
                  <span class="size-2.5 rounded-[2px]" style={{ background: color() }} />
                  {color()}
                  <Icon name="close-remove-small" class="-ml-1 size-5 p-1" />
                </button>
              )}
            </Show>
            <ActiveSearchFilterChips filters={asked().filters} onChange={setFilters} />
            <input
              ref={input}
              name="q"
              aria-label="Search"
              autocomplete="off"
              spellcheck={false}
              role="combobox"
              aria-autocomplete="list"
              aria-expanded={mode() === "ideas"}
              aria-controls={mode() === "ideas" ? listId : undefined}
              aria-activedescendant={
                mode() === "ideas" && suggestions.index() >= 0
                  ? `${listId}-${suggestions.index()}`
                  : undefined
              }
              maxLength={ORVEL_LONGEST_QUERY}
              placeholder={asked().color ? "Add words" : "Search"}
              value={suggestions.draft()}
              class="h-full w-0 min-w-24 flex-1 bg-transparent outline-none placeholder:text-muted-foreground"
              onFocus={show}
              onClick={show}
              onInput={() => {
                setOther(null);
                suggestions.edit(input.value);
                search.pager.prefetch(input.value);
              }}
              onKeyDown={press}
              onCompositionStart={() => suggestions.compose(true)}
              onCompositionEnd={() => {
                suggestions.edit(input.value);
                suggestions.compose(false);
              }}
            />
            <Show when={asked().color || suggestions.draft() || isActive()}>
              <FieldButton label="Clear search" icon="close-remove-small" onClick={clearAll} />
            </Show>
            <Show when={isActive()}>
              <FieldButton
                label="Filters"
                icon="filter"
                isOpen={other() === "filters"}
                isOn={isFiltered(asked().filters)}
                onClick={() => toggle("filters")}
              />
            </Show>
            <Show when={IMAGE_SEARCH_ENTRY_ENABLED}>
              <FieldButton label="Image search" icon="image" isOpen={images.open()} onClick={toggleImage} />
            </Show>
            <FieldButton
              label="Color"
              icon="palette"
              isOpen={other() === "colors"}
              onClick={() => toggle("colors")}
            />
          </form>
        </search>
        <Show when={mode()}>
          {(mode) => (
            <div
              role="dialog"
              aria-label={PANEL_NAMES[mode()]}
              class="absolute inset-x-0 top-full mt-2 grid animate-appear grid-cols-1 gap-4 overflow-y-auto overscroll-contain rounded-xl border border-border bg-background p-3 shadow-panel"
              style={{ "max-height": `${viewport().height - 64}px` }}
            >
              <Show when={mode() === "ideas"}>
                <SearchSuggestionsPanel
                  listId={listId}
                  onCommit={commit}
                  onColor={(color) => run("", color)}
                  onClose={close}
                />
              </Show>
              <Show when={mode() === "image"}>
                <ImageSearchMode search={images} onClose={close} />
              </Show>
              <Show when={mode() === "filters"}>
                <SearchFilterPanel filters={asked().filters} options={search.options()} onChange={narrow} />
              </Show>
              <Show when={mode() === "colors"}>
                <ColorField
                  active={asked().color}
                  onChoose={(color) => {
                    // Also where it is searched for already.
                    close();
                    run(asked().text, color);
                  }}
                />
              </Show>
            </div>
          )}
        </Show>
      </div>
      {/* The pictures step back, so that colours can be compared here. */}
      <Show when={mode()}>
        <button
          ref={veil}
          type="button"
          tabIndex={-1}
          aria-label="Close search"
          class="absolute inset-x-0 top-full -z-10 animate-appear cursor-default bg-black/55"
          style={{ height: `calc(${viewport().height}px - var(--app-header-height))` }}
          onClick={close}
        />
      </Show>
    </Show>
  );
}
