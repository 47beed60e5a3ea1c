import { getEntityPixelSize } from "@document/commands";
import type { EditorWorld } from "@document/world/core";
import { formatDimensions } from "@ground/basics";
import { FAMILIES } from "@templates/families/index";
import { editTemplate, fillShownTemplates, shownTemplate } from "@templates/programs";
import { seenPictures } from "@templates/registry/seen";
import { isSampleCardPath } from "@templates/slots/sample-cards";
import {
  addImages,
  moveSlotEntries,
  removeTemplateImages,
  type SlotState,
  slotsOf,
  withImage,
  withSlots,
} from "@templates/slots/slots";
import { pacedReader, useDocumentValue, useWorld } from "@ui/controls";
import { createMemo, createResource } from "solid-js";
import { EDIT_LABEL, type EditedTemplate } from "../edited-template";
import {
  getSelectedTemplateSlots,
  openSlotAdjust,
  setSelectedTemplateSlots,
  toggleSlotInSelection,
} from "./picked-slots";

/** Until its file is there, and for frames. */
const USUAL_PICTURE = { width: 4, height: 5 };

type Template = NonNullable<ReturnType<typeof shownTemplate>>;

/** The slots as a list shows them: sample cards stand for none. */
const listedSlots = (template: Template | null): readonly SlotState[] =>
  template && !template.images.every(isSampleCardPath) ? slotsOf(template) : [];

/** How many slots there are; undefined where there is always room for one more. */
function roomIn(template: Template | null): number | undefined {
  const family = FAMILIES.get(template?.template ?? "");
  return family?.slots?.({ ...family.defaults, ...template?.params });
}

/** Adds pictures where a template has room for them. */
function addTo(
  template: Template,
  slots: readonly SlotState[],
  images: readonly string[],
  picked?: ReadonlySet<number>,
): readonly SlotState[] {
  const byHand = FAMILIES.get(template.template)?.slotByHand?.(template.params);
  return addImages(slots, images, roomIn(template), picked, byHand);
}

/** Takes pictures out of a template. Where its slots have names the others stay in theirs. */
export function removeSlots(world: EditorWorld, host: number, rows: readonly number[]): void {
  editTemplate(world, host, "Change template images", (shown) => {
    const family = FAMILIES.get(shown.template);
    const isNamed = Boolean(family?.slotLabels?.({ ...family.defaults, ...shown.params }).length);
    return withSlots(shown, removeTemplateImages(listedSlots(shown), rows, isNamed));
  });
}

/** Reads anew only when something of its key is another. */
function createKeyed<T>(keyOf: () => readonly unknown[], read: () => T): () => T {
  let known: { key: readonly unknown[]; value: T } | null = null;
  return () => {
    const key = keyOf();
    const isSame = known?.key.length === key.length && key.every((part, at) => part === known!.key[at]);
    if (!known || !isSame) known = { key, value: read() };
    return known.value;
  };
}

