/*
 * Shows the easing of the selected keyframes as a hold, a curve or a spring, and changes it. The
 * panel boils the selection down to the first keyframe's easing and a sign of whether the others
 * differ, and the controls show the part that fits. Easings travel as text: each part reads its
 * numbers out of the text and sends a change back through `onChange` as newly written text. The
 * parts keep no numbers of their own; the controls only remember the last easing of each kind
 * while they are mounted. They also work outside the panel, for a caller that leaves `mixed` out.
 */
import {
  copyEasing,
  type EasingText,
  easingForDisplay,
  readCopiedEasing,
  type SpringShape,
} from "@document/keyframes";
import { usePressStep } from "@editor/layers";
import {
  LabelledRow,
  NumberField,
  PanelSection,
  readNumbers,
  SegmentedToggle,
  StepperButtons,
  useDocumentValue,
  useEditorSelection,
  useWorld,
} from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { type Accessor, createComputed, createMemo, Match, Show, Switch } from "solid-js";
import { BezierHandlesEditor } from "./bezier-editor";
import { EasingPicker } from "./easing-picker";
import { EasingPreview } from "./easing-preview";
import {
  type CurveHandles,
  DEFAULT_SPRING,
  type EasingKind,
  easingKind,
  HOLD,
  nameOfCurve,
  nameOfSpring,
  readCurve,
  readSpring,
  readStepCount,
  setEasing,
  writeCurve,
  writeSpring,
  writeSteps,
} from "./easing-text";
import { toHundredths } from "./graph";
import { SPRING_DURATIONS, SpringCurveEditor } from "./spring-editor";
import { StepsEditor } from "./steps-editor";

/**
 * Hold has to stay first, because the compact controls drop it with `slice(1)`.
 */
const KINDS = [
  { value: "hold", label: "Hold" },
  { value: "curve", label: "Curve" },
  { value: "spring", label: "Spring" },
] as const;
/**
 * What a kind begins with when it is chosen before an easing of that kind has been seen by the
 * controls.
 */
const STARTS: Record<EasingKind, EasingText> = { hold: HOLD, curve: "", spring: writeSpring(DEFAULT_SPRING) };

