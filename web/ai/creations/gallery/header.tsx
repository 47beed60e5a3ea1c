/*
 * Draws the bar above the wall: search, the favourites switch, and the menus for layout and
 * filter. It keeps no state of its own. Each control shows a value from the props and sends back
 * just what it changes, through onFilter, onOnlyFavourites or the layout's setters, and the new
 * value comes down again from the owner. What is chosen here ends up in filterGroups, so the
 * values in the lists must be ones that it knows.
 */
import { SearchField, SegmentedToggle } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  Button,
  Input,
  Popover,
  PopoverContent,
  PopoverTitle,
  PopoverTrigger,
  Slider,
  SliderFill,
  SliderInput,
  SliderThumb,
  SliderTrack,
  TooltipIconButton,
} from "@ui/kit";
import { For, type JSX, Show } from "solid-js";
import type { GalleryFilter, Timeframe } from "./groups";
import { type createGalleryLayout, LAYOUTS } from "./layout";

/**
 * The constant types let a chosen value pass as the type of a GalleryFilter without a cast.
 */
const TYPES = [
  { value: "all", label: "All", icon: "view.grid" },
  { value: "image", label: "Images", icon: "image-small" },
  { value: "video", label: "Videos", icon: "video" },
] as const;

/** Each with its icon before its name. */
const withNames = <V,>(items: readonly { value: V; label: string; icon: IconName }[]) =>
  items.map(({ value, label, icon }) => ({
    value,
    label,
    icon: (
      <span class="flex items-center pr-1">
        <Icon name={icon} />
        {label}
      </span>
    ),
  }));

/**
 * The numbers are days and are read as such by boundsOf, so three months are 90 days. The five
 * buttons stand in a grid of two columns, and the last one spans both.
 */
const TIMEFRAMES: readonly { value: Timeframe; label: string }[] = [
  { value: "all", label: "All time" },
  { value: "7", label: "Last 7 days" },
  { value: "30", label: "Last 30 days" },
  { value: "90", label: "Last 3 months" },
  { value: "custom", label: "Custom range" },
];

const Caption = (props: { children: JSX.Element }) => (
  <span class="mt-1 text-muted-foreground">{props.children}</span>
);

/**
 * Arrangement and thumbnail size take effect at once, as both controls call the layout's setters
 * directly. The size runs from 1 to 5 in whole steps; 3 stands in if the slider hands over an
 * empty list. The toggle gets the accessor itself, not its value.
 */
function LayoutMenu(props: { layout: ReturnType<typeof createGalleryLayout> }) {
  // Relies on LAYOUTS having an entry for each value that layout() can give; otherwise reading the
  // label would throw.
  const chosen = () => LAYOUTS.find(({ value }) => value === props.layout.layout())!;
  return (
    <Popover placement="bottom-end">
      <PopoverTrigger
        as={Button}
        variant="ghost"
        class="pr-2.5 pl-1 text-muted-foreground hover:text-foreground"
        aria-label={`Creations layout | ${chosen().label}`}
      >
        <Icon name={chosen().icon} />
        Layout
      </PopoverTrigger>
      <PopoverContent aria-label="Creations layout" class="gap-2 p-3">
        <PopoverTitle class="font-semibold">Layout</PopoverTitle>
        <Caption>View</Caption>
        <SegmentedToggle
          label="Tile arrangement"
          items={withNames(LAYOUTS)}
          value={props.layout.layout}
          onChange={props.layout.setLayout}
        />
        <Caption>Size</Caption>
        <div class="flex items-center gap-2 text-muted-foreground">
          <Icon name="image-small" />
          <Slider
            minValue={1}
            maxValue={5}
            step={1}
            value={[props.layout.size()]}
            getValueLabel={({ values }) => `Thumbnail size ${values[0]} of 5`}
            onChange={([size]: number[]) => props.layout.setSize(size ?? 3)}
          >
            <SliderTrack>
              <SliderFill />
              <SliderThumb aria-label="Thumbnail size">
                <SliderInput aria-label="Thumbnail size" />
              </SliderThumb>
            </SliderTrack>
          </Slider>
          <Icon name="media-image" />
        </div>
      </PopoverContent>
    </Popover>
  );
}

/**
 * Sends each choice to the owner at once, so there is nothing to confirm. Choosing another
 * timeframe sends no dates, so a custom range stays in the filter, unused by boundsOf, and is
 * there again when custom is picked. Reset clears type, timeframe and both dates but leaves the
 * search text and the favourites. In the date fields an empty bound becomes undefined, so that no
 * min or max is set.
 */
