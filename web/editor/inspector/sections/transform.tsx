/*
 * Shows a layer's position, which has a fixed row, and below it those optional transform rows that
 * are in use or were added, in the order of `OPTIONAL_ROWS`. The add menu offers the remaining
 * ones. Adding or removing a row edits the world first and then fires `rowsChanged`, which makes
 * `shownRows` ask again and moves the row between menu and list.
 */
import {
  addTransformRow,
  canConstrain,
  listShownTransformRows,
  removeTransformRow,
  setShape,
  TRANSFORM_ROWS,
  type TransformRowKey,
  usedTransformRows,
} from "@canvas/edit/transform";
import { firstOf, LabelledRow, PanelSection, useDocumentValue, useValueAtRest, useWorld } from "@ui/controls";
import { createMemo, createSignal, For, Show } from "solid-js";
import { AddRowMenu, LayerField } from "../../layers";
import { AxisFields, OPTIONAL_ROWS } from "./transform-rows";

/** Where a layer sits and how it is turned, flipped, scaled, skewed and pinned. */
export function TransformSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const { Position } = world.components;
  const eid = firstOf(props.selection);

  // Joined into one text so that an unchanged set of rows compares as equal, which a new array
  // would not.
  const usedRows = useDocumentValue(() => usedTransformRows(world, eid).join(" "));
  // Carries no value, only the news of a change. Without `equals: false` setting undefined over
  // undefined would notify nobody.
  const [rowsChanged, setRowsChanged] = createSignal(undefined, { equals: false });
  // Calling `rowsChanged` subscribes the memo to it; a change that leaves `usedRows` the same
  // would otherwise go unnoticed.
  const shownRows = createMemo(() => {
    rowsChanged();
    return listShownTransformRows(world, eid, usedRows().split(" "));
  });
  const constrainable = useDocumentValue(() => canConstrain(world, eid));
  // Constraints alone depend on the layer. The menu and the list both ask here, so a row that
  // cannot be shown is not offered either.
  const canShow = (key: TransformRowKey) => key !== "constraints" || constrainable();
  const hiddenRows = () =>
    (Object.keys(TRANSFORM_ROWS) as TransformRowKey[])
      .filter((key) => !shownRows().includes(key) && canShow(key))
      .map((key) => ({ key, label: TRANSFORM_ROWS[key].label }));

  const position = {
    x: useValueAtRest(eid, "position.x"),
    y: useValueAtRest(eid, "position.y"),
  };

  return (
    <PanelSection
      title="Transform"
      actions={
        <AddRowMenu
          label="Add transform"
          rows={hiddenRows()}
          onAdd={(key) => {
            addTransformRow(world, eid, key);
            setRowsChanged();
          }}
        />
      }
    >
      <LabelledRow label="Position">
        <AxisFields>
          {(axis, icon) => (
            <LayerField
              aria-label={`Position ${axis.toUpperCase()}`}
              icon={icon}
              value={position[axis]()}
              step={1}
              onNumber={(value) => setShape(world, eid, Position, { [axis]: value })}
              layer={eid}
              channel={`position.${axis}`}
            />
          )}
        </AxisFields>
      </LabelledRow>
      <For each={OPTIONAL_ROWS}>
        {([key, Row]) => (
          <Show when={shownRows().includes(key) && canShow(key)}>
            <Row
              eid={eid}
              onRemove={() => {
                // The edit has to come before the signal, because the memo would otherwise rerun
                // on the list that still holds the row.
                removeTransformRow(world, eid, key);
                setRowsChanged();
              }}
            />
          </Show>
        )}
      </For>
    </PanelSection>
  );
}
