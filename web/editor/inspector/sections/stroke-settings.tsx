/*
 * Shows a side panel for how a layer's stroke is drawn: solid or dashed, the dash lengths, the
 * caps and the joins. Whether the line is dashed is derived from the document, and that decides
 * which rows appear. Changes go back to the layer's StrokeStyle component, apart from the switch
 * between solid and dashed, which has functions of its own. Text layers get just the join and
 * miter rows.
 */
import { isTextLayer } from "@canvas/edit/kinds";
import { dashStroke, makeStrokeSolid } from "@canvas/edit/stroke";
import { useLiveField } from "@document/live";
import { type ComponentData, StrokeCap, StrokeJoin, setComponent } from "@document/world/core";
import { JoinedFields, LabelledRow, SegmentedToggle, useDocumentValue, useWorld } from "@ui/controls";
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from "@ui/kit";
import { Show } from "solid-js";
import { LayerField, SidePanel } from "../../layers";

/**
 * A notion of this panel alone: it is worked out from the dash data and never stored under these
 * names.
 */
type Style = "solid" | "dashed";
const STYLES: { value: Style; label: string }[] = [
  { value: "solid", label: "Solid" },
  { value: "dashed", label: "Dashed" },
];
/**
 * The values are the StrokeCap members, so a choice is written to the component without any
 * mapping. The cap row shows for dashed lines.
 */
const CAPS = [
  { value: StrokeCap.BUTT, label: "Butt", icon: "line-cap-butt" },
  { value: StrokeCap.ROUND, label: "Round", icon: "line-cap-round" },
  { value: StrokeCap.SQUARE, label: "Square", icon: "line-cap-square" },
] as const;
/**
 * The choice made here also decides whether the miter limit has a row, which it has for MITER
 * alone.
 */
const JOINS = [
  { value: StrokeJoin.MITER, label: "Miter", icon: "line-join-miter" },
  { value: StrokeJoin.BEVEL, label: "Bevel", icon: "line-join-bevel" },
  { value: StrokeJoin.ROUND, label: "Round", icon: "line-join-round" },
] as const;