/** How the selected keyframes go on to their next ones. */
export function InterpolationPanel() {
  const world = useWorld();
  const { selectedKeyframes } = useEditorSelection();
  const { Keyframe } = world.components;
  // Gives a keyframe's easing in the one form that the panel shows, compares and copies.
  const shown = (keyframe: number) => {
    const text = easingForDisplay(world, keyframe, Keyframe.easing[keyframe] ?? "");
    // Two ways to write the same must not look mixed.
    return text === "linear" ? "" : text;
  };
  // Follows the first selected keyframe only. In a mixed selection it is still that keyframe's
  // easing, and Copy takes it.
  const easing = useDocumentValue(() => {
    const [first] = selectedKeyframes();
    return first === undefined ? "" : shown(first);
  });
  /** The kind that keyframes of different easings share, or "various"; null when they are all eased alike. */
  const mixed = useDocumentValue(() => {
    // Sets drop duplicates, so an empty selection or one of equal easings leaves fewer than two
    // texts and counts as not mixed. Two springs that differ in bounce leave two texts but one
    // kind, which gives "spring"; a curve and a spring leave two kinds, which gives "various".
    const texts = new Set([...selectedKeyframes()].map(shown));
    if (texts.size < 2) return null;
    const kinds = new Set([...texts].map(easingKind));
    return kinds.size === 1 ? [...kinds][0] : "various";
  });
  // Reads the selection at the moment of the change, so a pick from the menu lands on what is
  // selected then.
  const write = (text: EasingText) => setEasing(world, selectedKeyframes(), text);
  return (
    <ContextMenu>
      <ContextMenuTrigger as="div">
        <PanelSection title="Easing">
          <EasingControls easing={easing} mixed={mixed} onChange={write} />
        </PanelSection>
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem onSelect={() => copyEasing(easing())}>Copy</ContextMenuItem>
        <ContextMenuItem
          disabled={readCopiedEasing() === null}
          onSelect={() => write(readCopiedEasing() ?? "")}
        >
          Paste
        </ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}

interface EasingControlsProps {
  /** As people read it. */
  easing: Accessor<EasingText>;
  /**
   * Gets the whole easing as text, never a single number of it.
   */
  onChange: (easing: EasingText) => void;
  /**
   * A caller whose easing is a single value leaves this out, which counts as not mixed.
   */
  mixed?: Accessor<EasingKind | "various" | null>;
  /** Without holds, and without the list of curves: it stands beside another one. */
  compact?: boolean;
}

/**
 * Puts the switch between kinds above the controls of the present kind. While easings are mixed no
 * numbers are shown, and only the list of named easings is offered, since a pick from it replaces
 * an easing whole.
 */
export function EasingControls(props: EasingControlsProps) {
  const mixed = () => props.mixed?.() ?? null;
  const kind = createMemo(() => easingKind(props.easing()));
  // A shared kind stays pressed even though the easings differ in their numbers; "various" leaves
  // the switch with nothing pressed.
  const pressed = () => mixed() ?? kind();
  /** What each kind was last, for whoever only looks at another one. */
  const last = { ...STARTS };
  // Runs once on creation and again with each change, so `last` holds the present easing before
  // another kind can be chosen. Mixed easings are kept out, because the first keyframe's text does
  // not speak for the rest. `last` is a plain object that only `choose` reads, so filling it
  // redraws nothing.
  createComputed(() => {
    if (!mixed()) last[kind()] = props.easing();
  });
  // Going from a curve to a spring and back brings the same curve again, out of `last`. The kind
  // already shown is ignored, or it would report a change that is none. Mixed easings are the
  // exception: choosing "Spring" for several different springs sends the last spring for all of
  // them.
  const choose = (next: EasingKind) => {
    if (mixed() || next !== kind()) props.onChange(last[next]);
  };
  return (
    <div class="flex flex-col gap-2" on:pointerdown={usePressStep("Set easing")}>
      <SegmentedToggle<EasingKind>
        label="Easing"
        class="flex-none"
        items={props.compact ? KINDS.slice(1) : KINDS}
        value={() => (pressed() === "various" ? null : (pressed() as EasingKind))}
        onChange={choose}
      />
      <Switch>
        <Match when={mixed()}>
          <div class="grid h-28 place-items-center rounded-md bg-input text-muted-foreground">Mixed</div>
          <PickerRow {...props} mode={mixed() === "spring" ? "spring" : "curve"} activeName={() => "Mixed"} />
        </Match>
        <Match when={kind() === "hold"}>
          <HoldControls {...props} />
        </Match>
        <Match when={kind() === "curve"}>
          <CurveControls {...props} />
        </Match>
        <Match when={kind() === "spring"}>
          <SpringControls {...props} />
        </Match>
      </Switch>
    </div>
  );
}

/** The list of named easings. It opens clear of the panel that the row stands in. */
function PickerRow(
  props: EasingControlsProps & { mode: "curve" | "spring"; activeName: () => string | undefined },
) {
  // Filled in when the row is created. The picker gets a function instead of the element, so that
  // it reads the variable only once it is set.
  let row!: HTMLDivElement;
  return (
    <LabelledRow
      label={props.mode === "spring" ? "Spring" : "Curve"}
      ref={(element: HTMLDivElement) => {
        row = element;
      }}
    >
      <EasingPicker
        mode={props.mode}
        anchor={() => row}
        activeName={props.activeName}
        current={() => readCurve(props.easing())}
        springCurrent={() => readSpring(props.easing())}
        onSelect={(curve) => props.onChange(writeCurve(curve))}
        onSelectSpring={(spring) => props.onChange(writeSpring(spring))}
      />
    </LabelledRow>
  );
}

function HoldControls(props: EasingControlsProps) {
  const steps = () => readStepCount(props.easing());
  // Counts below one are dropped without a report, so "Fewer steps" at 1 asks for 0 and nothing
  // happens. The field cuts fractions off first: 2.7 becomes 2, while 0.5 becomes 0 and is dropped
  // too. There is no upper limit here; only the handle in the graph stops at 20.
  const write = (count: number) => count >= 1 && props.onChange(writeSteps(count));
  return (
    <>
      <StepsEditor steps={steps()} onStepsChange={write} />
      <LabelledRow label="Steps">
        <NumberField
          aria-label="Steps"
          value={steps()}
          autoSelect
          limitEvents
          skipEmpty
          onNumber={(count) => write(Math.trunc(count))}
        />
        <StepperButtons
          decrementLabel="Fewer steps"
          incrementLabel="More steps"
          onDecrement={() => write(steps() - 1)}
          onIncrement={() => write(steps() + 1)}
        />
      </LabelledRow>
      <LabelledRow label="Preview">
        <EasingPreview easing={writeSteps(steps())} />
      </LabelledRow>
    </>
  );
}

function CurveControls(props: EasingControlsProps) {
  // The graph, the field and the name of the curve all read these handles, so a change made in one
  // of them shows in the others once the new text has come back through `easing`.
  const handles = createMemo(() => readCurve(props.easing()));
  const write = (next: CurveHandles) => props.onChange(writeCurve(next));
  const flip = () => {
    // Turns the curve half a circle about the middle of its square, so each handle becomes 1 minus
    // the other one. The curve 0.42, 0, 1, 1, which starts slowly, becomes 0, 0, 0.58, 1, which
    // ends slowly. All four numbers are read before writing, because the handles swap places.
    const { h1x, h1y, h2x, h2y } = handles();
    write({
      h1x: toThousandths(1 - h2x),
      h1y: toThousandths(1 - h2y),
      h2x: toThousandths(1 - h1x),
      h2y: toThousandths(1 - h1y),
    });
  };
  return (
    <>
      <BezierHandlesEditor handles={handles()} onChange={write} />
      <div class="flex items-center gap-1">
        <CurveField handles={handles()} onChange={write} />
        <TooltipIconButton icon="switch-flip" label="Flip curve" onClick={flip} />
      </div>
      <Show when={!props.compact}>
        <PickerRow {...props} mode="curve" activeName={() => nameOfCurve(handles())} />
      </Show>
    </>
  );
}

/**
 * Also takes away what floating point leaves behind in a difference such as 1 - 0.42.
 */
const toThousandths = (value: number) => Math.round(value * 1000) / 1000;
/**
 * For the times of the handles, which a cubic bezier easing allows only from 0 to 1. Values have
 * no such limit, as a curve may swing past its ends: typing 1.2, 1.56 for a handle gives 1, 1.56.
 */
const withinOne = (value: number) => toThousandths(Math.min(1, Math.max(0, value)));

/** The four numbers of a curve as one text. */
function CurveField(props: { handles: CurveHandles; onChange: (handles: CurveHandles) => void }) {
  let input!: HTMLInputElement;
  // Shows hundredths for easy reading, although the handles themselves may carry thousandths.
  const text = () => {
    const { h1x, h1y, h2x, h2y } = props.handles;
    return [h1x, h1y, h2x, h2y].map(toHundredths).join(", ");
  };
  // Takes the typed text over as four numbers, or leaves the curve alone when it can't be read as
  // such.
  const commit = () => {
    const numbers = readNumbers(input.value, 4);
    if (numbers) {
      const [x1, y1, x2, y2] = numbers as [number, number, number, number];
      props.onChange({
        h1x: withinOne(x1),
        h1y: toThousandths(y1),
        h2x: withinOne(x2),
        h2y: toThousandths(y2),
      });
    }
    // Needed after good and bad input alike. Unreadable text gives way to the present curve, and a
    // number that was clamped or rounded shows as it was taken. If the handles end up as they
    // were, no signal changes, and without this line the typed text would stay.
    input.value = text();
  };
  return (
    <div class="relative flex h-7 min-w-0 flex-1 items-center rounded-md bg-input transition-colors duration-leave hover:bg-input-hover hover:duration-0 has-[input:focus-visible]:outline has-[input:focus-visible]:-outline-offset-1 has-[input:focus-visible]:outline-ring">
      <Icon name="vector-path" class="pointer-events-none absolute left-0 text-muted-foreground" />
      <input
        ref={input}
        type="text"
        aria-label="Cubic bezier"
        autocomplete="off"
        spellcheck={false}
        value={text()}
        class="h-full w-full min-w-0 bg-transparent pr-2 pl-6 font-figures outline-none"
        onFocus={() => input.select()}
        onChange={commit}
        on:keydown={(event) => {
          // Keeps typing from reaching key listeners further up the page.
          event.stopPropagation();
          // The old text goes back before the blur below; the other way round, leaving the field
          // would commit the text that was meant to be dropped.
          if (event.key === "Escape") input.value = text();
          if (event.key === "Escape" || event.key === "Enter") input.blur();
        }}
      />
    </div>
  );
}

function SpringControls(props: EasingControlsProps) {
  const spring = createMemo(() => readSpring(props.easing()));
  // Takes only the number that changed and fills in the other from the present spring, since the
  // easing is written as a whole.
  const write = (change: Partial<SpringShape>) => {
    const { bounce, duration } = { ...spring(), ...change };
    // The graph and both fields come through here, so the limits hold for each of them. With a
    // bounce of 0.3, a change to a duration of 2500 writes 0.3 and 2000; a bounce of 0.456 is
    // written as 0.46.
    const { min, max } = SPRING_DURATIONS;
    props.onChange(
      writeSpring({
        bounce: toHundredths(Math.min(1, Math.max(0, bounce))),
        duration: Math.round(Math.min(max, Math.max(min, duration))),
      }),
    );
  };
  return (
    <>
      <SpringCurveEditor
        {...spring()}
        onBounceChange={(bounce) => write({ bounce })}
        onDurationChange={(duration) => write({ duration })}
      />
      <PickerRow {...props} mode="spring" activeName={() => nameOfSpring(spring())} />
      <LabelledRow label="Bounce">
        <NumberField
          aria-label="Bounce"
          value={spring().bounce}
          icon={<Icon name="vertical-knob-line" />}
          sliderEnabled
          autoSelect
          limitEvents
          skipEmpty
          step={0.01}
          min={0}
          max={1}
          onNumber={(bounce) => write({ bounce })}
        />
      </LabelledRow>
      <LabelledRow label="Duration">
        <NumberField
          aria-label="Duration"
          value={spring().duration}
          unit="ms"
          icon={<Icon name="duration" />}
          sliderEnabled
          autoSelect
          limitEvents
          skipEmpty
          step={10}
          {...SPRING_DURATIONS}
          onNumber={(duration) => write({ duration })}
        />
      </LabelledRow>
    </>
  );
}
