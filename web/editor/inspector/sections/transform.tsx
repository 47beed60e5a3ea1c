import { isGroupLayer } from "@engine/edit/kinds";
import {
  addTransformRow,
  canConstrain,
  hasSeparateScale,
  listShownTransformRows,
  makeScaleSeparate,
  makeScaleUniform,
  removeTransformRow,
  resetPivot,
  resetTransformRow,
  setShape,
  TRANSFORM_ROWS,
  type TransformRowKey,
  toggleAnchorPosition,
  usedTransformRows,
  writePivot,
  writeUniformScale,
} from "@engine/edit/transform";
import { useLiveField } from "@engine/live";
import { transformOrigin } from "@engine/transforms";
import { type Column, ConstraintMode, hasComponent, setComponent } from "@engine/world/core";
import {
  firstOf,
  JoinedFields,
  LabelledRow,
  MIXED,
  PanelSection,
  SegmentedToggle,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { ChoiceSelect, ContextMenuItem, ContextMenuSeparator, TooltipIconButton } from "@ui/kit";
import { createMemo, createSignal, type JSX, Show } from "solid-js";
import { AddRowMenu, LayerField, MenuRow, StackedFields } from "../layers";
import { AnchorGrid } from "./anchor-grid";
import { PinDiagram } from "./pin-diagram";

const AXES = [
  ["x", "prop-x-position"],
  ["y", "prop-y-position"],
] as const;

/** Where a layer sits and how it is turned, flipped, scaled, skewed and pinned. */
export function TransformSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const { Computed, Position, Rotation, Flip, Anchor, AnchorPosition, Offset, Scale, Skew } =
    world.components;
  const eid = firstOf(props.selection);

  const usedRows = useDocumentValue(() => usedTransformRows(world, eid).join(" "));
  const [rowsChanged, setRowsChanged] = createSignal(undefined, { equals: false });
  const shownRows = createMemo(() => {
    rowsChanged();
    return listShownTransformRows(world, eid, usedRows().split(" "));
  });
  const shows = (key: TransformRowKey) => shownRows().includes(key);
  const hiddenRows = () =>
    (Object.keys(TRANSFORM_ROWS) as TransformRowKey[])
      .filter((key) => !shows(key) && (key !== "constraints" || constrainable()))
      .map((key) => ({ key, label: TRANSFORM_ROWS[key].label }));

  const field = (column: Column<number>, start: number) => useLiveField(column, eid, start);
  const scale = { x: field(Computed.scaleX, 1), y: field(Computed.scaleY, 1) };
  const rotation = field(Computed.rotation, 0);
  const flips = { x: field(Flip.x, 1), y: field(Flip.y, 1) };
  const anchor = { x: field(Computed.anchorX, 0.5), y: field(Computed.anchorY, 0.5) };
  const offset = { x: field(Computed.offsetX, 0), y: field(Computed.offsetY, 0) };
  const skew = { x: field(Computed.skewX, 0), y: field(Computed.skewY, 0) };
  const position = { x: field(Computed.positionX, 0), y: field(Computed.positionY, 0) };
  // A layer without a pivot of its own turns about its anchor, from where the first typed value moves it.
  const pivot = {
    x: useDocumentValue(() => transformOrigin(world, eid).x),
    y: useDocumentValue(() => transformOrigin(world, eid).y),
  };
  const isAtAnchor = useDocumentValue(() => hasComponent(world, eid, AnchorPosition));
  const isSeparate = useDocumentValue(() => hasSeparateScale(world, eid));
  const constrainable = useDocumentValue(() => canConstrain(world, eid));
  const isGroup = isGroupLayer(world, eid);

  const flip = (axis: "x" | "y") =>
    setShape(world, eid, Flip, { [axis]: (Flip[axis][eid] ?? 1) === 1 ? -1 : 1 });

  /** The menu of a row: what sets it back, what else it offers, and its removal. */
  const menu = (key: TransformRowKey, isAtStart: () => boolean, more?: JSX.Element) => (
    <>
      <ContextMenuItem disabled={isAtStart()} onSelect={() => resetTransformRow(world, eid, key)}>
        Reset to Default
      </ContextMenuItem>
      {more}
      {removal(key)}
    </>
  );
  const removal = (key: TransformRowKey) => (
    <>
      <ContextMenuSeparator />
      <ContextMenuItem
        onSelect={() => {
          removeTransformRow(world, eid, key);
          setRowsChanged();
        }}
      >
        Remove row
      </ContextMenuItem>
    </>
  );

  /** An X and a Y field that touch. */
  const pair = (field: (axis: "x" | "y", icon: (typeof AXES)[number][1]) => JSX.Element) => (
    <JoinedFields>{AXES.map(([axis, icon]) => field(axis, icon))}</JoinedFields>
  );

  const stacked: typeof pair = (field) => (
    <StackedFields>{AXES.map(([axis, icon]) => field(axis, icon))}</StackedFields>
  );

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
        {pair((axis, icon) => (
          <LayerField
            aria-label={`Position ${axis.toUpperCase()}`}
            icon={icon}
            value={position[axis]()}
            step={1}
            onNumber={(value) => setShape(world, eid, Position, { [axis]: value })}
            layer={eid}
            channel={`position.${axis}`}
          />
        ))}
      </LabelledRow>

      <Show when={shows("constraints") && constrainable()}>
        <ConstraintsRow eid={eid} />
      </Show>

      <Show when={shows("rotate")}>
        <MenuRow
          label="Rotate"
          menu={menu("rotate", () => rotation() === 0 && flips.x() === 1 && flips.y() === 1)}
        >
          <LayerField
            aria-label="Rotation"
            icon="rotate-angle"
            value={rotation()}
            onNumber={(value) => setShape(world, eid, Rotation, value)}
            layer={eid}
            channel="rotation"
          />
          <div class="flex">
            <TooltipIconButton
              icon="rotate-90"
              label="Rotate 90"
              onClick={() => setShape(world, eid, Rotation, (Computed.rotation[eid] ?? 0) + 90)}
            />
            <TooltipIconButton icon="flip-horizontal" label="Flip Horizontal" onClick={() => flip("x")} />
            <TooltipIconButton icon="flip-vertical" label="Flip Vertical" onClick={() => flip("y")} />
          </div>
        </MenuRow>
      </Show>

      <Show when={shows("anchor")}>
        <MenuRow
          label="Anchor"
          menu={menu(
            "anchor",
            () => anchor.x() === 0.5 && anchor.y() === 0.5,
            <ContextMenuItem onSelect={() => toggleAnchorPosition(world, eid)}>
              {isAtAnchor() ? "Position at top-left" : "Position at anchor"}
            </ContextMenuItem>,
          )}
        >
          {stacked((axis, icon) => (
            <LayerField
              class="flex-none"
              aria-label={`Anchor ${axis.toUpperCase()}`}
              icon={icon}
              value={Math.round(anchor[axis]() * 100)}
              step={1}
              limitEvents={false}
              onNumber={(value) => setShape(world, eid, Anchor, { [axis]: value / 100 })}
              layer={eid}
              channel={`anchor.${axis}`}
            />
          ))}
          <AnchorGrid
            x={anchor.x()}
            y={anchor.y()}
            onChoose={(x, y) => setShape(world, eid, Anchor, { x, y })}
          />
        </MenuRow>
      </Show>

      <Show when={shows("pivot")}>
        <MenuRow
          label="Pivot"
          menu={
            <>
              <ContextMenuItem onSelect={() => resetPivot(world, eid)}>
                {isGroup ? "Center Pivot" : "Reset to Anchor"}
              </ContextMenuItem>
              {removal("pivot")}
            </>
          }
        >
          {pair((axis, icon) => (
            <LayerField
              aria-label={`Pivot ${axis.toUpperCase()}`}
              icon={icon}
              value={pivot[axis]()}
              step={1}
              limitEvents={false}
              onNumber={(value) => writePivot(world, eid, { [axis]: value })}
            />
          ))}
        </MenuRow>
      </Show>

      <Show when={shows("offset")}>
        <MenuRow label="Offset" menu={menu("offset", () => offset.x() === 0 && offset.y() === 0)}>
          {pair((axis, icon) => (
            <LayerField
              aria-label={`Offset ${axis.toUpperCase()}`}
              icon={icon}
              value={offset[axis]()}
              step={1}
              limitEvents={false}
              onNumber={(value) => setShape(world, eid, Offset, { [axis]: value })}
              layer={eid}
              channel={`offset.${axis}`}
            />
          ))}
        </MenuRow>
      </Show>

      <Show when={shows("scale")}>
        <MenuRow label="Scale" menu={menu("scale", () => scale.x() === 1 && scale.y() === 1)}>
          <LayerField
            aria-label="Scale"
            icon="scale-size"
            value={scale.x() === scale.y() ? Math.round(scale.x() * 100) : MIXED}
            step={1}
            onNumber={(value) => writeUniformScale(world, eid, value / 100)}
            layer={eid}
            channel="scale"
            beforeKey={() => {
              if (hasSeparateScale(world, eid)) makeScaleUniform(world, eid);
            }}
          />
          <SegmentedToggle
            class="w-[57px] flex-none"
            label="Scale mode"
            items={[
              { value: false, label: "Uniform scale", icon: "unified-values" },
              { value: true, label: "Separate scale", icon: "scale-individual-axes" },
            ]}
            value={isSeparate}
            onChange={(separate) => (separate ? makeScaleSeparate : makeScaleUniform)(world, eid)}
          />
        </MenuRow>
        <Show when={isSeparate()}>
          <LabelledRow label="">
            {pair((axis, icon) => (
              <LayerField
                aria-label={`Scale ${axis.toUpperCase()}`}
                icon={icon}
                value={Math.round(scale[axis]() * 100)}
                step={1}
                onNumber={(value) => setShape(world, eid, Scale, { [axis]: value / 100 })}
                layer={eid}
                channel={`scale.${axis}`}
              />
            ))}
          </LabelledRow>
        </Show>
      </Show>

      <Show when={shows("skew")}>
        <MenuRow label="Skew" menu={menu("skew", () => skew.x() === 0 && skew.y() === 0)}>
          {pair((axis, icon) => (
            <LayerField
              aria-label={`Skew ${axis.toUpperCase()}`}
              icon={icon}
              value={skew[axis]()}
              step={1}
              onNumber={(value) => setShape(world, eid, Skew, { [axis]: value })}
              layer={eid}
              channel={`skew.${axis}`}
            />
          ))}
        </MenuRow>
      </Show>
    </PanelSection>
  );
}

