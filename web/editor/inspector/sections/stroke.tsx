/*
 * Draws the stroke part of the inspector for the first layer of the selection. `StrokeSection`
 * lists the layer's stroke paints and opens one of them in the fill editor; once there is at least
 * one, `StrokeRows` adds position, weight, sides, settings and trim. Values are read from the
 * world through reactive hooks and edits go straight back to it, so the fields follow the document
 * instead of a local copy. Local signals hold what is open, the elements that panels are anchored
 * to, and whether custom sides were asked for.
 */
import { isRectangleLayer, isTextLayer } from "@canvas/edit/kinds";
import { moveInStack } from "@canvas/edit/stack";
import {
  addStroke,
  type SideMode,
  STROKE_SIDES,
  sideModeOf,
  writeSideMode,
  writeStrokeSide,
  writeStrokeWeight,
} from "@canvas/edit/stroke";
import { useLiveField } from "@document/live";
import { findKeyframeTrack } from "@document/world/animation";
import { deleteEntity, StrokeAlign, setComponent } from "@document/world/core";
import { FillEditorPanel, FillRow } from "@editor/paints";
import { hasStrokeSides, strokeSidesOf } from "@picture/paint";
import {
  firstOf,
  LabelledRow,
  LabelledSelectRow,
  MIXED,
  PanelSection,
  useDocumentValue,
  useOpenEditor,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createMemo, createSignal, For, Show } from "solid-js";
import { LayerField } from "../../layers";
import { StrokeSettings } from "./stroke-settings";
import { StrokeTrimRows } from "./stroke-trim";

/**
 * One shared array for a layer without strokes, so that the fallback is the same object at every
 * read; a fresh `[]` would differ by identity each time.
 */
const NO_STROKES: readonly number[] = [];
const POSITIONS = [
  { value: StrokeAlign.INSIDE, label: "Inside" },
  { value: StrokeAlign.CENTER, label: "Center" },
  { value: StrokeAlign.OUTSIDE, label: "Outside" },
];
/**
 * `as const` keeps each value a literal type, which lets it be handed to `StrokeSideGlyph` as a
 * `SideMode`.
 */
const SIDE_MODES = [
  { value: "all", label: "All" },
  { value: "top", label: "Top" },
  { value: "bottom", label: "Bottom" },
  { value: "left", label: "Left" },
  { value: "right", label: "Right" },
  { value: "custom", label: "Custom" },
] as const;

/**
 * The mode becomes part of the icon's name, `top` giving `stroke-side-top`, so a new mode needs an
 * icon named to match. The menu's trigger and the fields for single sides build their names the
 * same way.
 */
const StrokeSideGlyph = (props: { side: SideMode }) => <Icon name={`stroke-side-${props.side}`} />;

/** The paints of a layer's outline, and how it is drawn with them. */
export function StrokeSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  const { Cache, Stroke } = world.components;
  // Read once, as the component is set up. A different selection therefore needs a new instance,
  // since the reads and edits below keep this id.
  const layer = firstOf(props.selection);
  const strokes = useDocumentValue((): readonly number[] => Cache.strokes[layer] ?? NO_STROKES);
  // The test ties the open editor to the present list: it fails for a stroke that has been deleted
  // or that belongs to another layer.
  const [open, setOpen] = useOpenEditor((stroke) => strokes().includes(stroke));
  const [header, setHeader] = createSignal<HTMLElement>();
  // The rows show the array reversed, with its last stroke on top, which is why moving up passes 1
  // and moving down passes -1. Strokes `[4, 7, 9]` read 9, 7, 4 from the top, and 4 goes up by a
  // step toward the end of the array.
  const move = (stroke: number, by: 1 | -1) => moveInStack(world, stroke, Stroke, by, "Reorder stroke");
  return (
    <>
      <PanelSection
        ref={setHeader}
        title="Stroke"
        actions={
          <TooltipIconButton icon="plus-add" label="Add stroke" onClick={() => addStroke(world, layer)} />
        }
      >
        <For each={strokes().toReversed()}>
          {(stroke) => (
            <FillRow
              nodeEid={layer}
              fillEid={stroke}
              onSelect={() => setOpen(stroke)}
              onRemove={() => deleteEntity(world, stroke)}
              onMoveUp={() => move(stroke, 1)}
              onMoveDown={() => move(stroke, -1)}
            />
          )}
        </For>
        <Show when={strokes().length}>
          <StrokeRows layer={layer} />
        </Show>
      </PanelSection>
      <FillEditorPanel
        nodeEid={layer}
        fillEid={open() ?? 0}
        open={open() !== null}
        anchorRef={header}
        tabs={["solid", "gradient"]}
        onClose={() => setOpen(null)}
      />
    </>
  );
}

