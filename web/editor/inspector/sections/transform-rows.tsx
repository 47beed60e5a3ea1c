/*
 * Builds the transform rows that a layer shows on demand, and lists them in `OPTIONAL_ROWS` for
 * the section that mounts them. A row gets a layer id and a callback for its removal, reads its
 * values through reactive hooks and writes edits back to the world. `TransformRow` gives most rows
 * the same menu, with a reset that is disabled at the default values; pivot has a menu of its own
 * and constraints has none. Fields that can be animated also pass the layer and a channel name,
 * which must name the same value that the field reads and writes.
 */
import { isGroupLayer } from "@canvas/edit/kinds";
import {
  hasSeparateScale,
  makeScaleSeparate,
  makeScaleUniform,
  resetPivot,
  resetTransformRow,
  setShape,
  type TransformRowKey,
  toggleAnchorPosition,
  writePivot,
  writeUniformScale,
} from "@canvas/edit/transform";
import { useLiveField } from "@document/live";
import { transformOrigin } from "@document/transforms";
import { valueAtRest } from "@document/world/animation";
import { ConstraintMode, hasComponent, setComponent } from "@document/world/core";
import {
  JoinedFields,
  LabelledRow,
  MIXED,
  SegmentedToggle,
  useDocumentValue,
  useValueAtRest,
  useWorld,
} from "@ui/controls";
import { ChoiceSelect, ContextMenuItem, ContextMenuSeparator, TooltipIconButton } from "@ui/kit";
import { type Component, type JSX, Show } from "solid-js";
import { LayerField, MenuRow, StackedFields } from "../../layers";
import { AnchorGrid } from "./anchor-grid";
import { PinDiagram } from "./pin-diagram";

interface RowProps {
  /**
   * Most rows copy this once at set-up and so need a new instance for another layer;
   * `ConstraintsRow` reads it from the props at each use.
   */
  eid: number;
  /**
   * A row does not take itself away: its owner edits the world and then updates the list of shown
   * rows.
   */
  onRemove: () => void;
}

/**
 * The axis letter serves as the key in a component's patch and as the end of a channel name, as in
 * `{ x: value }` and `offset.x`, so it has to stay lower case; labels turn it into a capital
 * themselves.
 */
const AXES = [
  ["x", "prop-x-position"],
  ["y", "prop-y-position"],
] as const;
/**
 * `[number][1]` picks the second member of each pair, so the icon type follows the table above
 * without being listed again.
 */
type AxisField = (axis: "x" | "y", icon: (typeof AXES)[number][1]) => JSX.Element;

/** An X and a Y field that touch. */
export const AxisFields = (props: { children: AxisField }) => (
  <JoinedFields>{AXES.map(([axis, icon]) => props.children(axis, icon))}</JoinedFields>
);

/**
 * Brings its own separator and is placed last, which keeps removal apart from the other entries in
 * both menus that use it.
 */
const RemoveItem = (props: Pick<RowProps, "onRemove">) => (
  <>
    <ContextMenuSeparator />
    <ContextMenuItem onSelect={props.onRemove}>Remove row</ContextMenuItem>
  </>
);

/** A row with its menu: what sets it back, what else it offers, and its removal. */
function TransformRow(
  props: RowProps & {
    /**
     * Tells `resetTransformRow` what to set back, so it must be the key under which the row stands
     * in `OPTIONAL_ROWS`.
     */
    row: TransformRowKey;
    label: string;
    /**
     * Each row compares with its own defaults, such as 0 for an offset, 1 for a scale and 0.5 for
     * an anchor. It only disables the reset entry and does not hide the row.
     */
    isAtStart: boolean;
    /**
     * Entries placed between the reset and the removal.
     */
    moreItems?: JSX.Element;
    children: JSX.Element;
  },
) {
  const world = useWorld();
  return (
    <MenuRow
      label={props.label}
      menu={
        <>
          <ContextMenuItem
            disabled={props.isAtStart}
            onSelect={() => resetTransformRow(world, props.eid, props.row)}
          >
            Reset to default
          </ContextMenuItem>
          {props.moreItems}
          <RemoveItem onRemove={props.onRemove} />
        </>
      }
    >
      {props.children}
    </MenuRow>
  );
}

/**
 * The angle and both flips share one row and one reset, so the row counts as being at its start
 * only when the angle is 0 and neither axis is flipped.
 */