const sidesOf = (start: string, end: string) => [
  { value: ConstraintMode.MIN, label: start },
  { value: ConstraintMode.MAX, label: end },
  { value: ConstraintMode.CENTER, label: "Center" },
  { value: ConstraintMode.STRETCH, label: `${start} & ${end.toLowerCase()}` },
  { value: ConstraintMode.SCALE, label: "Scale" },
];
const HORIZONTAL = sidesOf("Left", "Right");
const VERTICAL = sidesOf("Top", "Bottom");

function ConstraintsRow(props: { eid: number }) {
  const world = useWorld();
  const { Constraint } = world.components;
  const horizontal = useLiveField(Constraint.horizontal, () => props.eid, ConstraintMode.MIN);
  const vertical = useLiveField(Constraint.vertical, () => props.eid, ConstraintMode.MIN);
  const write = (change: { horizontal?: ConstraintMode; vertical?: ConstraintMode }) =>
    setComponent(world, props.eid, Constraint, change);
  return (
    <LabelledRow label="">
      <div class="flex min-w-0 flex-1 flex-col gap-px">
        <ChoiceSelect
          class="flex-none [&_button]:rounded-b-none"
          label="Horizontal constraint"
          icon="pin-left-right"
          choices={HORIZONTAL}
          value={horizontal()}
          onChange={(value) => write({ horizontal: value })}
        />
        <ChoiceSelect
          class="flex-none [&_button]:rounded-t-none"
          label="Vertical constraint"
          icon="pin-top-bottom"
          choices={VERTICAL}
          value={vertical()}
          onChange={(value) => write({ vertical: value })}
        />
      </div>
      <PinDiagram horizontal={horizontal()} vertical={vertical()} onChange={write} />
    </LabelledRow>
  );
}
