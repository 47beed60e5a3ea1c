/*
 * Draws the font menu: a search field above the built-in, Google and system families, with a
 * preview on the canvas for the row that is pointed at or focused. One search text filters all
 * three sources, but only the Google list is cut to the rows near the view. Choosing a family
 * closes the menu and ends the preview before the choice is reported. The weights of the current
 * family travel upwards on their own, through an effect.
 */
import {
  BUILT_IN_FONTS,
  FONT_CATEGORIES,
  isFontServiceReachable,
  listCatalogFonts,
  type WeightOption,
} from "@document/fonts";
import { searchForm } from "@ground/basics";
import { endTextStylePreview, previewTextStyle } from "@picture/text/style";
import { SearchField, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuGroup,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  MenuGroupLabel,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, For, on, onCleanup, onMount, Show } from "solid-js";
import { useFontFamilies } from "./font-families";
import { FontPickerRow } from "./font-row";
import { createRowWindow } from "./row-window";

/** The pointer has to rest on a row for its family to show on the canvas. */
const PREVIEW_DELAY_MS = 90;

/**
 * Worked out once, when the module loads. A family without an entry in BUILT_IN_FONTS counts as
 * "sans", so it still lands in a group as long as that category exists.
 */
const CATALOG = FONT_CATEGORIES.map(({ id, label }) => ({
  label,
  families: listCatalogFonts().flatMap(({ family }) =>
    (BUILT_IN_FONTS[family]?.category ?? "sans") === id ? [family] : [],
  ),
}));

