import { createSignal, For } from "solid-js";
import { colorField, moveInGrid } from "./palette";

const COLUMNS = 32;
const ROWS = 18;
const CELLS = colorField(COLUMNS, ROWS);

/** Every colour that can be searched for, in the panel below the field. */
export function ColorField(props: { active: string | null; onChoose(color: string): void }) {
  const chosen = () => Math.max(0, CELLS.indexOf(props.active ?? ""));
  const [current, setCurrent] = createSignal(chosen());
  let field!: HTMLFieldSetElement;
  return (
    <section>
      <h2 class="mb-1 flex h-5 items-center text-muted-foreground text-xs">Color</h2>
      <fieldset
        ref={field}
        aria-label="Color field"
        class="-mx-[5px] -mb-[5px] grid gap-0.5 p-[5px]"
        style={{ "grid-template-columns": `repeat(${COLUMNS}, 1fr)` }}
        onKeyDown={(event) => {
          const next = moveInGrid(current(), event.key, CELLS.length, COLUMNS);
          if (next === null) return;
          event.preventDefault();
          setCurrent(next);
          field.querySelectorAll("button")[next]?.focus();
        }}
      >
        <For each={CELLS}>
          {(color, at) => (
            <button
              type="button"
              aria-label={`Search ${color}`}
              title={`Search ${color}`}
              aria-pressed={color === props.active}
              tabIndex={at() === current() ? 0 : -1}
              class="aspect-square rounded-[2px] outline-foreground outline-offset-1 hover:outline-2 aria-pressed:outline-2"
              style={{ background: color }}
              onFocus={() => setCurrent(at())}
              onClick={() => props.onChoose(color)}
            />
          )}
        </For>
      </fieldset>
    </section>
  );
}
