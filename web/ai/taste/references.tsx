/*
 * Lets curators filter the library, select references on a wall, and judge, tag, annotate or
 * remove them from the keyboard or a side panel. The tag and the search words are local to the
 * tab, while the items, selection and status filter come from ./items. Filters decide which items
 * the wall gets; the panel gets the selected ones. Actions go to the functions of ./items, whose
 * changes to the store flow back into the wall, the counts and the panel.
 */
import type { TasteFacet, TasteItem, TasteStatus } from "@contracts/taste";
import { formatDimensions } from "@ground/basics";
import { SearchField, SegmentedToggle } from "@ui/controls";
import {
  Button,
  ConfirmDialog,
  cn,
  EmptyState,
  Input,
  Shortcut,
  TextField,
  TextFieldTextArea,
} from "@ui/kit";
import { createMemo, createSignal, For, type JSX, Show } from "solid-js";
import { FACETS, labelOfSlug, matchesWords, slugFromText, slugsOf } from "./facets";
import {
  countReferences,
  deleteTasteItems,
  hasTag,
  REVIEW_STATUSES,
  saveTasteItemFields,
  selectReferences,
  setStatusFilter,
  setTasteItemsStatus,
  statusFilter,
  tasteItems,
  tasteSelection,
  toggleTag,
} from "./items";
import { ReferenceWall } from "./wall";

const SHAPE = { columnWidth: 200, gap: 12 };
/**
 * Takes a slug's place in the chosen tag and means items without a tag of that facet. It has to be
 * tested for before hasTag is asked.
 */
const UNTAGGED = "";
/**
 * Keys are in lower case, as the handler lowers what was pressed. The panel has buttons for
 * approving and rejecting; moving back to pending is offered by the key alone.
 */
const STATUS_KEYS: Readonly<Record<string, TasteStatus>> = { a: "approved", r: "rejected", u: "pending" };

