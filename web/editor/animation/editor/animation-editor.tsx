/*
 * Edits one animation: its type, what its motion needs, its direction, stagger, timing and easing.
 * The header applies presets, and the rows below appear or vanish with the settings read through
 * `useAnimation`. Delay, duration and easing are read from the document for display and written
 * straight back to it. The easing is treated as one value for the whole animation, read from its
 * first keyframe and written to all of them. Changing the direction rewrites it, so the order of
 * reading and writing matters there.
 */
import { easingForDisplay } from "@document/keyframes";
import {
  animationName,
  applyTextAnimationPreset,
  BASIC_TEXT_PRESETS,
  readAnimationTiming,
  setAnimationDelay,
  setAnimationDuration,
  setTextAnimationPhase,
  sortedKeyframesOf,
} from "@document/text-animator";
import { CounterStyle, TextAnimatorBasis, TextMotion } from "@document/world/core";
import {
  FloatingPanelClose,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  LabelledRow,
  NumberField,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  ChoiceSelect,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { EasingPicker } from "../easing/easing-picker";
import {
  easingKind,
  nameOfCurve,
  nameOfSpring,
  readCurve,
  readSpring,
  setEasing,
  writeCurve,
  writeSpring,
} from "../easing/easing-text";
import { EasingControls } from "../easing/interpolation-panel";
import { MotionSettings } from "./motion-settings";
import { TransformProperties } from "./transform-properties";
import { EachUnit, MoreSettings, OptionsRow, StaggerRows, showsMoreSettings } from "./unit-settings";
import { type AnimationEditing, useAnimation } from "./use-animation";

/**
 * Stands outside the components, so the curve editor stays open or shut when another animation is
 * opened, and all editors share it.
 */
const [showsCurve, setShowsCurve] = createSignal(false);

const PHASES = [
  { value: "in", label: "In" },
  { value: "out", label: "Out" },
] as const;

/** Edits one animation of a layer; it stands in a floating panel. */
export function AnimationEditor(props: {
  animation: number;
  isText: boolean;
  onClose: () => void;
  onPresets: () => void;
}) {
  // The animation is read once, on creation; the editor has to be mounted anew to turn to another
  // one.
  const editing = useAnimation(props.animation);
  const { settings, channels } = editing;
  // Whether the row for the units of a text applies. Scrambles and counters go without it, and so
  // does a layer that is not text.
  const hasUnits = () =>
    props.isText && settings().motion !== TextMotion.SCRAMBLE && settings().motion !== TextMotion.COUNTER;
  // A counter is staggered only when it rolls, a scramble in any case, and other motions unless
  // they move the layer as one. Where the row for units is shown as well, the stagger rows wait
  // until more settings are asked for; a scramble has no such row and shows them at once.
  const hasStagger = () => {
    const { motion, style, basis } = settings();
    if (motion === TextMotion.COUNTER) return style === CounterStyle.ROLL;
    return motion === TextMotion.SCRAMBLE || basis !== TextAnimatorBasis.LAYER;
  };
  // The easing picker in the timing rows further down is anchored to this row, hence the element
  // is kept here and handed on as a function.
  let direction!: HTMLDivElement;
  return (
    <>
      <EditorHeader {...props} />
      <FloatingPanelSeparator />
      <div class="min-h-0 overflow-y-auto">
        <div class="flex flex-col gap-2 py-3 pr-2 pl-3">
          <MotionSettings editing={editing} />
          <LabelledRow
            label="Direction"
            ref={(element: HTMLDivElement) => {
              direction = element;
            }}
          >
            <DirectionSelect editing={editing} />
            <Show when={!hasUnits() && channels()}>
              <MoreSettings editing={editing} />
            </Show>
          </LabelledRow>
          <Show when={hasUnits()}>
            <EachUnit editing={editing} />
          </Show>
          <Show when={hasStagger() && (!hasUnits() || showsMoreSettings())}>
            <StaggerRows editing={editing} />
          </Show>
          <Show when={channels() && showsMoreSettings()}>
            <OptionsRow editing={editing} isText={props.isText} />
          </Show>
          <TimingRows editing={editing} anchor={() => direction} />
        </div>
        <Show when={channels()}>
          <TransformProperties editing={editing} isText={props.isText} />
        </Show>
      </div>
    </>
  );
}

function EditorHeader(props: {
  animation: number;
  isText: boolean;
  onClose: () => void;
  onPresets: () => void;
}) {
  const world = useWorld();
  const name = useDocumentValue(() => animationName(world, props.animation));
  // A layer that is not text gets only the presets that move it whole, as it has no characters or
  // words to animate one by one.
  const offered = BASIC_TEXT_PRESETS.filter(({ basis }) => props.isText || basis === TextAnimatorBasis.LAYER);
  return (
    <FloatingPanelHeader>
      <DropdownMenu>
        <DropdownMenuTrigger
          as={Button}
          variant="ghost"
          aria-label="Animation type"
          class="-ml-2 min-w-0 shrink pr-0 pl-2 font-medium text-base"
        >
          <FloatingPanelTitle class="flex-initial">{name()}</FloatingPanelTitle>
          <Icon name="chevron-down" class="text-muted-foreground" />
        </DropdownMenuTrigger>
        <DropdownMenuContent>
          <For each={offered}>
            {(preset) => (
              <DropdownMenuItem onSelect={() => applyTextAnimationPreset(world, props.animation, preset)}>
                {preset.label}
              </DropdownMenuItem>
            )}
          </For>
          <DropdownMenuSeparator />
          <DropdownMenuItem onSelect={() => props.onPresets()}>Presets…</DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <span class="flex-1" />
      <FloatingPanelClose onClose={props.onClose} />
    </FloatingPanelHeader>
  );
}

/** The easing that all keyframes of an animation share, as people read it. */
function useEasing(animation: number) {
  const world = useWorld();
  const { Keyframe } = world.components;
  // Reads the first keyframe for all of them, which holds as long as easings are written through
  // `write`. An animation without keyframes gives an empty text.
  const read = () => {
    const [first] = sortedKeyframesOf(world, animation);
    return first === undefined ? "" : easingForDisplay(world, first, Keyframe.easing[first] ?? "");
  };
  // `easing` is for display and follows the document; `read` fetches the text at the moment of the
  // call, for use inside a change.
  return {
    read,
    easing: useDocumentValue(read),
    // Looks the keyframes up again with each call, so it reaches those that the animation has by
    // then.
    write: (text: string) => setEasing(world, sortedKeyframesOf(world, animation), text),
  };
}

function DirectionSelect(props: { editing: AnimationEditing }) {
  const world = useWorld();
  const { animation, phase } = props.editing;
  const { read, write } = useEasing(animation);
  const turn = (next: "in" | "out") => {
    // Has to be read before the phase changes. The displayed text depends on how the phase stores
    // it, so reading afterwards would give the mirrored curve and write that back.
    const easing = read();
    // Puts the new phase and the rewritten easing into one undo step; undoing only one of them
    // would leave the curve mirrored.
    world.history.transaction(`Animation ${next}`, () => {
      setTextAnimationPhase(world, animation, next);
      // Exits store the curve mirrored; the person goes on seeing the same one.
      if (easing) write(easing);
    });
  };
  return <ChoiceSelect label="Direction" value={phase()} choices={PHASES} onChange={turn} />;
}

/**
 * Rounds to hundredths of a second for the field, without trailing zeros: 0.3333 gives "0.33" and
 * 0.5 gives "0.5". A missing timing reads as "0".
 */
const toText = (seconds: number | undefined) => String(Math.round((seconds ?? 0) * 100) / 100);

function TimingRows(props: { editing: AnimationEditing; anchor: () => HTMLElement }) {
  const world = useWorld();
  const { animation } = props.editing;
  const delay = useDocumentValue(() => toText(readAnimationTiming(world, animation)?.delay));
  const duration = useDocumentValue(() => toText(readAnimationTiming(world, animation)?.time));
  // One frame in seconds, used as the step of both fields and as the shortest duration. At 25
  // frames per second that is 0.04. A frame rate below 1 counts as 1, which avoids dividing by
  // zero.
  const frame = () => 1 / Math.max(1, world.frameRate);
  const { easing, write } = useEasing(animation);
  // Decides which list the picker opens and which reader the name goes through.
  const isSpring = () => easingKind(easing()) === "spring";
  const nameOfEasing = () => {
    // Springs are settled first, because the lines after this one take the text to be a curve.
    if (isSpring()) return nameOfSpring(readSpring(easing()));
    return !easing() || easing() === "linear" ? "Linear" : nameOfCurve(readCurve(easing()));
  };
  return (
    <>
      <LabelledRow label="Delay">
        <NumberField
          aria-label="Delay"
          value={delay()}
          unit="s"
          step={frame()}
          min={0}
          autoSelect
          limitEvents
          skipEmpty
          onNumber={(seconds) => setAnimationDelay(world, animation, seconds)}
        />
      </LabelledRow>
      <LabelledRow label="Duration">
        <NumberField
          aria-label="Duration"
          value={duration()}
          unit="s"
          step={frame()}
          min={frame()}
          autoSelect
          limitEvents
          skipEmpty
          onNumber={(seconds) => setAnimationDuration(world, animation, seconds)}
        />
      </LabelledRow>
      <LabelledRow label="Easing">
        <EasingPicker
          mode={isSpring() ? "spring" : "curve"}
          anchor={props.anchor}
          current={() => readCurve(easing())}
          springCurrent={() => readSpring(easing())}
          activeName={nameOfEasing}
          onSelect={(curve) => write(writeCurve(curve))}
          onSelectSpring={(spring) => write(writeSpring(spring))}
        />
        <TooltipIconButton
          icon="easing-curve"
          label={showsCurve() ? "Hide easing curve editor" : "Show easing curve editor"}
          aria-label="Easing curve editor"
          pressed={showsCurve()}
          onClick={() => setShowsCurve((shown) => !shown)}
        />
      </LabelledRow>
      <Show when={showsCurve()}>
        <EasingControls compact easing={easing} onChange={write} />
      </Show>
    </>
  );
}