/** The slots of a template as a list shows them, with what a person does to them. Each edit is one undo step. */
export function useSlotList(host: number, edited: EditedTemplate) {
  const world = useWorld();
  const key = world.components.Key[host] ?? "";
  const slots = createMemo(() => listedSlots(edited.template()));
  const family = () => FAMILIES.get(edited.template()?.template ?? "");
  const room = () => roomIn(edited.template());
  const selected = () => getSelectedTemplateSlots(key);
  const sizeOf = ({ image }: SlotState) => {
    const { width, height } = world.assets.get(image) ?? {};
    return width && height ? { width, height } : USUAL_PICTURE;
  };
  /** Its place among the pictures that aren't hidden; null for a hidden one. */
  const placeOf = (at: number) =>
    slots()[at]?.hidden
      ? null
      : slots()
          .slice(0, at)
          .filter(({ hidden }) => !hidden).length;
  const [sight] = createResource(
    () => {
      const contents = edited.contents();
      return contents && "open" in contents && contents.open.loadSight;
    },
    // Without it the number of places is all that can be told.
    (load) => load().catch(() => null),
    { initialValue: null },
  );
  const readSeen = (): ReadonlySet<number> => {
    const [known, contents] = [family(), edited.contents()];
    const pictures = slots().filter(({ hidden }) => !hidden);
    if (!known || !contents) return new Set(pictures.keys());
    const sizes = pictures.map(sizeOf);
    return seenPictures(known, contents, edited.params(), sizes, getEntityPixelSize(world, host), sight());
  };
  /** The pictures that are seen within the loop. To tell takes a look at all of it. */
  const seen = useDocumentValue(
    pacedReader(
      world,
      createKeyed(() => {
        const { width, height } = getEntityPixelSize(world, host);
        const sides = slots().flatMap((slot) => Object.values(sizeOf(slot)));
        return [edited.template(), edited.contents(), sight(), width, height, ...sides];
      }, readSeen),
    ),
  );

  /** What comes late, such as a large film, meets the slots as they are by then, though no list shows them any more. */
  const commit = (
    edit: (slots: readonly SlotState[], shown: Template) => readonly SlotState[],
    label = "Change template images",
  ) => editTemplate(world, host, label, (shown) => withSlots(shown, edit(listedSlots(shown), shown)));

  /** Where a range begins that is picked with Shift. */
  let anchor: number | null = null;
  const select = (rows: Iterable<number>, from: number | null = null) => {
    anchor = from;
    setSelectedTemplateSlots(key, new Set(rows));
  };

  return {
    key,
    slots,
    selected,
    select,
    isSingle: () => room() === 1,
    room,
    /** Why a picture isn't shown, though nobody hid it. */
    unseenBecause(at: number): string | undefined {
      const place = placeOf(at);
      if (place === null || seen().has(place)) return undefined;
      const isFirst = [...seen()].every((other) => other < seen().size);
      const [only = 0, ...others] = seen();
      if (!isFirst && !others.length) return `Not shown: only asset ${only + 1} was chosen`;
      if (!isFirst) return "Not shown: no place in the loop is left for it";
      const controls = edited.contents()?.controls.flatMap((section) => section.controls) ?? [];
      const who = controls.some((control) => "key" in control && control.key === "count")
        ? "“Count” has"
        : "there are";
      return `Not shown: ${who} places for ${seen().size} assets`;
    },
    labels: (): readonly string[] => family()?.slotLabels?.(edited.params()) ?? [],
    shapeOf: (at: number) => family()?.slotShape?.(edited.params(), at) ?? undefined,
    /** The sizes at which pictures fit its slots exactly, each once. They have names where there are several. */
    artboards() {
      const labels = family()?.slotLabels?.(edited.params()) ?? [];
      const sizes = new Map<string, { label?: string; width: number; height: number }>();
      for (let at = 0; at < Math.max(1, labels.length); at++) {
        const shape = family()?.slotShape?.(edited.params(), at);
        const name = shape && formatDimensions(shape.width, shape.height);
        if (name && !sizes.has(name)) sizes.set(name, { ...shape, label: labels[at] });
      }
      return [...sizes.values()];
    },
    loopSec: () => family()?.loopSec(edited.params()) ?? 0,
    /** The rows that an action on this one is about: the selection where it belongs to it. */
    rowsWith: (at: number): readonly number[] =>
      selected().has(at) ? [...selected()].sort((a, b) => a - b) : [at],
    pick(at: number, event: MouseEvent) {
      if (event.shiftKey && anchor !== null && selected().size) {
        const first = Math.min(anchor, at);
        const count = Math.abs(anchor - at) + 1;
        select(
          Array.from({ length: count }, (_, row) => first + row),
          anchor,
        );
      } else select(toggleSlotInSelection(selected(), at, event.metaKey || event.ctrlKey), at);
    },
    open(at: number) {
      if (!selected().has(at)) select([at], at);
      // The editor of an empty one would open by itself once a picture comes.
      if (slots()[at]?.image) openSlotAdjust(key, at);
    },

    /** Changes what is set for one slot. */
    change(at: number, change: Partial<SlotState>) {
      if (slots()[at])
        commit((now) => now.map((slot, row) => (row === at ? { ...slot, ...change } : slot)), EDIT_LABEL);
    },
    add(images: readonly string[]) {
      const label = "Change template images";
      world.history.transaction(label, () => {
        const left = fillShownTemplates(world, host, label, images);
        // Music, say, doesn't take the sample cards away.
        if (left.length) commit((now, shown) => addTo(shown, now, left, selected()), label);
      });
    },
    /** Shows these pictures and no others. */
    fill: (images: readonly string[]) => commit((_now, shown) => addTo(shown, [], images)),
    replace(at: number, image: string) {
      if (slots()[at]) commit((now) => now.map((slot, row) => (row === at ? withImage(slot, image) : slot)));
    },
    hide: (rows: readonly number[], hidden: boolean) =>
      commit((now) => now.map((slot, at) => (rows.includes(at) ? { ...slot, hidden } : slot))),
    remove(rows: readonly number[]) {
      removeSlots(world, host, rows);
      select([]);
    },
    clear() {
      commit(() => []);
      select([]);
    },
    move(rows: readonly number[], boundary: number) {
      const before = listedSlots(shownTemplate(world, host));
      const next = moveSlotEntries(before, rows, boundary);
      if (!next) return;
      commit(() => next, "Reorder template images");
      const places = rows.map((row) => next.indexOf(before[row]));
      select(places, places[0]);
    },
  };
}

export type SlotList = ReturnType<typeof useSlotList>;