function StrokeRows(props: { layer: number }) {
  const world = useWorld();
  const { Computed, StrokeStyle } = world.components;
  // Taking the id out of the props fixes it for the life of these rows.
  const { layer } = props;
  // Asked once and not tracked, unlike `hasPosition` below: the kind of the layer is taken as
  // settled while the rows are mounted.
  const isRectangle = isRectangleLayer(world, layer);
  const hasPosition = useDocumentValue(() => !isTextLayer(world, layer) && hasStrokeSides(world, layer));
  const align = useLiveField(StrokeStyle.align, layer, StrokeAlign.CENTER);
  const width = useLiveField(Computed.strokeWidth, layer, 1);
  /** As one text, so that it changes with them. */
  const shownSides = useDocumentValue(() => strokeSidesOf(world, layer)?.join(" "));
  // Turns the joined text back into numbers, `"2 0 2 0"` into `[2, 0, 2, 0]`. It stays undefined
  // for a layer without widths per side, which `weight` takes as the sign to use the single width.
  const sides = createMemo(() => shownSides()?.split(" ").map(Number));
  const isAnimated = useDocumentValue(() => findKeyframeTrack(world, layer, "stroke.width") !== null);
  // Sides can be equal right after custom was chosen, and the widths alone would not show that
  // choice. This flag hands it to `sideModeOf`; it is not stored in the document and goes when the
  // rows unmount.
  const [choseCustom, setChoseCustom] = createSignal(false);
  const mode = () => sideModeOf(sides(), choseCustom());
  // Outside custom mode the largest width speaks for the stroke, because sides that are switched
  // off would otherwise pull it down: `[4, 0, 0, 0]` shows 4. In custom mode the number appears if
  // all sides agree, so `[2, 2, 2, 2]` shows 2 and `[1, 2, 2, 2]` shows `MIXED`.
  const weight = () => {
    const weights = sides();
    if (!weights) return width();
    if (mode() !== "custom") return Math.max(...weights);
    return weights.every((side) => side === weights[0]) ? weights[0] : MIXED;
  };
  const [isSetting, setSetting] = createSignal(false);
  const [row, setRow] = createSignal<HTMLElement>();

  // Choosing the current mode again writes nothing. Otherwise the flag is set before the widths,
  // so that `mode` already knows the new choice when they change; every mode but custom clears it.
  const chooseMode = (next: SideMode) => {
    if (next === mode()) return;
    setChoseCustom(next === "custom");
    writeSideMode(world, layer, next);
  };

  // The weight field is bound to the `stroke.width` channel in mode `all`, where one number
  // describes the outline, or where a track for it exists already, so that its keys stay within
  // reach. The four fields of custom mode look up their width through `STROKE_SIDES`, because the
  // order in which they are laid out need not be the order of the stored widths.
  return (
    <>
      <Show when={hasPosition()}>
        <LabelledSelectRow
          label="Position"
          name="Stroke position"
          choices={POSITIONS}
          value={align()}
          placeholder="Center"
          onChange={(value) =>
            world.history.transaction("Stroke position", () =>
              setComponent(world, layer, StrokeStyle, { align: value }),
            )
          }
        />
      </Show>
      <LabelledRow label="Weight" ref={setRow}>
        <LayerField
          aria-label="Stroke weight"
          icon="stroke-weight"
          step={1}
          min={0}
          value={weight()}
          onNumber={(value) => writeStrokeWeight(world, layer, mode(), value)}
          layer={layer}
          channel={mode() === "all" || isAnimated() ? "stroke.width" : undefined}
        />
        <div class="flex">
          <Show when={isRectangle}>
            <DropdownMenu placement="bottom-end">
              <DropdownMenuTrigger
                as={TooltipIconButton}
                icon={`stroke-side-${mode()}`}
                label="Sides"
                aria-label="Stroke sides"
                variant={mode() === "all" ? undefined : "on"}
              />
              <DropdownMenuContent>
                <DropdownMenuRadioGroup value={mode()} onChange={(value) => chooseMode(value as SideMode)}>
                  <For each={SIDE_MODES}>
                    {(side) => (
                      <DropdownMenuRadioItem value={side.value} closeOnSelect>
                        <StrokeSideGlyph side={side.value} />
                        {side.label}
                      </DropdownMenuRadioItem>
                    )}
                  </For>
                </DropdownMenuRadioGroup>
              </DropdownMenuContent>
            </DropdownMenu>
          </Show>
          <TooltipIconButton
            icon="sliders-vertical"
            label="Stroke settings"
            aria-expanded={isSetting()}
            variant={isSetting() ? "on" : undefined}
            onClick={() => setSetting((open) => !open)}
          />
        </div>
        <StrokeSettings layer={layer} anchor={row} open={isSetting()} onClose={() => setSetting(false)} />
      </LabelledRow>
      <Show when={isRectangle && mode() === "custom"}>
        <LabelledRow label="">
          <div class="grid min-w-0 flex-1 grid-cols-2 gap-px overflow-hidden rounded-md *:rounded-none">
            <For each={["top", "bottom", "left", "right"] as const}>
              {(side) => (
                <LayerField
                  aria-label={`${side[0].toUpperCase()}${side.slice(1)} stroke width`}
                  icon={`stroke-side-${side}`}
                  step={1}
                  min={0}
                  value={sides()?.[STROKE_SIDES.indexOf(side)] ?? 0}
                  onNumber={(value) => writeStrokeSide(world, layer, side, value)}
                />
              )}
            </For>
          </div>
        </LabelledRow>
      </Show>
      <StrokeTrimRows layer={layer} />
    </>
  );
}
