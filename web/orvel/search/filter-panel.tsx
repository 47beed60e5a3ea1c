/*
 * Draws the choices that narrow a search down, and the chips that undo them in the field. Both
 * take the whole set of filters as a prop and answer a press with a new whole set through
 * onChange, so they keep no state of their own and the caller decides what applies. Sources and
 * people come from the options with their counts; the chips need only the filters, as an owner
 * carries its label along.
 */
import { initialsFromName } from "@ground/basics";
import { Icon } from "@ui/icons";
import { Avatar, Button, cn } from "@ui/kit";
import { For, type JSX, Show } from "solid-js";
import { safeAddress } from "../boards/pictures";
import { isFiltered, NO_FILTERS, type SearchFilterOptions, type SearchFilters } from "./filters";

/**
 * Sets the order of the buttons. ActiveSearchFilterChips looks up its word here too, so a type
 * missing from this list would break it.
 */
const TYPES = [
  ["all", "All"],
  ["image", "Images"],
  ["video", "Videos"],
] as const;

export const headingClass = "mb-1 flex h-5 items-center justify-between text-muted-foreground text-xs";
/**
 * The negative margins widen an entry by 8px on each side, which Option matches with its width of
 * 100% plus 16px.
 */
export const entryClass =
  "-mx-2 flex h-8 items-center gap-1 rounded-md px-1 text-left text-sm hover:bg-accent aria-pressed:bg-input-fill aria-selected:bg-accent";

function Option(props: { isChosen: boolean; count: number; children: JSX.Element; onClick(): void }) {
  return (
    <button
      type="button"
      aria-pressed={props.isChosen}
      class={cn(entryClass, "w-[calc(100%+16px)]")}
      onClick={props.onClick}
    >
      {props.children}
      <Show when={props.count > 0}>
        <span class="ml-auto pr-1 text-muted-foreground">{props.count}</span>
      </Show>
    </button>
  );
}

/** Narrows the results down by what is in them. */
export function SearchFilterPanel(props: {
  filters: SearchFilters;
  options: SearchFilterOptions;
  onChange(filters: SearchFilters): void;
}) {
  // Keeps the parts that aren't named: with type "video" and a source chosen, { source: null }
  // leaves the type at "video".
  const change = (part: Partial<SearchFilters>) => props.onChange({ ...props.filters, ...part });
  return (
    <section aria-label="Filters" class="grid gap-4">
      <div>
        <h2 class={headingClass}>
          Type
          <Show when={isFiltered(props.filters)}>
            <Button variant="link" onClick={() => props.onChange(NO_FILTERS)}>
              Clear filters
            </Button>
          </Show>
        </h2>
        <fieldset aria-label="Media type" class="grid grid-cols-3 gap-px">
          <For each={TYPES}>
            {([type, label]) => (
              <button
                type="button"
                aria-pressed={props.filters.type === type}
                class="h-7 bg-input text-muted-foreground text-sm first:rounded-l-md last:rounded-r-md hover:bg-input-hover hover:text-foreground aria-pressed:bg-inset aria-pressed:text-inset-foreground"
                onClick={() => change({ type })}
              >
                {label}
              </button>
            )}
          </For>
        </fieldset>
      </div>
      <div class="grid grid-cols-2 gap-6">
        <section>
          <h2 class={headingClass}>Source</h2>
          <For
            // Entries that stay keep the keyboard.
            each={props.options.sources.map(({ host }) => host)}
            fallback={<p class="text-muted-foreground">No sources in these results.</p>}
          >
            {(host) => {
              // Decides the press as well: an entry already chosen answers with null and is
              // thereby taken back.
              const isChosen = () => props.filters.source === host;
              // Looked up anew by host, because the row is built from the host string and outlives
              // the option objects. A host that is no longer listed counts 0, which Option doesn't
              // show.
              const count = () => props.options.sources.find((one) => one.host === host)?.count ?? 0;
              return (
                <Option
                  isChosen={isChosen()}
                  count={count()}
                  onClick={() => change({ source: isChosen() ? null : host })}
                >
                  <Icon name="social.website" class="text-muted-foreground" />
                  <span class="truncate">{host}</span>
                </Option>
              );
            }}
          </For>
        </section>
        <section>
          <h2 class={headingClass}>Person</h2>
          <For
            each={props.options.people.map(({ id }) => id)}
            fallback={<p class="text-muted-foreground">No people in these results.</p>}
          >
            {(id) => {
              const isChosen = () => props.filters.owner?.id === id;
              // The row is keyed by id alone, so the person is looked up here. New options with
              // the same id change count and label in place, and the button keeps its focus.
              return (
                <Show when={props.options.people.find((one) => one.id === id)}>
                  {(person) => (
                    <Option
                      isChosen={isChosen()}
                      count={person().count}
                      onClick={() => change({ owner: isChosen() ? null : { id, label: person().label } })}
                    >
                      <Avatar
                        name=""
                        initials={initialsFromName(person().label)}
                        src={safeAddress(person().avatarUrl)}
                        class="mx-1 size-5 text-[8px]"
                      />
                      <span class="truncate">{person().label}</span>
                    </Option>
                  )}
                </Show>
              );
            }}
          </For>
        </section>
      </div>
    </section>
  );
}

/**
 * Also worn by the colour chip in the search field.
 */
export const chipClass =
  "mr-1 flex h-5 min-w-0 items-center gap-1.5 rounded-sm bg-input-fill pl-1.5 text-xs hover:bg-inset";

/** What narrows the search down, in its field; a press takes it away. */
export function ActiveSearchFilterChips(props: {
  filters: SearchFilters;
  onChange(filters: SearchFilters): void;
}) {
  // "Images" for "image"; compared again below to find the chip that must not shrink.
  const kind = () => TYPES.find(([one]) => one === props.filters.type)![1];
  // Each chip carries in without the part that clears it: type "video" with source "h" gives
  // "Videos" and "h", and a press on the first sets the type to "all" and keeps the source.
  // Backspace in the empty field takes them away from the last to the first, so both orders belong
  // together.
  const chips = () => {
    const { type, source, owner } = props.filters;
    return [
      ...(type === "all" ? [] : [{ text: kind(), name: kind(), without: { type: "all" as const } }]),
      ...(source ? [{ text: source, name: `from ${source}`, without: { source: null } }] : []),
      ...(owner ? [{ text: owner.label, name: `by ${owner.label}`, without: { owner: null } }] : []),
    ];
  };
  return (
    <For each={chips()}>
      {({ text, name, without }) => (
        <button
          type="button"
          aria-label={`Remove filter: ${name}`}
          title={`Remove filter: ${name}`}
          // Names can be long, kinds can’t.
          class={cn(chipClass, text === kind() && "shrink-0")}
          onClick={() => props.onChange({ ...props.filters, ...without })}
        >
          <span class="max-w-32 truncate">{text}</span>
          <Icon name="close-remove-small" class="-ml-1 size-5 shrink-0 p-1" />
        </button>
      )}
    </For>
  );
}