/** Where curators tag references, and approve or reject them. */
export function ReferencesTab(props: { onAdd: () => void }) {
  // One choice for all facets together: picking a tag in one facet drops the choice in another.
  // Null means no restriction.
  const [tag, setTag] = createSignal<{ facet: TasteFacet; slug: string } | null>(null);
  const [query, setQuery] = createSignal("");
  const hasStatus = (status: TasteStatus | "all") => (item: TasteItem) =>
    status === "all" || item.status === status;
  const isTagged = (item: TasteItem) => {
    const wanted = tag();
    if (!wanted) return true;
    return wanted.slug === UNTAGGED
      ? !item.tags.some(({ facet }) => facet === wanted.facet)
      : hasTag(item, wanted.facet, wanted.slug);
  };
  const shown = createMemo(() =>
    tasteItems()
      .filter(hasStatus(statusFilter()))
      .filter((item) => isTagged(item) && matchesWords(item, query().trim())),
  );
  // Taken from the whole library, not from what is shown, so selected items that a filter hides
  // are still judged, tagged and removed. Ids that have left the library drop out by themselves.
  const selected = () => tasteItems().filter(({ id }) => tasteSelection().ids.has(id));

  function review(status: TasteStatus): void {
    const ids = selected().map(({ id }) => id);
    if (!ids.length) return;
    // The next item is found before the status changes, because judged items may then leave the
    // filtered list. With a, b, c, d shown and b, c selected, the last one is at index 2 and d is
    // selected next. If nothing follows, the selection stays as it is.
    const order = shown().map(({ id }) => id);
    const last = order.findLastIndex((id) => ids.includes(id));
    const next = order.slice(last + 1).find((id) => !ids.includes(id));
    // Under "all" nothing leaves the wall, so the selection can stay where it is.
    if (statusFilter() !== "all" && next) {
      selectReferences({ ids: new Set([next]), anchor: next, focus: next });
    }
    // Uses the ids gathered at the start, since by now the selection may point to the next item.
    // Failures are reported inside the call, so nobody awaits it.
    void setTasteItemsStatus(ids, status);
  }
  // The ids awaiting confirmation, fixed when removal is asked for, so a later change of selection
  // doesn't alter what gets removed. The dialog is open as long as the list has entries.
  const [leaving, setLeaving] = createSignal<readonly string[]>([]);
  const remove = () => setLeaving(selected().map(({ id }) => id));

  // The numbers in the status toggle count the whole library, whatever tag or search is set. An
  // empty wall has two causes, told apart by the library itself: no items at all invites to add
  // some, otherwise the filters match nothing.
  return (
    <div class="flex h-full">
      <FacetList tag={tag()} onTag={setTag} />
      <div class="flex min-w-0 flex-1 flex-col">
        <div class="flex gap-2 px-4 pt-3">
          <SegmentedToggle
            label="Show"
            class="max-w-96"
            items={() =>
              REVIEW_STATUSES.map(({ value, label }) => ({
                value,
                label: `${label} ${tasteItems().filter(hasStatus(value)).length}`,
              }))
            }
            value={statusFilter}
            onChange={setStatusFilter}
          />
          <SearchField
            class="ml-auto w-52"
            value={query()}
            onValue={setQuery}
            placeholder="Search references"
          />
        </div>
        <Show
          when={shown().length}
          fallback={
            <Show
              when={tasteItems().length}
              fallback={
                <EmptyState
                  page
                  class="flex-1"
                  icon="image"
                  title="Drop your first references"
                  action={<Button onClick={() => props.onAdd()}>Add references</Button>}
                >
                  Images, videos or whole folders — logos, type, layouts, copy, brand systems, devices,
                  motion. They land in Review for you to tag and approve.
                </EmptyState>
              }
            >
              <EmptyState page class="flex-1" icon="image" title="Nothing here">
                No references match this filter.
              </EmptyState>
            </Show>
          }
        >
          <ReferenceWall
            items={shown()}
            shape={SHAPE}
            showsStatus
            onKey={(key) => {
              // The answer tells the wall whether the key was used here: true for a status or
              // removal key, even with nothing selected, and false for others.
              const status = STATUS_KEYS[key.toLowerCase()];
              if (status) review(status);
              else if (key === "Backspace" || key === "Delete") remove();
              else return false;
              return true;
            }}
          />
        </Show>
      </div>
      <Show when={selected().length > 0}>
        <Details items={selected()} onStatus={review} onRemove={remove} />
      </Show>
      <ConfirmDialog
        open={leaving().length > 0}
        title={`Remove ${countReferences(leaving().length)}?`}
        description="They leave the library for everyone, with their tags and notes. This can’t be undone."
        confirmLabel="Remove"
        destructive
        onConfirm={() => {
          // The ids have to be passed on before the list is emptied; the other way round,
          // deleteTasteItems would get none and return at once.
          void deleteTasteItems(leaving());
          setLeaving([]);
        }}
        onClose={() => setLeaving([])}
      />
    </div>
  );
}

const Title = (props: { children: JSX.Element }) => (
  <h2 class="flex h-7 items-center px-1 font-medium">{props.children}</h2>
);

