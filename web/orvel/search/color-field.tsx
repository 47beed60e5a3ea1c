/*
 * Draws a grid of colour buttons that takes a single stop in the Tab order, and fills it with the
 * full palette for the panel. The current cell is kept in a signal: keys ask moveInGrid for the
 * next index, and focus that comes by other ways updates the same signal. A choice is only
 * reported to the caller, whose active colour marks the pressed cell.
 */
import { cn } from "@ui/kit";
import { createSignal, For } from "solid-js";
import { colorField, moveInGrid, neutralField } from "./palette";

/** Colours in rows, each of which starts a search. The arrow keys go from one to the next. */
export function ColorCells(props: {
  colors: readonly string[];
  columns: number;
  active: string | null;
  class?: string;
  cellClass?: string;
  onChoose(color: string): void;
}) {
  // indexOf gives -1 for no colour or an unlisted one, which becomes cell 0, so that Tab has a
  // cell to reach. It is read once: a later change of active doesn't move it.
  const [current, setCurrent] = createSignal(Math.max(0, props.colors.indexOf(props.active ?? "")));
  let cells!: HTMLFieldSetElement;
  return (
    <fieldset
      ref={cells}
      aria-label="Color field"
      class={cn("grid gap-0.5", props.class)}
      style={{ "grid-template-columns": `repeat(${props.columns}, 1fr)` }}
      onKeyDown={(event) => {
        const next = moveInGrid(current(), event.key, props.colors.length, props.columns);
        // Null stands for a key that moves nothing here; it keeps its default action.
        if (next === null) return;
        event.preventDefault();
        setCurrent(next);
        // Finds the right button because they are rendered in the order of colors.
        cells.querySelectorAll("button")[next]?.focus();
      }}
    >
      <For each={props.colors}>
        {(color, at) => (
          <button
            type="button"
            aria-label={`Search ${color}`}
            title={`Search ${color}`}
            aria-pressed={color === props.active}
            tabIndex={at() === current() ? 0 : -1}
            class={cn(
              "aspect-square rounded-[2px] outline-foreground outline-offset-1 hover:outline-2 aria-pressed:outline-2",
              props.cellClass,
            )}
            style={{ background: color }}
            onFocus={() => setCurrent(at())}
            onClick={() => props.onChoose(color)}
          />
        )}
      </For>
    </fieldset>
  );
}

const COLUMNS = 32;
const CELLS = [...colorField(COLUMNS, 16), ...neutralField(COLUMNS)];

/** Every colour that can be searched for, in the panel below the field. */
export function ColorField(props: { active: string | null; onChoose(color: string): void }) {
  return (
    <section>
      <h2 class="mb-1 flex h-5 items-center text-muted-foreground text-xs">Color</h2>
      <ColorCells
        colors={CELLS}
        columns={COLUMNS}
        active={props.active}
        class="-mx-[5px] -mb-[5px] p-[5px]"
        onChoose={props.onChoose}
      />
    </section>
  );
}
