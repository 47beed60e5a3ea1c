/*
 * Draws an effect's parameters by the layout in its definition, as sections of rows instead of one
 * flat list. A section shows its rows while its toggle is on or when it has none, and a row can
 * also depend on the current values through `when`. Each row looks its keys up in the definition
 * and takes its form from what it finds: a colour field, a colour with opacity, a single control
 * or a grid of them.
 */
import type { EffectLayoutRow, EffectLayoutSection, EffectParam } from "@picture/effects";
import { LabelledRow } from "@ui/controls";
import { ToggleSwitch, TooltipIconButton } from "@ui/kit";
import { For, Show } from "solid-js";
import { ParamColor, ParamControl } from "./controls";
import type { EffectParamsEditing } from "./use-params";

const NUMBER_COLUMN = "76px";
/**
 * The minimum of 0 lets a column get narrower than its content, so a long choice can't push the
 * grid out of the panel.
 */
const COLUMN = "minmax(0,1fr)";

/** A group of an effect's parameters that has a name, and often a switch of its own. */
export function LayoutSection(props: { editing: EffectParamsEditing; section: EffectLayoutSection }) {
  const { editing, section } = props;
  const { title, toggle } = section;
  const isOn = () => !toggle || editing.values()[toggle.key] === true;
  // Ignores the state that the switch passes in and writes the opposite of the current one, so the
  // eye button can share it.
  const flip = () => toggle && editing.change({ [toggle.key]: !isOn() });
  const name = () => `${isOn() ? "Hide" : "Show"} ${title?.toLowerCase()}`;
  return (
    <>
      <Show when={title}>
        <header class="-mx-3 mt-1 flex h-9 shrink-0 items-center border-t pt-1 pr-2 pl-3 font-semibold">
          <span class="min-w-0 flex-1 truncate">{title}</span>
          <Show when={toggle?.kind === "eye"}>
            <TooltipIconButton icon={isOn() ? "eye-on" : "eye-off"} label={name()} onClick={flip} />
          </Show>
          <Show when={toggle?.kind === "switch"}>
            <ToggleSwitch
              variant="compact"
              class="mr-1"
              label={title!}
              hideLabel
              checked={isOn()}
              onChange={flip}
            />
          </Show>
        </header>
      </Show>
      <Show when={isOn()}>
        <For each={section.rows}>
          {(row) => (
            <Show when={!row.when || row.when(editing.values())}>
              <LayoutRow editing={editing} row={row} />
            </Show>
          )}
        </For>
      </Show>
    </>
  );
}

function LayoutRow(props: { editing: EffectParamsEditing; row: EffectLayoutRow }) {
  const { editing, row } = props;
  // Keeps the order of `row.keys`; a key without a parameter drops out, as flatMap flattens the
  // empty array to nothing.
  const params = row.keys.flatMap(
    (key) => editing.definition.params.find((param) => param.key === key) ?? [],
  );
  const [first, second] = params;
  if (!first) return null;
  if (first.kind === "color" && params.length === 1) {
    return <ParamColor editing={editing} param={first} label={row.label} />;
  }
  // The order counts: only a colour followed by a percent number becomes one field. The same two
  // the other way round go to the grid.
  if (first.kind === "color" && params.length === 2 && second.kind === "number" && second.unit === "%") {
    return <ParamColor editing={editing} param={first} label={row.label} opacity={second} />;
  }
  return (
    <LabelledRow label={row.label}>
      <Show when={params.length > 1} fallback={<ParamControl editing={editing} param={first} compact />}>
        <div class="grid min-w-0 flex-1 gap-1" style={{ "grid-template-columns": columnsOf(params) }}>
          <For each={params}>{(param) => <ParamControl editing={editing} param={param} compact />}</For>
        </div>
      </Show>
    </LabelledRow>
  );
}

/**
 * A colour and a number give "minmax(0,1fr) 76px"; two numbers share the width evenly.
 */
function columnsOf(params: readonly EffectParam[]): string {
  const areAllNumbers = params.every(({ kind }) => kind === "number");
  return params.map(({ kind }) => (kind === "number" && !areAllNumbers ? NUMBER_COLUMN : COLUMN)).join(" ");
}
