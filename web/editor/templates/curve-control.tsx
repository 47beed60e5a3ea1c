/*
 * Edits one easing parameter of a template, either as a Bézier curve or as a spring. A memo reads
 * the stored easing, and every edit goes back through one setter that replaces the whole value
 * under the key. Nothing stores the kind separately: an easing with a `spring` is a spring, one
 * without is an ease. A curve picked by name is stored at once, while the drawn handles glide over
 * to it for a short time and the number fields already show the new values.
 */
import { copyEasing, readCopiedEasing, SPRING_PRESETS, type SpringShape } from "@document/keyframes";
import { type BezierEasing, EASE_LINEAR } from "@templates/draw/easing";
import type { CurveControl } from "@templates/registry/controls";
import { JoinedFields, LabelledRow, NumberField, type NumberFieldProps, SegmentedToggle } from "@ui/controls";
import { ContextMenu, ContextMenuContent, ContextMenuItem, ContextMenuTrigger } from "@ui/kit";
import { createMemo, createSignal, For, onCleanup, Show } from "solid-js";
import {
  BezierHandlesEditor,
  type CurveHandles,
  EasingPicker,
  easingKind,
  nameOfCurve,
  nameOfSpring,
  readCurve,
  readSpring,
  SpringCurveEditor,
  writeCurve,
  writeSpring,
} from "../animation";
import { usePressStep } from "../layers";
import { EDIT_LABEL, type EditedTemplate } from "./edited-template";

const KINDS = [
  { value: "ease", label: "Ease" },
  { value: "spring", label: "Spring" },
] as const;

/**
 * The x values stay within 0 and 1 because x is the time of the easing and must not run backwards.
 * The y values may leave that range by half, so that a curve can swing past its start or end.
 */
const HANDLE_FIELDS = [
  { key: "h1x", label: "Handle 1 x", min: 0, max: 1 },
  { key: "h1y", label: "Handle 1 y", min: -0.5, max: 1.5 },
  { key: "h2x", label: "Handle 2 x", min: 0, max: 1 },
  { key: "h2y", label: "Handle 2 y", min: -0.5, max: 1.5 },
] as const;

/** How the cards of a template move: through a curve, or as on a spring. */
export function renderCurveParamControl({ key, label }: CurveControl, edited: EditedTemplate) {
  const easing = createMemo(() => (edited.params()[key] as BezierEasing | undefined) ?? EASE_LINEAR);
  // Builds a new easing with its ends fixed at (0, 0) and (1, 1). Only the four handles are taken
  // from the first argument, so a spring that `easing()` still carries is dropped unless it is
  // passed as the second one. That is how `set(easing())` turns a spring back into an ease.
  const set = ({ h1x, h1y, h2x, h2y }: CurveHandles, spring?: SpringShape) => {
    // Only these two numbers are stored, whatever else the given object carries.
    const { bounce, duration } = spring ?? {};
    const handles = { sx: 0, sy: 0, h1x, h1y, h2x, h2y, ex: 1, ey: 1 };
    edited.applyTemplateParams({
      [key]: spring ? { ...handles, spring: { bounce, duration } } : handles,
    });
  };
  // The handles stay for when the person comes back from the spring.
  const setSpring = (change: Partial<SpringShape>) =>
    set(easing(), { ...SPRING_PRESETS[0], ...easing().spring, ...change });
  const kind = () => (easing().spring ? "spring" : "ease");
  const paste = () => {
    const text = readCopiedEasing() ?? "";
    // A copied spring brings no handles along, so the present ones are kept. A copied curve
    // replaces the handles and takes a spring away.
    if (easingKind(text) === "spring") set(easing(), readSpring(text));
    else set(readCurve(text));
  };
  return (
    <ContextMenu>
      <ContextMenuTrigger as="div" class="flex flex-col gap-2" on:pointerdown={usePressStep(EDIT_LABEL)}>
        <SegmentedToggle
          label={label}
          class="flex-none"
          items={KINDS}
          value={kind}
          onChange={(next) => {
            if (next === kind()) return;
            // No change is needed here: an ease has no spring to keep, so the first preset
            // supplies both bounce and duration.
            if (next === "spring") setSpring({});
            else set(easing());
          }}
        />
        <Show when={easing().spring} fallback={<BezierHandleFields handles={easing()} onChange={set} />}>
          {(spring) => <SpringFields spring={spring()} handles={easing()} onChange={setSpring} />}
        </Show>
      </ContextMenuTrigger>
      <ContextMenuContent>
        <ContextMenuItem
          onSelect={() => {
            // The spring is asked for first, since an easing with a spring has handles as well.
            const { spring } = easing();
            copyEasing(spring ? writeSpring(spring) : writeCurve(easing()));
          }}
        >
          Copy
        </ContextMenuItem>
        <ContextMenuItem disabled={readCopiedEasing() === null} onSelect={paste}>
          Paste
        </ContextMenuItem>
      </ContextMenuContent>
    </ContextMenu>
  );
}

/**
 * One step serves both the field and scrubbing. `typedStep` may differ: the settle time scrubs by
 * 5 but is typed by 1.
 */
