/*
 * Puts together the search field of the top bar: the form with its chips, input and buttons, and
 * one panel at a time below it. createFieldSteps holds the mode that picks the panel, and form and
 * panel share that one object, so typing, keys and presses act on the same state. The search
 * itself lives in useSearch: choices made here go there, and asked() brings back what is being
 * searched for. A shared list id ties the input to the marked idea in the panel.
 */
import { ORVEL_LONGEST_QUERY } from "@contracts/orvel";
import { IMAGE_SEARCH_ENTRY_ENABLED } from "@ground/settings/build";
import { Icon, type IconName } from "@ui/icons";
import { cn } from "@ui/kit";
import { createEffect, createUniqueId, Show } from "solid-js";
import { useOrvel } from "../root/context";
import { ColorField } from "./color-field";
import { createFieldSteps, type FieldMode, type FieldSteps } from "./field-steps";
import { ActiveSearchFilterChips, chipClass, SearchFilterPanel } from "./filter-panel";
import { isFiltered } from "./filters";
import { ImageSearchMode, useImageSearch } from "./image-mode";
import { SearchSuggestionsPanel } from "./panel";
import { useSearch } from "./state";

/**
 * The Record type demands a name for each FieldMode, so a new mode can't be left without a label
 * for its dialog.
 */
const PANEL_NAMES: Readonly<Record<FieldMode, string>> = {
  ideas: "Search suggestions",
  colors: "Search colors",
  filters: "Search filters",
  image: "Search by image",
};

/**
 * Its type is "button" because a button in a form submits it by default.
 */
const FieldButton = (props: {
  label: string;
  icon: IconName;
  /**
   * Left out for a button that opens nothing, such as the clearing one; aria-expanded is then
   * absent.
   */
  isOpen?: boolean;
  /**
   * Apart from isOpen: the filter button stays lit while filters apply, also with its panel
   * closed.
   */
  isOn?: boolean;
  onClick(): void;
}) => (
  <button
    type="button"
    aria-label={props.label}
    title={props.label}
    aria-expanded={props.isOpen}
    class={cn(
      "grid size-6 shrink-0 place-items-center rounded-sm text-muted-foreground hover:text-foreground aria-expanded:text-foreground",
      props.isOn && "text-foreground",
    )}
    onClick={props.onClick}
  >
    <Icon name={props.icon} />
  </button>
);