function FacetList(props: {
  tag: { facet: TasteFacet; slug: string } | null;
  onTag: (tag: { facet: TasteFacet; slug: string } | null) => void;
}) {
  // Counts over the whole library, so the numbers don't move with the status filter or the search.
  const count = (facet: TasteFacet, slug: string) =>
    tasteItems().filter((item) =>
      slug === UNTAGGED ? !item.tags.some((tag) => tag.facet === facet) : hasTag(item, facet, slug),
    ).length;
  // A row without items is faded but can still be chosen. When it isn't active, undefined leaves
  // the attribute off.
  const Row = (row: { label: string; count: number; active: boolean; onClick: () => void }) => (
    <button
      type="button"
      aria-current={row.active || undefined}
      class={cn(
        "flex h-7 w-full items-center justify-between rounded-sm px-1 text-left text-muted-foreground hover:bg-accent hover:text-foreground",
        row.active && "bg-accent text-accent-foreground",
        !row.count && "opacity-50",
      )}
      onClick={() => row.onClick()}
    >
      {row.label}
      <span class="tabular-nums">{row.count}</span>
    </button>
  );
  // Facets without slugs get no section, and only discipline has the row for untagged items. Since
  // there is a single choice, "Everything" is marked in each section but the one that holds it,
  // and a click on it clears the choice wherever it was made.
  return (
    <nav aria-label="Tags" class="w-48 shrink-0 overflow-y-auto border-seam border-r px-2 py-3">
      <For each={FACETS.filter(({ facet }) => slugsOf(facet).length)}>
        {({ facet, title }) => {
          const isChosen = (slug: string) => props.tag?.facet === facet && props.tag.slug === slug;
          return (
            <section class="mb-3">
              <Title>{title}</Title>
              <Row
                label="Everything"
                count={tasteItems().length}
                active={props.tag?.facet !== facet}
                onClick={() => props.onTag(null)}
              />
              <For each={[...(facet === "discipline" ? [UNTAGGED] : []), ...slugsOf(facet)]}>
                {(slug) => (
                  <Row
                    label={slug === UNTAGGED ? "Untagged" : labelOfSlug(slug)}
                    count={count(facet, slug)}
                    active={isChosen(slug)}
                    onClick={() => props.onTag({ facet, slug })}
                  />
                )}
              </For>
            </section>
          );
        }}
      </For>
    </nav>
  );
}

/** What is known of the selected references, and what curators say of them. */
function Details(props: {
  items: readonly TasteItem[];
  onStatus: (status: TasteStatus) => void;
  onRemove: () => void;
}) {
  // Undefined when several are selected; the panel then shows their number instead of a preview
  // and has no field for notes.
  const only = () => (props.items.length === 1 ? props.items[0] : undefined);
  // Looks pressed only if all selected items have this status, so a mixed selection leaves both
  // buttons up.
  const Judge = (judge: { status: TasteStatus; label: string; shortcut: string }) => (
    <Button
      variant="secondary"
      class="flex-1 gap-2 aria-pressed:bg-inset aria-pressed:text-inset-foreground"
      aria-pressed={props.items.every(({ status }) => status === judge.status)}
      onClick={() => props.onStatus(judge.status)}
    >
      {judge.label}
      <Shortcut>{judge.shortcut}</Shortcut>
    </Button>
  );
  // The notes field is keyed by id and so built anew for another reference; otherwise the text
  // typed for the former one would remain in it. Facets aren't filtered here as they are in the
  // list of tags, so style has its section, with the field for a new one, even before any style
  // exists.
  return (
    <aside
      aria-label="Selected"
      class="flex w-66 shrink-0 flex-col gap-3 overflow-y-auto border-seam border-l p-3"
    >
      <Show when={only()} fallback={<Title>{countReferences(props.items.length)}</Title>}>
        {(item) => (
          <div class="grid gap-1">
            <Show
              when={item().kind === "video"}
              fallback={
                <img src={item().thumb_url} alt="" class="max-h-60 w-full rounded-lg object-contain" />
              }
            >
              <video
                src={item().url}
                poster={item().thumb_url}
                muted
                loop
                autoplay
                playsinline
                class="max-h-60 w-full rounded-lg"
              />
            </Show>
            <span class="truncate pt-1 font-medium">{item().measures.file || item().id}</span>
            <span class="text-muted-foreground">{factsOf(item())}</span>
          </div>
        )}
      </Show>
      <div class="flex gap-2">
        <Judge status="approved" label="Approve" shortcut="A" />
        <Judge status="rejected" label="Reject" shortcut="R" />
      </div>
      <For each={FACETS}>
        {({ facet, title }) => <TagToggles items={props.items} facet={facet} title={title} />}
      </For>
      <Show when={only()?.id} keyed>
        {(id) => (
          <TasteNotesField
            text={only()?.why ?? ""}
            placeholder="e.g. One heavy weight, tight tracking, the mark is just the name — confidence by restraint."
            onSave={(why) => void saveTasteItemFields(id, { why })}
          />
        )}
      </Show>
      <Button variant="ghost" class="self-start text-destructive-text" onClick={() => props.onRemove()}>
        Remove
      </Button>
    </aside>
  );
}