function RotateRow(props: RowProps) {
  const world = useWorld();
  const { Flip, Rotation } = world.components;
  const { eid } = props;
  const rotation = useValueAtRest(eid, "rotation");
  // A flip is a sign, 1 for plain and -1 for mirrored, and an axis without a stored value counts
  // as 1.
  const flips = { x: useLiveField(Flip.x, eid, 1), y: useLiveField(Flip.y, eid, 1) };
  // Reads the stored sign at the moment of the click and passes on its opposite for that axis
  // alone. With nothing stored the sign counts as 1, so the first click gives -1 and the second 1.
  const flip = (axis: "x" | "y") =>
    setShape(world, eid, Flip, { [axis]: (Flip[axis][eid] ?? 1) === 1 ? -1 : 1 });
  // The button for 90 degrees adds to the value at rest, the one that the field shows, and hands
  // on the plain sum: 350 becomes 440, not 80.
  return (
    <TransformRow
      {...props}
      row="rotate"
      label="Rotate"
      isAtStart={rotation() === 0 && flips.x() === 1 && flips.y() === 1}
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
          onClick={() => setShape(world, eid, Rotation, valueAtRest(world, eid, "rotation") + 90)}
        />
        <TooltipIconButton icon="flip-horizontal" label="Flip horizontal" onClick={() => flip("x")} />
        <TooltipIconButton icon="flip-vertical" label="Flip vertical" onClick={() => flip("y")} />
      </div>
    </TransformRow>
  );
}

/**
 * Anchors are stored as fractions and shown as percentages: 0.25 appears as 25, and typing 30
 * writes 0.3. Rounding affects the display alone, so 0.333 shows 33 and stays 0.333 until somebody
 * edits it.
 */
