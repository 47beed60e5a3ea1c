/*
 * Builds the settings of a picture or film in a slot: crop, turn, look, colour and, for films, the
 * trim. The sections share one SlotEditing object, read the slot through its accessors and send
 * partial changes back through write or setLook, so none of them holds a copy of the values. Units
 * are converted at the fields, while the crop arithmetic is left to crop-values. Sliders and
 * colour fields also report the start and end of a drag. Editing a time of the trim asks for a
 * matching second of the film to be shown.
 */
import { assetsRevision } from "@document/sources";
import { formatPercent } from "@ground/basics";
import { svgTintOf } from "@picture/media/shown";
import type { SlotCrop } from "@picture/paint";
import { normalizeSlotTint } from "@templates/slots/edits";
import { buildSlotTrim, velkTrimLeavesFrozen } from "@templates/slots/timing";
import {
  ColorField,
  JoinedFields,
  LabelledRow,
  LabelledSelectRow,
  NumberField,
  PanelSection,
  SegmentedToggle,
  SliderField,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import { createResource, For, type JSX, Show } from "solid-js";
import {
  CROP_ASPECTS,
  fitMode,
  fitScale,
  positionOf,
  withAspect,
  withFitMode,
  withPosition,
  withScale,
} from "./crop-values";
import type { SlotEditing } from "./slot-editing";
import { FieldHelpTip, ResetButton, SegmentButton } from "./small-controls";

/** All settings of the picture or film in a slot. */
export function SlotSections(props: { editing: SlotEditing }) {
  // The trim can't be laid out without the film's length, so a video whose duration is absent or 0
  // gets no trim section.
  return (
    <>
      <CropSection editing={props.editing} />
      <SlotLookSliders editing={props.editing} />
      <ColourSection editing={props.editing} />
      <Show when={props.editing.asset().type === "VIDEO" && props.editing.asset().duration}>
        {(duration) => <TrimSection editing={props.editing} filmSec={duration()} />}
      </Show>
    </>
  );
}

/**
 * Aspect and ratio are offered only where the slot has no shape, and scale, position and
 * background only while frame() gives a crop. A ratio side is rounded and kept at 1 or more, so
 * 0.4 becomes 1. Scale is shown as a percentage with one decimal: 0.3333 reads 33.3, and an
 * entered 50 is passed on as 0.5. With no background set, the field shows black for a shape, and
 * otherwise white under the name "None".
 */
function CropSection(props: { editing: SlotEditing }) {
  // These are accessors, so taking them out of props once still gives current values later. A
  // different editing object would not be noticed, though, so the section has to be created anew
  // for one.
  const { slot, shape, frame, sides, write, setLook, dragStart, dragEnd } = props.editing;
  // With a shape, any crop at all counts as changed, because reset then clears it to null. Without
  // one, only scale and pan count: choosing another aspect doesn't enable the reset, and no crop
  // is unchanged.
  const isChanged = () => {
    const { crop } = slot();
    if (shape() || !crop) return crop !== null;
    return crop.scale !== 1 || crop.panX !== undefined || crop.panY !== undefined;
  };
  // Keeps aspect and ratio where there is no shape: a custom 4 by 3 crop at scale 2 goes back to 4
  // by 3 at scale 1 without a pan. The assertion on crop holds because isChanged disables the
  // button when there is none.
  const reset = () =>
    write({ crop: shape() ? null : { ...slot().crop!, scale: 1, panX: undefined, panY: undefined } });
  const field = { autoSelect: true, limitEvents: true, skipEmpty: true, sliderEnabled: true } as const;
  return (
    <PanelSection
      title="Crop"
      actions={<ResetButton label="Reset crop" disabled={!isChanged()} onReset={reset} />}
    >
      <Show when={!shape()}>
        <LabelledSelectRow
          label="Aspect"
          choices={CROP_ASPECTS}
          value={slot().crop?.aspect ?? "original"}
          onChange={(aspect) => write({ crop: withAspect(slot().crop, aspect) })}
        />
        <Show when={slot().crop?.aspect === "custom" && slot().crop}>
          {(crop) => (
            <LabelledRow label="Ratio">
              <JoinedFields>
                <For each={["cropW", "cropH"] as const}>
                  {(side) => (
                    <NumberField
                      {...field}
                      aria-label={side === "cropW" ? "Ratio width" : "Ratio height"}
                      icon={<Icon name={side === "cropW" ? "prop-width" : "prop-height"} />}
                      min={1}
                      step={1}
                      value={crop()[side] ?? 1}
                      onNumber={(value) =>
                        write({ crop: { ...crop(), [side]: Math.max(1, Math.round(value)) } })
                      }
                    />
                  )}
                </For>
              </JoinedFields>
            </LabelledRow>
          )}
        </Show>
      </Show>
      <Show when={frame()}>
        {(crop) => (
          <>
            <SlotFitFillToggle editing={props.editing} crop={crop()} />
            <LabelledRow label="Scale">
              <NumberField
                {...field}
                aria-label="Scale"
                icon={<Icon name="scale-size" />}
                unit="%"
                step={1}
                typedStep={0.1}
                value={Math.round(crop().scale * 1000) / 10}
                onNumber={(value) => write({ crop: withScale(crop(), sides(), value / 100) })}
              />
            </LabelledRow>
            <LabelledRow label="Position">
              <JoinedFields>
                <For each={["x", "y"] as const}>
                  {(axis) => (
                    <NumberField
                      {...field}
                      aria-label={`Position ${axis.toUpperCase()}`}
                      icon={<Icon name={axis === "x" ? "prop-x-position" : "prop-y-position"} />}
                      step={1}
                      value={Math.round(positionOf(crop(), sides(), shape())[axis])}
                      onNumber={(value) =>
                        write({ crop: withPosition(crop(), sides(), { [axis]: value }, shape()) })
                      }
                    />
                  )}
                </For>
              </JoinedFields>
            </LabelledRow>
            <ColorField
              label="Background"
              value={slot().look?.gap ?? (shape() ? "#000000" : "#ffffff")}
              name={slot().look?.gap || shape() ? undefined : "None"}
              onChange={(gap) => setLook({ gap })}
              onDragStart={dragStart}
              onDragEnd={dragEnd}
            />
          </>
        )}
      </Show>
      <SlotRotateFlipButtons editing={props.editing} />
    </PanelSection>
  );
}

/** Whether a picture fills its frame or shows whole in it. */
function SlotFitFillToggle(props: { editing: SlotEditing; crop: SlotCrop }) {
  // The mode isn't stored. It is worked out from the crop by fitMode, so editing the scale can
  // also move this toggle. Fit is disabled when its scale is about 1: at 0.995 the difference is
  // 0.005 and the choice is off, at 0.9 it is available.
  const { sides, write } = props.editing;
  return (
    <LabelledRow label="Frame">
      <SegmentedToggle
        label="Frame"
        items={() => [
          {
            value: "fit" as const,
            label: "Fit",
            disabled: Math.abs(fitScale(props.crop, sides()) - 1) <= 0.01,
          },
          { value: "fill" as const, label: "Fill" },
        ]}
        value={() => fitMode(props.crop, sides())}
        onChange={(mode) => write({ crop: withFitMode(props.crop, mode, sides()) })}
      />
    </LabelledRow>
  );
}

function SlotRotateFlipButtons(props: { editing: SlotEditing }) {
  // An absent flip counts as not pressed, and its negation is true, so the first press flips and
  // the second sets false. Rotate has no pressed state, as each press simply turns once more.
  const { slot, setLook, turn } = props.editing;
  return (
    <LabelledRow label="Turn">
      <JoinedFields>
        <SegmentButton icon="rotate-90" label="Rotate" onClick={turn} />
        <SegmentButton
          icon="flip-horizontal"
          label="Flip horizontal"
          pressed={slot().look?.flipH === true}
          onClick={() => setLook({ flipH: !slot().look?.flipH })}
        />
        <SegmentButton
          icon="flip-vertical"
          label="Flip vertical"
          pressed={slot().look?.flipV === true}
          onClick={() => setLook({ flipV: !slot().look?.flipV })}
        />
      </JoinedFields>
    </LabelledRow>
  );
}

/**
 * The numbers here are percentages, while the look holds fractions: an opacity of 0.4 shows as 40,
 * and a saturation slider at 150 gives 1.5. Each key is also the property name in the look. A
 * further entry needs its key added to the reset in SlotLookSliders too, which names them by hand.
 */
const LOOKS = [
  { key: "opacity", label: "Opacity", most: 100, neutral: 100 },
  { key: "saturation", label: "Saturation", most: 200, neutral: 100 },
  { key: "grain", label: "Grain", most: 100, neutral: 0 },
] as const;

function SlotLookSliders(props: { editing: SlotEditing }) {
  // A value that isn't set shows at its neutral place. The reset therefore writes undefined, not
  // the neutral number: its button asks whether a key is set, not whether the value differs from
  // neutral.
  const { slot, setLook, dragStart, dragEnd } = props.editing;
  return (
    <PanelSection
      title="Look"
      actions={
        <ResetButton
          label="Reset look"
          disabled={LOOKS.every(({ key }) => slot().look?.[key] === undefined)}
          onReset={() => setLook({ opacity: undefined, saturation: undefined, grain: undefined })}
        />
      }
    >
      <For each={LOOKS}>
        {({ key, label, most, neutral }) => (
          <LabelledRow label={label}>
            <SliderField
              label={label}
              value={Math.round((slot().look?.[key] ?? neutral / 100) * 100)}
              max={most}
              format={formatPercent}
              resetTo={neutral}
              onChange={(value) => setLook({ [key]: value / 100 })}
              onDragStart={dragStart}
              onDragEnd={dragEnd}
            />
          </LabelledRow>
        )}
      </For>
    </PanelSection>
  );
}

/** Drawings in one colour can have another. */
function ColourSection(props: { editing: SlotEditing }) {
  const world = useWorld();
  const { asset, slot, write, dragStart, dragEnd } = props.editing;
  // Reads the drawing's own colour. The source makes a new object whenever the asset or the assets
  // revision changes, so a new revision causes another read even if the asset is the same.
  const [drawn] = createResource(
    () => ({ asset: asset(), revision: assetsRevision(world) }),
    (source) => svgTintOf(source.asset),
    // Without one, the whole editor would wait for it.
    { initialValue: null },
  );
  // latest keeps the previous answer while a new read runs, so the section doesn't vanish in
  // between. A drawing that is shown but no longer tintable keeps the section as long as it has a
  // tint, which leaves a way to reset it. The last operand hands the callback the whole answer
  // instead of a boolean.
  return (
    <Show when={(drawn.latest?.tintable || (drawn.latest?.isShown && slot().tint)) && drawn.latest}>
      {(tint) => (
        <PanelSection
          title="Color"
          actions={
            <ResetButton label="Reset color" disabled={!slot().tint} onReset={() => write({ tint: null })} />
          }
        >
          <ColorField
            label="Fill"
            value={slot().tint?.color ?? tint().color}
            onChange={(color) => write({ tint: normalizeSlotTint({ color }) })}
            onDragStart={dragStart}
            onDragEnd={dragEnd}
          />
        </PanelSection>
      )}
    </Show>
  );
}

/** The last picture of a film lies just before its end. */
const LAST_PICTURE_S = 0.033;
/**
 * For display only: 2.345 shows as 2.3, and the stored time keeps its decimals.
 */
const toTenths = (seconds: number) => Math.round(seconds * 10) / 10;

function TrimSection(props: { editing: SlotEditing; filmSec: number }) {
  const { slot, write, loopSec, showSecond } = props.editing;
  // Without a trim the fields show the whole film: In at 0, Out at its length, Start at 0.
  const trim = () => slot().trim ?? {};
  // Lays one changed time over the stored ones, fills the gaps and lets buildSlotTrim make the
  // result. For an untrimmed film of 10 seconds, In at 2 passes 2, 10 and 0. Segments are not
  // carried over, but the fields are hidden while a trim has them.
  const set = (change: { in?: number; out?: number; startAt?: number }) => {
    const { in: from = 0, out = props.filmSec, startAt = 0 } = { ...trim(), ...change };
    const next = buildSlotTrim(from, out, startAt, props.filmSec, loopSec());
    write({ trim: next });
    // A change of Out shows the end of the loop, other changes show its beginning. Out at 5 shows
    // second 4.967. In a range shorter than that margin the result would lie before the start, so
    // it is held at the first second.
    const first = next?.in ?? 0;
    showSecond(
      change.out === undefined ? first : Math.max(first, (next?.out ?? props.filmSec) - LAST_PICTURE_S),
    );
  };
  // The name becomes the key of the change, so it must be one that set takes: Out at 4 calls set
  // with out: 4.
  const field = (name: "in" | "out" | "startAt", label: string, value: number, icon?: JSX.Element) => (
    <NumberField
      aria-label={label}
      icon={icon}
      unit="s"
      min={0}
      step={0.1}
      value={toTenths(value)}
      autoSelect
      limitEvents
      skipEmpty
      sliderEnabled
      onNumber={(next) => set({ [name]: next })}
    />
  );
  // A trim made of several segments can't be shown as one range, so a note replaces the fields.
  // Reset writes null, which brings them back at the film's full length.
  return (
    <PanelSection
      title="Trim"
      actions={
        <ResetButton label="Reset trim" disabled={!slot().trim} onReset={() => write({ trim: null })} />
      }
    >
      <Show
        when={!trim().segments}
        fallback={
          <p class="text-muted-foreground">
            This clip is cut into {trim().segments?.length} parts. Reset the trim to loop one part of it.
          </p>
        }
      >
        <LabelledRow
          label={
            <span class="flex items-center gap-1">
              Loop
              <FieldHelpTip text="Which part of the clip loops. In and Out are seconds of the clip; the full range means the whole clip plays. Drag In / Out to scrub." />
            </span>
          }
        >
          <JoinedFields>
            {field("in", "In", trim().in ?? 0, "In")}
            {field("out", "Out", trim().out ?? props.filmSec, "Out")}
          </JoinedFields>
        </LabelledRow>
        <LabelledRow
          label={
            <span class="flex items-center gap-1">
              Start at
              <FieldHelpTip
                text={`Holds a still, then plays from this second of the animation. 0 = plays right away. The animation is ${loopSec().toFixed(1)}s.`}
              />
            </span>
          }
        >
          {field("startAt", "Start at", trim().startAt ?? 0)}
        </LabelledRow>
        <Show when={velkTrimLeavesFrozen(slot().trim, loopSec())}>
          <p class="text-warning">
            Start ({trim().startAt?.toFixed(1)}s) reaches the animation’s end ({loopSec().toFixed(1)}s): the
            clip stays frozen. Lower it to play.
          </p>
        </Show>
      </Show>
    </PanelSection>
  );
}
