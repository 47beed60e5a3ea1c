import { animatedValue } from "@canvas/edit/animated-value";
import type { PlacedRow } from "@canvas/edit/rows";
import { useLiveField, useLiveValue } from "@document/live";
import { hasStrengthKeyAt, keyAnimationStrength, toggleAnimationStrengthKey } from "@document/text-animator";
import { TEXT_ANIMATOR_PROGRESS } from "@document/world/animation";
import { entityExists, hasComponent, PaintKind } from "@document/world/core";
import { projectSignal } from "@ground/basics";
import {
  FillColorPicker,
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelContent,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  KeyButton,
  KeyframeToggle,
  NumberField,
} from "@ui/controls";
import { cn, Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { createSignal, onCleanup, Show } from "solid-js";
import { Portal } from "solid-js/web";
import { openSubItem, openTextAnimator, subItemLabel } from "../sub-items";
import { TrackRowFrame } from "./keyframe-track-row";
import { Expander } from "./layer-row";
import { INDENT, NAME_SHIFT, TONE_CLASSES, useRowHover, useRowTone, useWorld } from "./list-state";

/** A fill, stroke, shadow, effect or animation that has keyframes. */
export function SubItemRow(props: { placed: PlacedRow }) {
  const world = useWorld();
  // A row never becomes that of something else, but gets and loses tracks.
  const { eid } = props.placed.row;
  const tracks = () => props.placed.row.velkMergedTracks;
  const label = useLiveValue((current) => subItemLabel(current, eid), subItemLabel(world, eid));
  const isAnimator = hasComponent(world, eid, world.components.TextAnimator);
  const paint = useLiveField(world.components.Paint, eid, PaintKind.SOLID);
  const isSolid = () => !isAnimator && paint() === PaintKind.SOLID;
  /** A solid fill keys its colour; others have none, and key what they have keyframes of. */
  const keyedProperties = () =>
    isSolid() ? ["color"] : (tracks() ?? []).map((row) => world.components.KeyframeTrack.property[row.eid]);
  const open = () => openSubItem(world, eid);
  const openAnimator = () => isAnimator && openTextAnimator(world, eid);
  return (
    <Show
      when={tracks()}
      fallback={<PlainRow placed={props.placed} label={label()} onClick={open} onDblClick={openAnimator} />}
    >
      {(merged) => (
        <TrackRowFrame
          placed={props.placed}
          tracks={merged().map((row) => row.eid)}
          // A text that scales in from 120 % has come 0 % of its way there.
          label={isAnimator ? `${label()} progress` : label()}
          onClick={open}
          onDblClick={openAnimator}
          toggle={
            isAnimator ? (
              <AnimatorStrengthKeyToggle eid={eid} />
            ) : (
              <KeyframeToggle
                target={eid}
                property={keyedProperties()[0]}
                alsoProperties={keyedProperties().slice(1)}
                class="size-4"
              />
            )
          }
        >
          <Show when={isSolid()}>
            <FillAtPlayheadButton eid={eid} />
          </Show>
          <Show when={isAnimator}>
            <AnimatorStrengthField eid={eid} />
          </Show>
        </TrackRowFrame>
      )}
    </Show>
  );
}

function PlainRow(props: { placed: PlacedRow; label: string; onClick: () => void; onDblClick: () => void }) {
  const tone = useRowTone(() => props.placed);
  const hover = useRowHover(props.placed.row.eid);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what it opens is reached in the panels too
    // biome-ignore lint/a11y/useKeyWithClickEvents: what it opens is reached in the panels too
    <div
      data-layer-label
      class={cn("flex size-full items-center pr-2", NAME_SHIFT.block, TONE_CLASSES[tone()])}
      style={{ "padding-left": `${6 + props.placed.depth * INDENT}px` }}
      {...hover}
      onClick={() => props.onClick()}
      onDblClick={() => props.onDblClick()}
    >
      <span class="flex shrink-0 items-center" style={{ transform: NAME_SHIFT.name }}>
        <Expander row={() => props.placed} />
        <span class="whitespace-nowrap">{props.label}</span>
      </span>
    </div>
  );
}

/** The fill whose colours are open. One for the page. */
const [openFillPopover, setOpenFillPopover] = projectSignal<number | null>(null);

function FillAtPlayheadButton(props: { eid: number }) {
  const world = useWorld();
  const [anchor, setAnchor] = createSignal<HTMLElement>();
  const color = useLiveField(world.components.Computed.color, props.eid, 0xe0e0e0);
  const css = () => `#${color().toString(16).padStart(6, "0")}`;
  const isOpen = () => openFillPopover() === props.eid;
  onCleanup(() => {
    // The row may only be out of sight. Of a removed fill the colours must not open when it comes back.
    const isGone =
      !entityExists(world, props.eid) || hasComponent(world, props.eid, world.components.Deleted);
    if (isOpen() && isGone) setOpenFillPopover(null);
  });
  return (
    <span data-no-drag class="flex">
      <Tooltip>
        <TooltipTrigger
          ref={setAnchor}
          type="button"
          aria-label="Fill color"
          aria-expanded={isOpen()}
          class="size-4 rounded-xs border border-border-input"
          style={{ background: css() }}
          onClick={() => setOpenFillPopover(isOpen() ? null : props.eid)}
        />
        <TooltipContent>Fill color at the playhead</TooltipContent>
      </Tooltip>
      {/* Inside the list it would be cut off with the rows. */}
      <Portal>
        <FloatingPanel
          open={isOpen}
          anchorRef={anchor}
          above={() => anchor()?.closest("[data-timeline-layers-container]")}
        >
          <FloatingPanelHeader>
            <FloatingPanelTitle>Fill</FloatingPanelTitle>
            <FloatingPanelClose onClose={() => setOpenFillPopover(null)} />
          </FloatingPanelHeader>
          <FloatingPanelSeparator />
          <FloatingPanelContent>
            <FillColorPicker fillEid={props.eid} />
          </FloatingPanelContent>
        </FloatingPanel>
      </Portal>
    </span>
  );
}

function AnimatorStrengthField(props: { eid: number }) {
  const world = useWorld();
  // Out of its layer's time an animation rests wherever it was, and only its keyframes tell how strong it is.
  const percent = useLiveValue((current) => {
    const strength = animatedValue(current, props.eid, TEXT_ANIMATOR_PROGRESS)?.read() ?? 1;
    return Math.round(Math.min(1, Math.max(0, strength)) * 100);
  }, 100);
  return (
    <NumberField
      aria-label="Progress"
      title="How far the animation has come"
      autoSelect
      limitEvents
      skipEmpty
      value={percent()}
      unit="%"
      min={0}
      max={100}
      step={1}
      onNumber={(entered) => keyAnimationStrength(world, props.eid, entered / 100)}
    />
  );
}

function AnimatorStrengthKeyToggle(props: { eid: number }) {
  const world = useWorld();
  const isActive = useLiveValue((current) => hasStrengthKeyAt(current, props.eid), false);
  return (
    <KeyButton
      class="size-4"
      state={isActive() ? "active" : "keyed"}
      onToggle={() => toggleAnimationStrengthKey(world, props.eid)}
    />
  );
}