/** Chooses a family among the application's own fonts, the web's and the computer's. */
export function FontPicker(props: {
  /**
   * The texts that a preview is drawn on. The final choice doesn't use them; it leaves through
   * onFamilyChange.
   */
  eids: readonly number[];
  /** Absent when the texts have different ones. */
  family: string | undefined;
  onFamilyChange: (family: string) => void;
  onWeightsChange: (options: readonly WeightOption[]) => void;
}) {
  const world = useWorld();
  const [isOpen, setIsOpen] = createSignal(false);
  const [search, setSearch] = createSignal("");
  let previewTimer: ReturnType<typeof setTimeout> | undefined;

  const { googleFonts, localFonts, weights, refreshLocalFonts, grantAccess } = useFontFamilies(
    () => props.family,
  );
  // Runs once at the start and again for each new list. Only weights is tracked, so signals that
  // the callback happens to read can't set it off.
  createEffect(on(weights, (options) => props.onWeightsChange(options)));

  const query = () => searchForm(search().trim());
  // Both sides go through searchForm, so they are compared in the same form, and a match may sit
  // anywhere in the name. An empty or blank search returns the list itself, unfiltered.
  const matching = (families: readonly string[]) =>
    query() ? families.filter((family) => searchForm(family).includes(query())) : families;
  // A memo, because the row count, the slice and the test for showing the group all read it; the
  // long list is filtered once per change.
  const google = createMemo(() => matching(googleFonts()));
  const rows = createRowWindow(() => google().length);
  // The end is exclusive: a range of 80 to 145 draws the 65 rows with indexes 80 to 144. For keeps
  // the rows of names that stay in the slice, so scrolling builds only those that enter.
  const googleInView = () => google().slice(rows.range().first, rows.range().last);
  const local = () => matching(localFonts());

  const cancelPreview = () => clearTimeout(previewTimer);
  // The picker can go away while its menu is open, without setOpen being called. A waiting timer
  // or a preview on the canvas would then outlive it.
  onCleanup(() => {
    cancelPreview();
    endTextStylePreview(world);
  });
  // Each new row restarts the wait, so sweeping across the list previews nothing. Whether the menu
  // is open is asked twice, on entry and when the timer fires, because it may close in between.
  const preview = (family: string) => {
    cancelPreview();
    if (!isOpen()) return;
    previewTimer = setTimeout(() => {
      if (isOpen()) previewTextStyle(world, props.eids, { fontFamily: family });
    }, PREVIEW_DELAY_MS);
  };
  // Each opening starts with an empty search and a fresh look at the local fonts. Closing drops
  // the waiting timer first and then ends the preview that may already show.
  const setOpen = (open: boolean) => {
    setIsOpen(open);
    if (open) {
      setSearch("");
      refreshLocalFonts();
      return;
    }
    cancelPreview();
    endTextStylePreview(world);
  };
  // The preview has to end before the family is handed on, so that the real change doesn't run
  // while a trial one is still active.
  const choose = (family: string) => {
    setOpen(false);
    props.onFamilyChange(family);
  };

  // The tick is compared inside the JSX, so it follows props.family without the row being built
  // again.
  const row = (family: string) => (
    <FontPickerRow
      family={family}
      checked={family === props.family}
      onPointerEnter={preview}
      onSelect={choose}
    />
  );
  // Takes the families as a function, so that the group follows the search. When nothing matches,
  // its label disappears with it.
  const group = (label: string, families: () => readonly string[]) => (
    <Show when={families().length}>
      <DropdownMenuGroup role="menu">
        <MenuGroupLabel>{label}</MenuGroupLabel>
        <For each={families()}>{row}</For>
      </DropdownMenuGroup>
    </Show>
  );

  return (
    <DropdownMenu placement="left-start" gutter={8} onOpenChange={setOpen}>
      <DropdownMenuTrigger
        aria-label={`Font ${props.family ?? "Mixed"}`}
        class="flex h-7 min-w-0 flex-1 items-center rounded-md bg-input pl-2 transition-colors duration-leave hover:bg-input-hover hover:duration-0 focus-visible:-outline-offset-1 data-[expanded]:bg-input-hover"
      >
        <span class="min-w-0 flex-1 truncate text-left">{props.family ?? "Mixed"}</span>
        <Icon name="chevron-down" class="text-muted-foreground" />
      </DropdownMenuTrigger>
      <DropdownMenuContent
        // A menu may hold no field; each group of families is one.
        role="dialog"
        class="flex max-h-[min(700px,var(--kb-popper-content-available-height))] w-[max(var(--kb-popper-anchor-width),240px)] min-w-0 flex-col overflow-hidden"
        onFocus={(event: FocusEvent) => focusSearch(event.currentTarget as HTMLElement)}
        onKeyDown={(event: KeyboardEvent) => {
          // Whoever types while a row has the focus means the search.
          const isLetter = event.key.length === 1 && event.key !== " ";
          // Keys that type have a one-character name, such as "a" or "7", while "ArrowDown" or
          // "Enter" are longer and stay with the menu. Space is left to the focused row. The focus
          // moves during keydown, so the character itself still lands in the search field.
          if (isLetter && !event.metaKey && !event.ctrlKey && !event.altKey) {
            focusSearch(event.currentTarget as HTMLElement);
            event.stopPropagation();
          }
        }}
      >
        <SearchBox value={search()} onValue={setSearch} />
        <DropdownMenuSeparator class="mb-0 shrink-0" />
        <div
          ref={rows.listRef}
          data-slot="font-list"
          class="-mx-[3px] -mb-[3px] min-h-0 flex-1 overflow-y-auto overscroll-contain p-[3px]"
          onScroll={rows.update}
        >
          <For each={CATALOG}>{({ label, families }) => group(label, () => matching(families))}</For>
          <Show when={google().length}>
            <DropdownMenuSeparator />
            <DropdownMenuGroup role="menu">
              <MenuGroupLabel>Google Fonts</MenuGroupLabel>
              <Show when={isFontServiceReachable() === false}>
                <p role="status" class="px-2 pb-1.5 text-muted-foreground">
                  These can’t be loaded right now. Check your connection.
                </p>
              </Show>
              <div ref={rows.leadRef} style={{ height: `${rows.before()}px` }} />
              <For each={googleInView()}>{row}</For>
              <div style={{ height: `${rows.after()}px` }} />
            </DropdownMenuGroup>
          </Show>
          <DropdownMenuSeparator />
          <DropdownMenuGroup role={localFonts().length ? "menu" : undefined}>
            <MenuGroupLabel>System fonts</MenuGroupLabel>
            <Show when={!localFonts().length}>
              <Button variant="secondary" class="mx-2 mb-2 pl-1.5" onClick={() => void grantAccess()}>
                <Icon name="lock-closed-small" />
                Grant access
              </Button>
            </Show>
            <For each={local()}>{row}</For>
          </DropdownMenuGroup>
        </div>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * Without preventScroll the browser could scroll to bring the field into view.
 */
const focusSearch = (menu: HTMLElement) => menu.querySelector("input")?.focus({ preventScroll: true });

/** Has the focus as soon as the menu is there. The down arrow leads on into the list, Enter takes its first row. */
function SearchBox(props: { value: string; onValue: (text: string) => void }) {
  let box!: HTMLDivElement;
  onMount(() => {
    // After the menu has focused itself.
    const timer = setTimeout(() => focusSearch(box), 0);
    onCleanup(() => clearTimeout(timer));
  });
  return (
    <div
      ref={box}
      class="shrink-0"
      on:keydown={{
        capture: true,
        // Runs in the capture phase, before the input inside gets the key.
        handleEvent(event: KeyboardEvent) {
          // Enter counts only with something typed, or it would pick the first font of an
          // unfiltered list. While an input method is composing, Enter confirms the composition
          // and chooses nothing.
          const isChoice = event.key === "Enter" && props.value.trim() !== "" && !event.isComposing;
          if (event.key !== "ArrowDown" && !isChoice) return;
          event.preventDefault();
          const menu = box.closest('[role="dialog"]');
          const first = menu?.querySelector<HTMLElement>('[role="menuitemcheckbox"]');
          first?.focus();
          // Replays Enter on the row, so that the choice takes the row's own path. The focus set
          // just before starts a preview timer there, which choosing cancels. With no match, first
          // is missing and nothing is chosen.
          if (isChoice) first?.dispatchEvent(new KeyboardEvent("keydown", { key: "Enter", bubbles: true }));
        },
      }}
    >
      <SearchField value={props.value} onValue={props.onValue} placeholder="Search" label="Search fonts" />
    </div>
  );
}
