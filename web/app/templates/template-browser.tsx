import { createGrowingLimit, TILES_AT_ONCE } from "@editor/templates/tile/growing-limit";
import { loadOnceOnline } from "@engine/page";
import { createSettingSignal, pageSettings } from "@engine/settings";
import { followTemplateCatalog } from "@templates/catalogue/arrivals";
import { favouriteTemplates } from "@templates/catalogue/favourites";
import { featuredTemplateBySlug } from "@templates/catalogue/listing";
import { SegmentedToggle } from "@ui/controls";
import { findScrollParent } from "@ui/controls/near-view";
import { Icon } from "@ui/icons";
import { Button, ChoiceSelect, cn, EmptyState } from "@ui/kit";
import {
  batch,
  createEffect,
  createMemo,
  createSignal,
  For,
  Index,
  lazy,
  on,
  onCleanup,
  onMount,
  Show,
  Suspense,
} from "solid-js";
import type { GalleryProjects } from "./add-to-project";
import { moveFocusByArrows } from "./arrow-keys";
import {
  activeCollectionAt,
  glideTemplateTiles,
  prefersStillness,
  scrollToCollection,
  whenScrollSettles,
} from "./scrolling";
import {
  buildTemplateShelves,
  namedShelves,
  shelfHeading,
  TEMPLATE_KIND_TABS,
  TEMPLATE_SORTS,
  type TemplateKindTab,
  type TemplateShelf,
  type TemplateSort,
} from "./shelves";
import { FeaturedTemplateTile } from "./template-tile";

const TemplateDetailDialog = lazy(() => loadOnceOnline(() => import("./template-detail")));

const TAB_KEY = "velk.dashboard.templatesTab";
const SORT_KEY = "velk.dashboard.templatesView";

/** What is kept under a name, if it is one of the choices; else the first of them. */
function readChoice<T extends string>(
  key: string,
  choices: readonly { id: T }[],
  parse: (text: string) => unknown,
): T {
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
  const [sort, setSort] = createSignal(readChoice(SORT_KEY, TEMPLATE_SORTS, (text) => JSON.parse(text).sort));
  const [columns, setColumns] = createSettingSignal(
    pageSettings().define<number>("layout.dashboardTemplateColumns", 4, (stored) => (stored === 5 ? 5 : 4)),
  );
  const shelves = createMemo(() =>
    buildTemplateShelves(tab(), tab() === "favourites" ? favouriteTemplates() : [], sort()),
  );
  const named = createMemo(() => (tab() === "favourites" ? [] : namedShelves(shelves())));
  const { limit, setLimit, endRef } = createGrowingLimit(() =>
    shelves().reduce((sum, { templates }) => sum + templates.length, 0),
  );
  const [openSlug, setOpenSlug] = createSignal<string | null>(null);
  const wasOpened = createMemo<boolean>((before) => before || openSlug() !== null, false);
  const [active, setActive] = createSignal<string | null>(null);
  const [isStuck, setStuck] = createSignal(false);
  let section!: HTMLElement;
  let toolbar!: HTMLDivElement;
  let finishScroll: (() => void) | undefined;

  const findActive = () => {
    const scroller = findScrollParent(section);
    setStuck(!!scroller && toolbar.getBoundingClientRect().top <= scroller.getBoundingClientRect().top);
    if (!finishScroll) setActive(activeCollectionAt(section, toolbar));
  };
  onMount(() => {
    let frame = 0;
    const onScroll = () => {
      frame ||= requestAnimationFrame(() => {
        frame = 0;
        findActive();
      });
    };
    // The section may not stand in the page yet, so that nobody knows what scrolls it.
    addEventListener("scroll", onScroll, { capture: true, passive: true });
    createEffect(on(shelves, onScroll));
    onCleanup(() => {
      removeEventListener("scroll", onScroll, { capture: true });
      cancelAnimationFrame(frame);
      finishScroll?.();
    });
  });

  function goTo(collection: string) {
    finishScroll?.();
    setActive(collection);
    setLimit(Number.POSITIVE_INFINITY);
    scrollToCollection(section, toolbar, collection);
    const finish = whenScrollSettles(section, () => {
      finishScroll = undefined;
      findActive();
    });
    finishScroll = finish;
  }

  /** Shows other shelves. Who has scrolled down begins at their top. */
  function showOthers(choose: () => void) {
    batch(() => {
      choose();
      setLimit(TILES_AT_ONCE);
    });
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
          isStuck() && "border-border",
        )}
      >
        <div class="flex flex-wrap gap-2">
          <SegmentedToggle<TemplateKindTab>
            label="Template kinds"
            class="mr-auto flex-none max-md:w-full max-md:overflow-x-auto"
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
            class="w-33 flex-none"
            value={sort()}
            choices={TEMPLATE_SORTS.map(({ id, label }) => ({ value: id, label }))}
            onChange={(id) => {
              showOthers(() => setSort(id));
              keepChoice(SORT_KEY, JSON.stringify({ sort: id }));
            }}
          />
        </div>
        <Show when={named().length} fallback={<div class="h-3" />}>
          <CollectionLinks shelves={named()} active={active()} onChoose={goTo} />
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
      <Suspense>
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
      </Suspense>
    </section>
  );
}

