/*
 * Lets people look through the templates by kind, sort and collection, and opens one in a dialog.
 * The tab and the sort feed one memo of shelves, and the links, the tiles, the empty notice and
 * the dialog's order all come from it, so they agree on what is shown. How many tiles are drawn is
 * limited and grows; a new tab or sort sets the limit back, and going to a collection lifts it.
 * The tab and the sort are kept in local storage, the columns in the page settings. The open
 * template is held as a slug, which the dialog changes through callbacks.
 */
import { createGrowingLimit, TILES_AT_ONCE } from "@editor/templates/tile/growing-limit";
import { createSettingSignal, pageSettings } from "@ground/settings";
import { followTemplateCatalog } from "@templates/catalogue/arrivals";
import { favouriteTemplates } from "@templates/catalogue/favourites";
import { featuredTemplateBySlug } from "@templates/catalogue/listing";
import { onDemand, SegmentedToggle } from "@ui/controls";
import { findScrollParent } from "@ui/controls/near-view";
import { Icon } from "@ui/icons";
import { Button, ChoiceSelect, cn, EmptyState } from "@ui/kit";
import { batch, createMemo, createSignal, Show } from "solid-js";
import type { GalleryProjects } from "./add-to-project";
import { createCollectionPlace } from "./collection-place";
import { glideTemplateTiles } from "./scrolling";
import {
  buildTemplateShelves,
  namedShelves,
  TEMPLATE_KIND_TABS,
  TEMPLATE_SORTS,
  type TemplateKindTab,
  type TemplateSort,
} from "./shelves";
import { CollectionLinks, Shelves } from "./template-shelves";

/**
 * The code of the dialog is imported on demand, which keeps it out of what the start page needs
 * first.
 */
const TemplateDetailDialog = onDemand(async () => (await import("./template-detail")).default);

const TAB_KEY = "velk.dashboard.templatesTab";
const SORT_KEY = "velk.dashboard.templatesView";

/** What is kept under a name, if it is one of the choices; else the first of them. */
function readChoice<T extends string>(
  key: string,
  choices: readonly { id: T }[],
  parse: (text: string) => unknown,
): T {
  // Storage that can't be read, text that won't parse and an id that no longer exists all end at
  // the first choice, so callers always get a valid one.
  try {
    const stored = parse(localStorage.getItem(key) ?? "");
    return (choices.find(({ id }) => id === stored) ?? choices[0]!).id;
  } catch {
    return choices[0]!.id;
  }
}

function keepChoice(key: string, text: string): void {
  try {
    localStorage.setItem(key, text);
  } catch {
    // It lasts until the page is left.
  }
}