function FilterMenu(props: { filter: GalleryFilter; onFilter: (change: Partial<GalleryFilter>) => void }) {
  // Runs from 0 to 2: videos of the last 7 days make 2. A custom range counts even with both dates
  // empty. At 0 the badge is hidden and Reset disabled.
  const count = () => [props.filter.type, props.filter.timeframe].filter((value) => value !== "all").length;
  return (
    <Popover placement="bottom-end">
      <PopoverTrigger
        as={Button}
        variant={count() ? "on" : "ghost"}
        class={count() ? "pr-2.5 pl-1" : "pr-2.5 pl-1 text-muted-foreground hover:text-foreground"}
        aria-label="Filter creations"
      >
        <Icon name="sliders-vertical" />
        Filter
        <Show when={count()}>
          <span class="ml-1.5 grid h-4 min-w-4 place-items-center rounded-full bg-primary text-2xs text-primary-foreground">
            {count()}
          </span>
        </Show>
      </PopoverTrigger>
      <PopoverContent aria-label="Creation filters" class="gap-2 p-3">
        <header class="flex h-5 items-center">
          <PopoverTitle class="flex-1 font-semibold">Filters</PopoverTitle>
          <Button
            variant="link"
            disabled={count() === 0}
            onClick={() => props.onFilter({ type: "all", timeframe: "all", from: "", to: "" })}
          >
            Reset
          </Button>
        </header>
        <Caption>Type</Caption>
        <SegmentedToggle
          label="Creation type"
          items={withNames(TYPES)}
          value={() => props.filter.type}
          onChange={(type) => props.onFilter({ type })}
        />
        <Caption>Timeframe</Caption>
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way */}
        <div
          role="group"
          aria-label="Creation timeframe"
          class="grid grid-cols-2 gap-px overflow-hidden rounded-md"
        >
          <For each={TIMEFRAMES}>
            {({ value, label }) => (
              <button
                type="button"
                aria-pressed={props.filter.timeframe === value}
                class="h-7 bg-input text-muted-foreground last:col-span-2 hover:bg-input-hover hover:text-foreground focus-visible:-outline-offset-1 aria-pressed:bg-inset aria-pressed:text-inset-foreground"
                onClick={() => props.onFilter({ timeframe: value })}
              >
                {label}
              </button>
            )}
          </For>
        </div>
        <Show when={props.filter.timeframe === "custom"}>
          <div class="grid grid-cols-2 gap-2">
            <span class="text-muted-foreground">From</span>
            <span class="text-muted-foreground">To</span>
            <Input
              type="date"
              aria-label="Show creations from date"
              max={props.filter.to || undefined}
              value={props.filter.from}
              onInput={(event) => props.onFilter({ from: event.currentTarget.value })}
            />
            <Input
              type="date"
              aria-label="Show creations until date"
              min={props.filter.from || undefined}
              value={props.filter.to}
              onInput={(event) => props.onFilter({ to: event.currentTarget.value })}
            />
          </div>
        </Show>
      </PopoverContent>
    </Popover>
  );
}

export function GalleryHeader(props: {
  /**
   * Its favourites field is null as the gallery passes it; the switch goes by onlyFavourites
   * instead.
   */
  filter: GalleryFilter;
  onlyFavourites: boolean;
  layout: ReturnType<typeof createGalleryLayout>;
  /**
   * Gets a part of the filter, which the owner must merge with the rest; taking it as the whole
   * filter would lose the other fields.
   */
  onFilter: (change: Partial<GalleryFilter>) => void;
  onOnlyFavourites: (isOn: boolean) => void;
}) {
  return (
    <header class="flex h-12 shrink-0 items-center gap-2 px-4">
      <SearchField
        class="w-66"
        placeholder="Search"
        label="Search creations"
        value={props.filter.search}
        onValue={(search) => props.onFilter({ search })}
      />
      <span class="flex-1" />
      <TooltipIconButton
        icon={props.onlyFavourites ? "favorited" : "favorite"}
        label="Show favourites only"
        size="icon-square"
        pressed={props.onlyFavourites}
        onClick={() => props.onOnlyFavourites(!props.onlyFavourites)}
      />
      <LayoutMenu layout={props.layout} />
      <FilterMenu filter={props.filter} onFilter={props.onFilter} />
    </header>
  );
}