/** The line itself: dashes, ends and corners. */
export function StrokeSettings(props: {
  layer: number;
  anchor: () => HTMLElement | undefined;
  /**
   * The caller owns whether the panel is open. This component asks to be closed through onClose.
   */
  open: boolean;
  onClose: () => void;
}) {
  const world = useWorld();
  const { Computed, StrokeStyle } = world.components;
  // Read once, so the panel stays bound to the layer it was created for.
  const { layer } = props;
  const isText = isTextLayer(world, layer);
  // A layer with any dash value counts as dashed, even a value of 0, because the test is for
  // undefined and not for a falsy value.
  const isDashed = useDocumentValue(() => StrokeStyle.dash[layer] !== undefined);
  const style = () => (isDashed() ? "dashed" : "solid");
  // The dash fields are read from Computed and written to StrokeStyle, where the length goes by
  // the name dashLength and not dash.
  const dash = useLiveField(Computed.dash, layer, 0);
  const gap = useLiveField(Computed.dashGap, layer, 0);
  const dashOffset = useLiveField(Computed.dashOffset, layer, 0);
  // Cap, join and miter limit are read from StrokeStyle itself, and their controls have no
  // keyframe channel.
  const cap = useLiveField(StrokeStyle.cap, layer, StrokeCap.BUTT);
  const join = useLiveField(StrokeStyle.join, layer, StrokeJoin.MITER);
  const miterLimit = useLiveField(StrokeStyle.miterLimit, layer, 3);
  // Wraps one change in a named history transaction. A change names just the fields being edited,
  // so setting the gap passes dashGap and says nothing of the length. Both dash fields use the
  // same label.
  const write = (label: string, change: ComponentData<typeof StrokeStyle>) =>
    world.history.transaction(label, () => setComponent(world, layer, StrokeStyle, change));

  return (
    <SidePanel title="Stroke settings" anchor={props.anchor} open={props.open} onClose={props.onClose}>
      <Show when={!isText}>
        <LabelledRow label="Style">
          <StyleSelect
            value={style()}
            onChange={(next) => (next === "dashed" ? dashStroke : makeStrokeSolid)(world, layer)}
          />
        </LabelledRow>
        <Show when={isDashed()}>
          <LabelledRow label="Dash">
            <JoinedFields>
              <LayerField
                aria-label="Dash length"
                icon="letter-d"
                step={1}
                value={dash()}
                onNumber={(dashLength) => write("Stroke dashes", { dashLength })}
                layer={layer}
                channel="stroke.dash"
              />
              <LayerField
                aria-label="Gap length"
                icon="letter-g"
                step={1}
                value={gap()}
                onNumber={(dashGap) => write("Stroke dashes", { dashGap })}
                layer={layer}
                channel="stroke.dashGap"
              />
            </JoinedFields>
          </LabelledRow>
          <LabelledRow label="Offset">
            <LayerField
              aria-label="Dash offset"
              icon="letter-o"
              step={1}
              value={dashOffset()}
              onNumber={(value) => write("Stroke dash offset", { dashOffset: value })}
              layer={layer}
              channel="stroke.dashOffset"
            />
          </LabelledRow>
          <LabelledRow label="Cap">
            <SegmentedToggle
              label="Cap"
              items={CAPS}
              value={cap}
              onChange={(value) => write("Stroke cap", { cap: value })}
            />
          </LabelledRow>
        </Show>
      </Show>
      <LabelledRow label="Join">
        <SegmentedToggle
          label="Join"
          items={JOINS}
          value={join}
          onChange={(value) => setComponent(world, layer, StrokeStyle, { join: value })}
        />
      </LabelledRow>
      <Show when={join() === StrokeJoin.MITER}>
        <LabelledRow label="Miter">
          <LayerField
            aria-label="Miter limit"
            sliderEnabled={false}
            step={1}
            min={1}
            value={miterLimit()}
            onNumber={(value) => setComponent(world, layer, StrokeStyle, { miterLimit: value })}
          />
        </LabelledRow>
      </Show>
    </SidePanel>
  );
}

/**
 * The line runs from 3 to 21, so it is 18 long. The pattern of 4 on and 3 off fits it exactly as 4
 * + 3 + 4 + 3 + 4, which gives three whole dashes with no cut end.
 */
const StyleGlyph = (props: { style: Style }) => (
  <svg viewBox="0 0 24 24" class="size-6 shrink-0" fill="none" stroke="currentColor" aria-hidden="true">
    <path d="M3 12.500H21" stroke-dasharray={props.style === "dashed" ? "4 3" : undefined} />
  </svg>
);

/** The two kinds of line, each shown as it looks. */
function StyleSelect(props: { value: Style; onChange: (style: Style) => void }) {
  // The select works with whole option objects, so the current style is looked up in STYLES and
  // the chosen option is turned back into its value. The change handler ignores an empty choice
  // and the style already in use; without that, choosing "Dashed" on a dashed line would run
  // dashStroke on it again.
  return (
    <Select<(typeof STYLES)[number]>
      class="flex-1"
      value={STYLES.find(({ value }) => value === props.value)}
      options={STYLES}
      optionValue="value"
      optionTextValue="label"
      disallowEmptySelection
      gutter={4}
      onChange={(choice) => choice && choice.value !== props.value && props.onChange(choice.value)}
      itemComponent={(item) => (
        <SelectItem item={item.item}>
          <StyleGlyph style={item.item.rawValue.value} />
          {item.item.rawValue.label}
        </SelectItem>
      )}
    >
      <SelectTrigger aria-label="Stroke style" class="gap-1 pl-1">
        <StyleGlyph style={props.value} />
        <SelectValue<(typeof STYLES)[number]>>{(state) => state.selectedOption()?.label}</SelectValue>
      </SelectTrigger>
      <SelectContent />
    </Select>
  );
}