/** A reference's size, and how long a video is. */
export const factsOf = ({ width, height, duration_ms }: TasteItem): string =>
  [formatDimensions(width, height), duration_ms && `${(duration_ms / 1000).toFixed(1)} s`]
    .filter(Boolean)
    .join(" | ");

function TagToggles(props: { items: readonly TasteItem[]; facet: TasteFacet; title: string }) {
  // For three items, a tag on none gives false, on all three true, and on one or two "mixed". A
  // click on a mixed tag gives it to all, as toggleTag takes a tag away only when every item has
  // it.
  const stateOf = (slug: string) => {
    const having = props.items.filter((item) => hasTag(item, props.facet, slug)).length;
    return having === 0 ? false : having === props.items.length ? true : "mixed";
  };
  const toggle = (slug: string) =>
    void toggleTag(
      props.items.map(({ id }) => id),
      props.facet,
      slug,
    );
  return (
    <section>
      <Title>{props.title}</Title>
      <div class="flex flex-wrap gap-1">
        <For each={slugsOf(props.facet)}>
          {(slug) => <Chip label={labelOfSlug(slug)} pressed={stateOf(slug)} onClick={() => toggle(slug)} />}
        </For>
      </div>
      <Show when={props.facet === "style"}>
        <Input
          class="mt-2"
          aria-label="New style"
          placeholder="New style, then Enter"
          onKeyDown={(event) => {
            const field = event.currentTarget as HTMLInputElement;
            // False for keys other than Enter. Text that yields no slug stays in the field.
            const slug = event.key === "Enter" && slugFromText(field.value);
            if (!slug) return;
            // Typing a style means adding it. As toggle would take away one that all items already
            // have, it is skipped then, and the field is just cleared.
            if (stateOf(slug) !== true) toggle(slug);
            field.value = "";
          }}
        />
      </Show>
    </section>
  );
}

/**
 * "mixed" is a value that aria-pressed knows. It is truthy too, so such a chip gets the pressed
 * colours and is then faded to set it apart.
 */
export const Chip = (props: { label: string; pressed: boolean | "mixed"; onClick: () => void }) => (
  <button
    type="button"
    aria-pressed={props.pressed}
    class={cn(
      "h-6 rounded-md bg-input px-2 text-muted-foreground hover:bg-input-hover hover:text-foreground",
      props.pressed && "bg-inset text-inset-foreground",
      props.pressed === "mixed" && "opacity-60",
    )}
    onClick={() => props.onClick()}
  >
    {props.label}
  </button>
);

/** Saves what was written once the person goes on. */
function TasteNotesField(props: { text: string; placeholder: string; onSave: (text: string) => void }) {
  // The text is only the field's starting value; what is typed stays with the field until it loses
  // focus.
  return (
    <TextField defaultValue={props.text}>
      <Title>Why it’s good (optional)</Title>
      <TextFieldTextArea
        rows={4}
        maxLength={600}
        aria-label="Why it’s good"
        placeholder={props.placeholder}
        class="text-xs"
        onBlur={(event: FocusEvent) => {
          const text = (event.currentTarget as HTMLTextAreaElement).value.trim();
          // Compared with the item's present note, so leaving the field untouched sends nothing.
          // Emptying it counts as a change and saves an empty note. After a failed save the item
          // has its old note again, so the next blur finds a difference and tries once more.
          if (text !== props.text) props.onSave(text);
        }}
      />
    </TextField>
  );
}