function AnchorRow(props: RowProps) {
  const world = useWorld();
  const { Anchor, AnchorPosition } = world.components;
  const { eid } = props;
  const anchor = {
    x: useValueAtRest(eid, "anchor.x"),
    y: useValueAtRest(eid, "anchor.y"),
  };
  // The component is a mere marker here: its presence decides, and the menu names the state that a
  // click would lead to, not the current one.
  const isAtAnchor = useDocumentValue(() => hasComponent(world, eid, AnchorPosition));
  // A field patches one axis, whereas a choice in the grid sends both in a single `setShape` call.
  return (
    <TransformRow
      {...props}
      row="anchor"
      label="Anchor"
      isAtStart={anchor.x() === 0.5 && anchor.y() === 0.5}
      moreItems={
        <ContextMenuItem onSelect={() => toggleAnchorPosition(world, eid)}>
          {isAtAnchor() ? "Position at top-left" : "Position at anchor"}
        </ContextMenuItem>
      }
    >
      <StackedFields>
        {AXES.map(([axis, icon]) => (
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
      </StackedFields>
      <AnchorGrid x={anchor.x()} y={anchor.y()} onChoose={(x, y) => setShape(world, eid, Anchor, { x, y })} />
    </TransformRow>
  );
}

/**
 * Uses `MenuRow` directly because its reset goes through `resetPivot` and is offered at all times.
 * Its fields pass no layer or channel, so unlike those of the other number rows they are not bound
 * to an animation channel.
 */
function PivotRow(props: RowProps) {
  const world = useWorld();
  const { eid } = props;
  // A layer without a pivot of its own turns about its anchor, from where the first typed value moves it.
  const pivot = {
    x: useDocumentValue(() => transformOrigin(world, eid).x),
    y: useDocumentValue(() => transformOrigin(world, eid).y),
  };
  return (
    <MenuRow
      label="Pivot"
      menu={
        <>
          <ContextMenuItem onSelect={() => resetPivot(world, eid)}>
            {isGroupLayer(world, eid) ? "Center pivot" : "Reset to anchor"}
          </ContextMenuItem>
          <RemoveItem onRemove={props.onRemove} />
        </>
      }
    >
      <AxisFields>
        {(axis, icon) => (
          <LayerField
            aria-label={`Pivot ${axis.toUpperCase()}`}
            icon={icon}
            value={pivot[axis]()}
            step={1}
            limitEvents={false}
            onNumber={(value) => writePivot(world, eid, { [axis]: value })}
          />
        )}
      </AxisFields>
    </MenuRow>
  );
}

/**
 * Offsets go in and out without conversion, unlike anchor and scale, which the fields show as
 * percentages.
 */
function OffsetRow(props: RowProps) {
  const world = useWorld();
  const { Offset } = world.components;
  const { eid } = props;
  const offset = { x: useValueAtRest(eid, "offset.x"), y: useValueAtRest(eid, "offset.y") };
  return (
    <TransformRow {...props} row="offset" label="Offset" isAtStart={offset.x() === 0 && offset.y() === 0}>
      <AxisFields>
        {(axis, icon) => (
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
        )}
      </AxisFields>
    </TransformRow>
  );
}

/**
 * A scale is stored as a factor, with 1 shown as 100. The first field stands for both axes; the
 * second line, with a field per axis, appears only while the layer has separate scales.
 */
function ScaleRow(props: RowProps) {
  const world = useWorld();
  const { Scale } = world.components;
  const { eid } = props;
  const scale = { x: useValueAtRest(eid, "scale.x"), y: useValueAtRest(eid, "scale.y") };
  // Asked of the world, not derived from the two values, because separate axes may happen to be
  // equal.
  const isSeparate = useDocumentValue(() => hasSeparateScale(world, eid));
  // The factors are compared before they are rounded. Both at 1.25 show 125, while 1 and 2 show
  // `MIXED`, and so do 1.001 and 1.002 although each would round to 100. Typing 150 passes 1.5 to
  // `writeUniformScale`.
  return (
    <>
      <TransformRow {...props} row="scale" label="Scale" isAtStart={scale.x() === 1 && scale.y() === 1}>
        <LayerField
          aria-label="Scale"
          icon="scale-size"
          value={scale.x() === scale.y() ? Math.round(scale.x() * 100) : MIXED}
          step={1}
          onNumber={(value) => writeUniformScale(world, eid, value / 100)}
          layer={eid}
          channel="scale"
          beforeKey={() => {
            // A key on the `scale` channel holds one value for both axes, so separate scales are
            // joined before it is set. A layer that is uniform already is left as it is.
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
      </TransformRow>
      <Show when={isSeparate()}>
        <LabelledRow label="">
          <AxisFields>
            {(axis, icon) => (
              <LayerField
                aria-label={`Scale ${axis.toUpperCase()}`}
                icon={icon}
                value={Math.round(scale[axis]() * 100)}
                step={1}
                onNumber={(value) => setShape(world, eid, Scale, { [axis]: value / 100 })}
                layer={eid}
                channel={`scale.${axis}`}
              />
            )}
          </AxisFields>
        </LabelledRow>
      </Show>
    </>
  );
}

/**
 * Works like the offset row: 0 on both axes is the default and values pass through unchanged. Each
 * axis has a channel of its own.
 */
function SkewRow(props: RowProps) {
  const world = useWorld();
  const { Skew } = world.components;
  const { eid } = props;
  const skew = { x: useValueAtRest(eid, "skew.x"), y: useValueAtRest(eid, "skew.y") };
  return (
    <TransformRow {...props} row="skew" label="Skew" isAtStart={skew.x() === 0 && skew.y() === 0}>
      <AxisFields>
        {(axis, icon) => (
          <LayerField
            aria-label={`Skew ${axis.toUpperCase()}`}
            icon={icon}
            value={skew[axis]()}
            step={1}
            onNumber={(value) => setShape(world, eid, Skew, { [axis]: value })}
            layer={eid}
            channel={`skew.${axis}`}
          />
        )}
      </AxisFields>
    </TransformRow>
  );
}

/**
 * Gives both axes the same five modes under their own words. `sidesOf("Left", "Right")` names
 * `MIN` Left, `MAX` Right and `STRETCH` "Left & right", with the end in lower case because it
 * stands inside the phrase.
 */
const sidesOf = (start: string, end: string) => [
  { value: ConstraintMode.MIN, label: start },
  { value: ConstraintMode.MAX, label: end },
  { value: ConstraintMode.CENTER, label: "Center" },
  { value: ConstraintMode.STRETCH, label: `${start} & ${end.toLowerCase()}` },
  { value: ConstraintMode.SCALE, label: "Scale" },
];
const HORIZONTAL = sidesOf("Left", "Right");
const VERTICAL = sidesOf("Top", "Bottom");

function ConstraintsRow(props: RowProps) {
  const world = useWorld();
  const { Constraint } = world.components;
  // The id is passed as a function, so the field follows the prop if it changes. `MIN`, meaning
  // left or top, stands in where nothing is stored.
  const horizontal = useLiveField(Constraint.horizontal, () => props.eid, ConstraintMode.MIN);
  const vertical = useLiveField(Constraint.vertical, () => props.eid, ConstraintMode.MIN);
  // Takes one axis or both: each select sends its own, and the pin diagram is given this same
  // function for its changes.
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

/** The rows that a layer has only when they are used, from top to bottom. */
export const OPTIONAL_ROWS: readonly (readonly [TransformRowKey, Component<RowProps>])[] = [
  ["constraints", ConstraintsRow],
  ["rotate", RotateRow],
  ["anchor", AnchorRow],
  ["pivot", PivotRow],
  ["offset", OffsetRow],
  ["scale", ScaleRow],
  ["skew", SkewRow],
];