/** The words, and before them what else is searched for. */
function SearchForm(props: { steps: FieldSteps; listId: string; inputRef(input: HTMLInputElement): void }) {
  const { steps } = props;
  const { mode, toggle } = steps;
  const { routes } = useOrvel();
  const { asked, searchActive, suggestions, dropColor, setFilters, pager } = useSearch();
  // The id of the marked idea, joined from list id and index: list "a" and index 2 give "a-2". A
  // negative index means that none is marked, and outside the ideas mode there is no list to point
  // into.
  const option = () =>
    mode() === "ideas" && suggestions.index() >= 0 ? `${props.listId}-${suggestions.index()}` : undefined;
  // Focus stays in the input while the arrow keys move the mark, so the browser doesn't scroll by
  // itself; "nearest" scrolls only when the idea is out of sight.
  createEffect(() => document.getElementById(option() ?? "")?.scrollIntoView({ block: "nearest" }));
  return (
    <search>
      <form
        action={routes.home()}
        class="flex h-7 items-center rounded-md bg-input pr-0.5 text-sm transition-colors duration-leave hover:bg-input-hover hover:duration-0 has-[input:focus-visible]:-outline-offset-1 has-[input:focus-visible]:outline has-[input:focus-visible]:outline-ring"
        onSubmit={(event) => {
          // Without this the browser would load the home path with the words as q. Enter in the
          // input is usually caught earlier by steps.press, whose preventDefault keeps the form
          // from submitting as well.
          event.preventDefault();
          steps.commit(suggestions.selected());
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
          ref={props.inputRef}
          name="q"
          aria-label="Search"
          autocomplete="off"
          spellcheck={false}
          role="combobox"
          aria-autocomplete="list"
          aria-expanded={mode() === "ideas"}
          aria-controls={mode() === "ideas" ? props.listId : undefined}
          aria-activedescendant={option()}
          maxLength={ORVEL_LONGEST_QUERY}
          placeholder={asked().color ? "Add words" : "Search"}
          value={suggestions.draft()}
          class="h-full w-0 min-w-24 flex-1 bg-transparent outline-none placeholder:text-muted-foreground"
          onFocus={steps.show}
          onClick={steps.show}
          onInput={({ currentTarget: { value } }) => {
            steps.edit(value);
            pager.prefetch(value);
          }}
          onKeyDown={steps.press}
          onCompositionStart={() => suggestions.compose(true)}
          onCompositionEnd={({ currentTarget }) => {
            // The finished text goes into the draft first, while composing still blocks commit and
            // press; were it lifted earlier, they could act on an older draft.
            suggestions.edit(currentTarget.value);
            suggestions.compose(false);
          }}
        />
        <Show when={asked().color || suggestions.draft() || searchActive()}>
          <FieldButton label="Clear search" icon="close-remove-small" onClick={steps.clearAll} />
        </Show>
        <Show when={searchActive()}>
          <FieldButton
            label="Filters"
            icon="filter"
            isOpen={mode() === "filters"}
            isOn={isFiltered(asked().filters)}
            onClick={() => toggle("filters")}
          />
        </Show>
        <Show when={IMAGE_SEARCH_ENTRY_ENABLED}>
          <FieldButton
            label="Image search"
            icon="image"
            isOpen={mode() === "image"}
            onClick={() => toggle("image")}
          />
        </Show>
        <FieldButton
          label="Color"
          icon="palette"
          isOpen={mode() === "colors"}
          onClick={() => toggle("colors")}
        />
      </form>
    </search>
  );
}

/** What can be searched for, in the place below the field. */
function SearchPanel(props: { mode: FieldMode; steps: FieldSteps; listId: string }) {
  // The filter panel gets narrow instead of setFilters: while narrow runs, a change of the address
  // doesn't close what is open, so several filters can be chosen in a row.
  const { close, commit, narrow } = props.steps;
  const { viewport } = useOrvel();
  const { asked, runSearch, options } = useSearch();
  const images = useImageSearch();
  return (
    <div
      role="dialog"
      aria-label={PANEL_NAMES[props.mode]}
      class="absolute inset-x-0 top-full mt-2 grid animate-appear grid-cols-1 gap-4 overflow-y-auto overscroll-contain rounded-xl border border-border bg-background p-3 shadow-panel"
      style={{ "max-height": `${viewport().height - 64}px` }}
    >
      <Show when={props.mode === "ideas"}>
        <SearchSuggestionsPanel
          listId={props.listId}
          onCommit={commit}
          onColor={(color) => runSearch("", color)}
          onClose={close}
        />
      </Show>
      <Show when={props.mode === "image"}>
        <ImageSearchMode search={images} onClose={close} />
      </Show>
      <Show when={props.mode === "filters"}>
        <SearchFilterPanel filters={asked().filters} options={options()} onChange={narrow} />
      </Show>
      <Show when={props.mode === "colors"}>
        <ColorField
          active={asked().color}
          onChoose={(color) => {
            // Also where it is searched for already.
            close();
            // Takes the words of the present search, not the draft, so the colour is added to
            // them. A colour chosen among the ideas goes with empty text instead and replaces the
            // words.
            runSearch(asked().text, color);
          }}
        />
      </Show>
    </div>
  );
}

/** In the middle of the top bar: what is searched for, and below it what could be. */
export function SearchField() {
  const { place, routes, viewport } = useOrvel();
  const listId = createUniqueId();
  let wrap!: HTMLDivElement;
  // Stands outside wrap, so isInside must test for it separately; undefined until something has
  // first opened.
  let veil: HTMLButtonElement | undefined;
  let input!: HTMLInputElement;
  // Made once, outside the Show and before the input exists. The getter is read when a step needs
  // the element, and finds the newest one after the field was hidden and shown again.
  const steps = createFieldSteps(
    () => input,
    // A press on the veil is over only when the button is let go: until then it covers the pictures.
    (target) => target === veil || wrap.contains(target),
  );
  return (
    <Show when={!routes.match.search.test(place.url().pathname)}>
      <div ref={wrap} class="relative">
        <SearchForm
          steps={steps}
          listId={listId}
          inputRef={(element) => {
            input = element;
          }}
        />
        <Show when={steps.mode()}>
          {(mode) => <SearchPanel mode={mode()} steps={steps} listId={listId} />}
        </Show>
      </div>
      {/* The pictures step back, so that colours can be compared here. */}
      <Show when={steps.mode()}>
        <button
          ref={veil}
          type="button"
          tabIndex={-1}
          aria-label="Close search"
          class="absolute inset-x-0 top-full -z-10 animate-appear cursor-default bg-black/55"
          style={{ height: `calc(${viewport().height}px - var(--app-header-height))` }}
          onClick={steps.close}
        />
      </Show>
    </Show>
  );
}