function CollectionLinks(props: {
  shelves: readonly TemplateShelf[];
  active: string | null;
  onChoose: (collection: string) => void;
}) {
  let row!: HTMLElement;
  createEffect(() => {
    const link = [...row.children].find((child) => (child as HTMLElement).dataset.name === props.active);
    if (!link) return;
    const [{ left, right }, view] = [link.getBoundingClientRect(), row.getBoundingClientRect()];
    const by = left < view.left ? left - view.left : Math.max(0, right - view.right);
    if (by) row.scrollBy({ left: by, behavior: prefersStillness() ? "instant" : "smooth" });
  });
  const isStop = (collection: string, index: number) =>
    props.active === null ? index === 0 : collection === props.active;
  return (
    <nav
      ref={row}
      aria-label="Collections"
      onKeyDown={(event) => moveFocusByArrows(event, [...row.children] as HTMLElement[])}
      class="relative flex h-11 items-center gap-5 overflow-x-auto whitespace-nowrap text-sm [scrollbar-width:none]"
    >
      <For each={props.shelves}>
        {({ collection }, index) => (
          <button
            type="button"
            data-name={collection}
            tabIndex={isStop(collection, index()) ? 0 : -1}
            aria-current={collection === props.active ? "location" : undefined}
            class="shrink-0 rounded-sm text-muted-foreground hover:text-foreground focus-visible:-outline-offset-1 aria-[current]:font-medium aria-[current]:text-foreground"
            onClick={() => props.onChoose(collection)}
          >
            {collection}
          </button>
        )}
      </For>
    </nav>
  );
}

const listTiles = () => [...document.querySelectorAll<HTMLElement>("[data-template]")];

/** The Tab key goes from shelf to shelf, and finds on each the tile that had the focus last. */
function keepStop(shelf: HTMLElement, focused: Element): void {
  const tile = focused.closest("[data-template]");
  for (const button of shelf.querySelectorAll("button")) {
    const tabIndex = tile?.contains(button) ? 0 : -1;
    if (button.tabIndex !== tabIndex) button.tabIndex = tabIndex;
  }
}

/** So many of a shelf stand there at first: people want to come to the next one. */
const SHELF_TILES = 80;
/** Favourites are few, and all wanted. */
const firstOf = ({ collection, templates }: TemplateShelf) =>
  collection === "" ? templates.length : Math.min(SHELF_TILES, templates.length);

function Shelves(props: {
  shelves: readonly TemplateShelf[];
  named: readonly TemplateShelf[];
  /** So many tiles stand there yet, over all shelves. */
  limit: number;
  columns: number;
  onOpen: (slug: string) => void;
}) {
  const shownOf = (place: number) => {
    const before = props.shelves.slice(0, place).reduce((sum, shelf) => sum + firstOf(shelf), 0);
    return Math.min(firstOf(props.shelves[place]!), Math.max(0, props.limit - before));
  };
  // By their places: tiles that stay on their shelf keep the focus.
  return (
    <Index each={props.shelves}>
      {(shelf, place) => {
        const isNamed = () => props.named.includes(shelf());
        const [isWhole, setWhole] = createSignal(false);
        const others = createGrowingLimit(() => (isWhole() ? shelf().templates.length : 0));
        const templates = createMemo(() =>
          shelf().templates.slice(0, Math.max(shownOf(place), isWhole() ? others.limit() : 0)),
        );
        return (
          <Show when={templates().length}>
            <section
              aria-label={shelf().collection || "Templates"}
              data-collection={isNamed() ? shelf().collection : undefined}
              class="mt-2 mb-8"
            >
              <Show when={isNamed()}>
                <h3 class="mb-3 font-medium text-base">{shelfHeading(shelf())}</h3>
              </Show>
              {/* biome-ignore lint/a11y/noStaticElementInteractions: the tiles in it take the keys */}
              <div
                onFocusIn={({ currentTarget, target }) => keepStop(currentTarget, target)}
                onKeyDown={(event) => moveFocusByArrows(event, listTiles())}
                class={cn(
                  "grid grid-cols-2 gap-x-4 gap-y-6 md:grid-cols-3",
                  props.columns === 5 ? "lg:grid-cols-5" : "lg:grid-cols-4",
                )}
              >
                <For each={templates()}>
                  {(template, index) => (
                    <FeaturedTemplateTile
                      template={template}
                      isStop={index() === 0}
                      onOpen={() => props.onOpen(template.key)}
                    />
                  )}
                </For>
              </div>
              <div ref={others.endRef} />
              <Show when={!isWhole() && shelf().templates.length > firstOf(shelf())}>
                <Button variant="secondary" class="mt-6" onClick={() => setWhole(true)}>
                  Show all {shelf().templates.length.toLocaleString()}
                </Button>
              </Show>
            </section>
          </Show>
        );
      }}
    </Index>
  );
}