/** The templates on the start page: to look through, to keep, and to have in a project. */
export default function TemplateBrowser(props: {
  projects: GalleryProjects;
  onNavigate: (path: string) => void;
}) {
  followTemplateCatalog();
  const [tab, setTab] = createSignal(readChoice(TAB_KEY, TEMPLATE_KIND_TABS, (text) => text));
  // Unlike the tab, which is stored as bare text, the sort is stored as an object with a "sort"
  // field. The parser here and the writer in the sort menu have to match.
  const [sort, setSort] = createSignal(readChoice(SORT_KEY, TEMPLATE_SORTS, (text) => JSON.parse(text).sort));
  // Four or five are the counts that exist; any other stored value is read as 4.
  const [columns, setColumns] = createSettingSignal(
    pageSettings().define<number>("layout.dashboardTemplateColumns", 4, (stored) => (stored === 5 ? 5 : 4)),
  );
  // The favourites are read on their own tab alone. On the others a pressed heart therefore
  // doesn't build the shelves anew.
  const shelves = createMemo(() =>
    buildTemplateShelves(tab(), tab() === "favourites" ? favouriteTemplates() : [], sort()),
  );
  const named = createMemo(() => (tab() === "favourites" ? [] : namedShelves(shelves())));
  // The limit counts tiles over all shelves together, so it is given their sum: shelves of 12, 5
  // and 8 make 25. The element with endRef stands right behind the last shelf.
  const { limit, setLimit, endRef } = createGrowingLimit(() =>
    shelves().reduce((sum, { templates }) => sum + templates.length, 0),
  );
  const [openSlug, setOpenSlug] = createSignal<string | null>(null);
  // Once true it stays true. The dialog isn't mounted, nor its code needed, before the first
  // opening, and afterwards it stays mounted so that it can fade away when the slug is null again.
  const wasOpened = createMemo<boolean>((before) => before || openSlug() !== null, false);
  let section!: HTMLElement;
  let toolbar!: HTMLDivElement;
  // The elements are handed over through a function because both are still unset here; they are
  // assigned when the markup below is made.
  const place = createCollectionPlace(shelves, () => ({ section, toolbar }));

  /** Shows other shelves. Who has scrolled down begins at their top. */
  function showOthers(choose: () => void) {
    // Both changes take effect together, so the new shelves aren't first drawn with a limit that
    // had grown for the old ones.
    batch(() => {
      choose();
      setLimit(TILES_AT_ONCE);
    });
    // Waits until the new shelves are on the page, then measures. If the section's top is still in
    // view nothing moves; if it has gone above the scroller's top, the page jumps back to it.
    setTimeout(() => {
      const top = findScrollParent(section)?.getBoundingClientRect().top ?? 0;
      if (section.getBoundingClientRect().top < top) section.scrollIntoView({ behavior: "instant" });
    });
  }

  return (
    // However little a tab shows, the tabs stay under the hand.
    <section ref={section} aria-labelledby="templates-heading" class="mt-10 min-h-dvh">
      <h2 id="templates-heading" class="font-medium text-xl tracking-[-0.015em]">
        Templates
      </h2>
      <div
        ref={toolbar}
        class={cn(
          "sticky top-0 z-10 -mx-20 border-transparent border-b bg-background px-20 pt-3 max-md:-mx-4 max-md:px-4",
          place.isStuck() && "border-border",
        )}
      >
        <div class="flex flex-wrap gap-2">
          <SegmentedToggle<TemplateKindTab>
            label="Template kinds"
            class="mr-auto flex-none max-md:w-full max-md:scroll-row"
            buttonClass="flex flex-none basis-auto items-center px-3.5"
            items={TEMPLATE_KIND_TABS.map(({ id, label }) => ({
              value: id,
              label,
              ...(id === "favourites" && {
                icon: (
                  <span class="flex items-center">
                    <Icon name="favorite" class="-ml-2" />
                    {label}
                  </span>
                ),
              }),
            }))}
            value={tab}
            onChange={(id) => {
              // Shown first and stored second, so the choice works even where storage refuses it.
              showOthers(() => setTab(id));
              keepChoice(TAB_KEY, id);
            }}
          />
          <SegmentedToggle<number>
            label="Columns"
            class="flex-none max-lg:hidden"
            buttonClass="flex-none basis-auto px-0.5"
            items={[
              { value: 5, label: "Five columns", icon: "columns-five" },
              { value: 4, label: "Four columns", icon: "columns-four" },
            ]}
            value={columns}
            onChange={(count) => glideTemplateTiles(section, () => setColumns(count))}
          />
          <ChoiceSelect<TemplateSort>
            label="Sort templates"
            // A phone has no room for a row more that stays there: it stands beside the heading.
            class="w-33 flex-none phone:absolute phone:-top-9 phone:right-4"
            value={sort()}
            choices={TEMPLATE_SORTS.map(({ id, label }) => ({ value: id, label }))}
            onChange={(id) => {
              showOthers(() => setSort(id));
              keepChoice(SORT_KEY, JSON.stringify({ sort: id }));
            }}
          />
        </div>
        <Show when={named().length} fallback={<div class="h-3" />}>
          <CollectionLinks
            shelves={named()}
            active={place.active()}
            onChoose={(collection) => {
              // The shelf to go to may lie beyond the tiles drawn so far, and then there would be
              // nothing to scroll to. The limit is therefore lifted before goTo, and stays so
              // until showOthers sets it back.
              setLimit(Number.POSITIVE_INFINITY);
              place.goTo(collection);
            }}
          />
        </Show>
      </div>
      <Show
        when={shelves().length}
        fallback={
          <EmptyState
            page
            class="pt-14"
            icon="favorite"
            title={tab() === "favourites" ? "No favourites yet" : "Nothing here yet"}
            action={
              <Button variant="secondary" onClick={() => showOthers(() => setTab("all"))}>
                Show all templates
              </Button>
            }
          >
            {tab() === "favourites" && "Press the heart on any template to keep it here, in Studio too."}
          </EmptyState>
        }
      >
        <Shelves
          shelves={shelves()}
          named={named()}
          limit={limit()}
          columns={columns()}
          onOpen={setOpenSlug}
        />
        <div ref={endRef} />
      </Show>
      <Show when={wasOpened()}>
        <TemplateDetailDialog
          template={featuredTemplateBySlug(openSlug())}
          order={shelves().flatMap(({ templates }) => templates)}
          projects={props.projects}
          onOpen={setOpenSlug}
          onClose={() => setOpenSlug(null)}
          onNavigate={props.onNavigate}
        />
      </Show>
    </section>
  );
}
