/*
 * Lays out uploads in day groups stacked above each other and draws only those near the window.
 * Slots become groups, the layout gives each group its place and height, and the visible part is
 * cut from that by scroll position. The keys of the drawn tiles go to the loader, which fetches
 * what they need, while the list's scrolling is told positions measured from the top of the whole
 * timeline. Label height is measured from the page and feeds back into the layout.
 */
import { formatDay } from "@ground/basics";
import { createEffect, createMemo, createSignal, For, type JSX, on, Show } from "solid-js";
import type { MediaSlot } from "../lists/page-cache";
import type { MediaGeometry } from "../pictures/geometry";
import type { TilePosition } from "../pictures/masonry";
import { watchSize } from "../pictures/size";
import type { ListScroll } from "../root/list-scroll";
import { followList } from "../wall/follow";
import { followTiles } from "../wall/tiles";
import type { PictureList } from "../wall/wall";

const PADDING = 32;
const GROUP_GAP = 24;
const LABEL_GAP = 12;
const UNDATED = "undated";

interface Group {
  /** "2026-05-03" */
  key: string;
  label: string;
  items: MediaSlot[];
}

/** Days as they follow each other in the list: one that comes back later gets a group of its own. */
export function groupByDay(slots: readonly MediaSlot[]): Group[] {
  const groups: Group[] = [];
  for (const slot of slots) {
    // A missing date is parsed as "", which gives NaN and so an undated slot.
    const time = Date.parse(slot.createdAt ?? "");
    const isDated = Number.isFinite(time);
    // The day is taken in UTC, so 23:59Z on 3 May stays "2026-05-03" wherever the viewer is.
    const key = isDated ? new Date(time).toISOString().slice(0, 10) : UNDATED;
    const last = groups.at(-1);
    if (last?.key === key) last.items.push(slot);
    else groups.push({ key, label: isDated ? formatDay(`${key}T12:00`) : "Undated", items: [slot] });
  }
  return groups;
}

/** Pictures day by day. Only the days around the window are drawn. */
export function LibraryTimeline(props: {
  slots: readonly MediaSlot[];
  loader: PictureList;
  geometry: MediaGeometry;
  list: ListScroll;
  mobile: boolean;
  onArrive(): void;
  tile(key: string, position: TilePosition): JSX.Element;
}) {
  // Both sides together: 32 in total, or 16 on mobile. The top margin is half of that.
  const sides = () => (props.mobile ? PADDING / 2 : PADDING);
  const width = () => Math.max(1, props.list.size().width - sides());
  const above = () => props.list.above() + sides() / 2;
  // The scroll position measured from the timeline's own top; it is negative while the window
  // starts above it.
  const top = () => props.list.top() - above();
  const height = () => props.list.size().height;
  const [labelHeight, setLabelHeight] = createSignal(20);
  const groups = createMemo(() => groupByDay(props.slots));
  const options = () => ({ mobile: props.mobile, inset: 0 });
  const layout = createMemo(() => {
    let y = 0;
    // With a label of 20 the grid starts at 32. Grids of 300 and 200 give groups at 0 and 356, 332
    // and 232 high, and a total of 588 once the last gap is taken off. With no groups the total is
    // 0, not -24.
    const gridOffset = labelHeight() + LABEL_GAP;
    const placed = groups().map((group) => {
      const grid = props.geometry.feed(group.items, width(), 0, 0, options());
      const at = { ...group, y, gridOffset, height: gridOffset + grid.height, gridWidth: grid.width };
      y += at.height + GROUP_GAP;
      return at;
    });
    return { groups: placed, height: Math.max(0, y - GROUP_GAP) };
  });
  const shown = createMemo(() => {
    // A window 800 high reaches 1880 beyond each edge; one of 500 would reach 1175 and gets 1400.
    const reach = Math.max(1400, 2.35 * height());
    const [from, to] = [top() - reach, top() + height() + reach];
    const { groups } = layout();
    let [low, high] = [0, groups.length];
    // Finds the first group whose bottom isn't above the range. Halving works because the groups
    // are stacked in rising order.
    while (low < high) {
      const middle = (low + high) >> 1;
      if (groups[middle]!.y + groups[middle]!.height < from) low = middle + 1;
      else high = middle;
    }
    const visible = [];
    for (; low < groups.length && groups[low]!.y <= to; low++) {
      const group = groups[low]!;
      // The window's top as seen from this group's grid: at 1000, a group at 356 with its grid at
      // 32 gives 612. It is negative for groups further down.
      const from = top() - group.y - group.gridOffset;
      const { positions } = props.geometry.feed(group.items, width(), from, height(), options());
      visible.push({ group, positions });
    }
    return visible;
  });
  // Also follows the loader's state, so the drawn keys are asked for again when that changes
  // without any scrolling.
  createEffect(
    on([shown, props.loader.state], ([visible]) =>
      props.loader.ensure(visible.flatMap(({ positions }) => positions.map(({ key }) => key))),
    ),
  );
  followList(
    props.list,
    props.loader,
    {
      slots: () => props.slots,
      above: props.list.above,
      height: () => layout().height,
      tiles: () =>
        shown().flatMap(({ group, positions }) =>
          positions.map(({ key, y }) => ({ key, y: y + group.y + group.gridOffset })),
        ),
      find(id) {
        // Searches the whole layout, not just the drawn groups, so a picture far outside the
        // window can be found too.
        for (const { items, y, gridOffset } of layout().groups) {
          const tile = props.geometry.find(items, width(), id, options());
          if (tile) return tile.y + y + gridOffset;
        }
      },
    },
    { isHidden: () => false, onArrive: () => props.onArrive() },
  );

  const measure = (label: HTMLElement) => {
    // A label that isn't displayed measures 0; taking that over would pull every grid up under its
    // label.
    watchSize(label, () => label.offsetHeight > 0 && setLabelHeight(label.offsetHeight));
  };
  // A day can occur twice, so its position is part of the key. The strings let For keep a section
  // while only its tiles change, although each entry is a new object; a group that moves is built
  // anew.
  const byKey = createMemo(() => new Map(shown().map((one) => [`${one.group.y} ${one.group.key}`, one])));
  return (
    <div
      class="relative mx-auto my-4 [overflow-anchor:none] max-[821px]:my-2"
      classList={{ invisible: !!props.list.target()?.top && !props.loader.state().error }}
      style={{ width: `${width()}px`, height: `${layout().height}px` }}
    >
      <For each={[...byKey().keys()]}>
        {(key) => (
          <Show when={byKey().get(key)}>
            {(one) => {
              const tiles = followTiles(() => one().positions);
              return (
                <section
                  class="absolute inset-x-0"
                  style={{ top: `${one().group.y}px`, height: `${one().group.height}px` }}
                >
                  <h3 ref={measure} class="flex gap-2 font-medium text-sm leading-5">
                    {one().group.label}
                    <span class="font-normal text-muted-foreground">
                      {one().group.items.length} {one().group.items.length === 1 ? "upload" : "uploads"}
                    </span>
                  </h3>
                  <div
                    class="absolute left-0"
                    style={{ top: `${one().group.gridOffset}px`, width: `${one().group.gridWidth}px` }}
                  >
                    <For each={tiles()}>{(position) => props.tile(position.key, position)}</For>
                  </div>
                </section>
              );
            }}
          </Show>
        )}
      </For>
    </div>
  );
}