function ScrubNumberField(
  props: Pick<NumberFieldProps, "value" | "min" | "max" | "typedStep" | "onNumber"> & {
    label: string;
    step: number;
  },
) {
  return (
    <NumberField
      aria-label={props.label}
      title={`${props.label} — ⌥ drag to scrub`}
      value={props.value}
      min={props.min}
      max={props.max}
      step={props.step}
      scrubStep={props.step}
      typedStep={props.typedStep}
      limitEvents
      autoSelect
      skipEmpty
      inputClassName="px-0 text-center"
      onNumber={props.onNumber}
    />
  );
}

function BezierHandleFields(props: { handles: CurveHandles; onChange: (handles: CurveHandles) => void }) {
  // Only the drawn curve follows the glide. The fields and the picker read the real handles.
  const glide = useGlide(() => props.handles);
  return (
    <>
      <BezierHandlesEditor handles={glide.shown()} onChange={props.onChange} />
      <JoinedFields class="flex-none">
        <For each={HANDLE_FIELDS}>
          {(field) => (
            <ScrubNumberField
              {...field}
              value={props.handles[field.key].toFixed(2)}
              step={0.01}
              onNumber={(value) => props.onChange({ ...props.handles, [field.key]: value })}
            />
          )}
        </For>
      </JoinedFields>
      <LabelledRow label="Easing">
        <EasingPicker
          activeName={() => nameOfCurve(props.handles)}
          current={() => props.handles}
          onSelect={(curve) => {
            // Must run before the change, because it copies the handles that show now. Afterwards
            // they would already be the new ones and nothing would move.
            glide.start();
            props.onChange(curve);
          }}
        />
      </LabelledRow>
    </>
  );
}

/**
 * Each control reports only the number it changes. The parent lays it over the stored spring, so a
 * new bounce keeps the duration.
 */
function SpringFields(props: {
  spring: SpringShape;
  handles: CurveHandles;
  onChange: (change: Partial<SpringShape>) => void;
}) {
  return (
    <>
      <SpringCurveEditor
        {...props.spring}
        onBounceChange={(bounce) => props.onChange({ bounce })}
        onDurationChange={(duration) => props.onChange({ duration })}
      />
      <JoinedFields class="flex-none">
        <ScrubNumberField
          label="Bounce"
          value={props.spring.bounce.toFixed(2)}
          min={0}
          max={1}
          step={0.01}
          onNumber={(bounce) => props.onChange({ bounce })}
        />
        <ScrubNumberField
          label="Settle (ms)"
          value={props.spring.duration}
          min={10}
          max={2000}
          step={5}
          typedStep={1}
          onNumber={(duration) => props.onChange({ duration })}
        />
      </JoinedFields>
      <LabelledRow label="Spring">
        <EasingPicker
          mode="spring"
          activeName={() => nameOfSpring(props.spring)}
          current={() => props.handles}
          springCurrent={() => props.spring}
          onSelect={() => {}}
          onSelectSpring={props.onChange}
        />
      </LabelledRow>
    </>
  );
}

const GLIDE_MS = 220;

/** Leads the handles of one curve over to those of another. Gives back what ends it early. */
function tweenBezierHandles(
  from: CurveHandles,
  to: () => CurveHandles,
  onFrame: (between: CurveHandles) => void,
  onDone: () => void,
): () => void {
  const started = performance.now();
  let frame = requestAnimationFrame(function next(now) {
    // The time of a frame can lie slightly before `started`, so a negative difference counts as 0.
    // After 110 ms the share is 110 / 220 = 0.5.
    const share = Math.min(1, Math.max(0, now - started) / GLIDE_MS);
    // The last step draws nothing itself: `onDone` has to reveal the real handles.
    if (share === 1) return onDone();
    // Fast at first, then slower: a share of 0.5 gives 1 - 0.125 = 0.875 of the way.
    const eased = 1 - (1 - share) ** 3;
    // The target is read anew on each frame, so a change during the glide is followed.
    const at = (key: keyof CurveHandles) => from[key] + (to()[key] - from[key]) * eased;
    onFrame({ h1x: at("h1x"), h1y: at("h1y"), h2x: at("h2x"), h2y: at("h2y") });
    frame = requestAnimationFrame(next);
  });
  // Reads `frame` when it is called, so it cancels the latest request and not the first one.
  return () => cancelAnimationFrame(frame);
}

/** Moves the handles over to a curve that was picked by its name, so that one sees what became different. */
function useGlide(handles: () => CurveHandles) {
  // Null means that no glide runs and the real handles show.
  const [between, setBetween] = createSignal<CurveHandles | null>(null);
  let cancel = () => {};
  const stop = () => {
    cancel();
    setBetween(null);
  };
  onCleanup(stop);
  const shown = () => between() ?? handles();
  return {
    shown,
    start() {
      // Copied before `stop` clears the signal, so a second pick during a glide goes on from where
      // the handles stand.
      const from = { ...shown() };
      stop();
      if (matchMedia("(prefers-reduced-motion: reduce)").matches) return;
      // Holds the old handles until the first frame. Without it the new curve would flash up
      // before the glide begins.
      setBetween(from);
      cancel = tweenBezierHandles(from, handles, setBetween, stop);
    },
  };
}
