/*
 * Shows one setting of a template as a row and writes what a person changes back to the edited
 * template. ControlField picks the row by the kind of the control, and the row reads its value
 * from edited.params() whenever that changes. No row keeps a value of its own: a change goes out
 * through edited.set as an object of the changed keys and comes back through the params. Defaults
 * are only shown, and nothing is stored until somebody changes the control.
 */
import type { BezierEasing } from "@templates/draw/easing";
import type {
  Control,
  CurveControl,
  OptionsControl,
  PairControl,
  SliderControl,
} from "@templates/registry/controls";
import { JoinedFields, LabelledRow, NumberField, SegmentedToggle, SliderField } from "@ui/controls";
import type { IconName } from "@ui/icons";
import { ChoiceSelect, ToggleSwitch } from "@ui/kit";
import { Match, Show, Switch } from "solid-js";
import {
  BezierHandlesEditor,
  EasingPicker,
  nameOfCurve,
  nameOfSpring,
  SpringCurveEditor,
} from "../animation";
import type { EditedTemplate } from "./edited-template";

/**
 * NaN and the infinities also have the type "number", so they are ruled out here and a slider
 * shows its default instead.
 */
const isNumber = (value: unknown): value is number => typeof value === "number" && Number.isFinite(value);

/** One control of a template, as its family describes it. */
export function ControlField(props: { control: Control; edited: EditedTemplate }) {
  // A control without a condition is always shown. Where there is one, it is asked again when the
  // params change, so one setting can reveal another.
  const shown = () => props.control.when?.(props.edited.params()) ?? true;
  // A control never turns into one of another kind.
  const { control, edited } = props;
  // Each match passes on the control narrowed to its kind, or false; a kind without a match shows
  // nothing. For a toggle the answer of read comes first, even when it is false. Otherwise only a
  // stored true counts as on, so a missing value is off.
  return (
    <Show when={shown()}>
      <Switch>
        <Match when={control.kind === "slider" && control}>
          {(slider) => <SliderRow control={slider()} edited={edited} />}
        </Match>
        <Match when={control.kind === "options" && control}>
          {(choice) => <OptionsRow control={choice()} edited={edited} />}
        </Match>
        <Match when={control.kind === "toggle" && control}>
          {(toggle) => (
            <LabelledRow label={toggle().label}>
              <ToggleSwitch
                label={toggle().label}
                hideLabel
                checked={toggle().read?.(edited.params()) ?? edited.params()[toggle().key] === true}
                onChange={(checked) => edited.set({ [toggle().key]: checked })}
              />
            </LabelledRow>
          )}
        </Match>
        <Match when={control.kind === "pair" && control}>
          {(pair) => <PairRow control={pair()} edited={edited} />}
        </Match>
        <Match when={control.kind === "curve" && control}>
          {(curve) => <CurveRows control={curve()} edited={edited} />}
        </Match>
      </Switch>
    </Show>
  );
}

function SliderRow(props: { control: SliderControl; edited: EditedTemplate }) {
  // Taken out once, which is enough because the description of a control stays the same; only the
  // stored value has to be read live.
  const { key, label, min, max, step, format, fallback } = props.control;
  const value = () => {
    const stored = props.edited.params()[key];
    // A fallback of 0 is kept, since ?? passes over null and undefined alone. With min -10 and
    // nothing stored, the slider stands at 0 if that is the fallback and at -10 if there is none.
    return isNumber(stored) ? stored : (fallback ?? min);
  };
  return (
    <LabelledRow label={label}>
      <SliderField
        label={label}
        value={value()}
        min={min}
        max={max}
        step={step}
        format={format}
        onChange={(next) => props.edited.set({ [key]: next })}
        onDragStart={props.edited.dragStart}
        onDragEnd={props.edited.dragEnd}
      />
    </LabelledRow>
  );
}

/** Longer words than these don't fit side by side. */
const SEGMENT_LETTERS = 18;

function OptionsRow(props: { control: OptionsControl; edited: EditedTemplate }) {
  const { key, label, display, read, write } = props.control;
  // The choices may depend on other settings, so they are asked for with the current params each
  // time.
  const choices = () => props.control.options(props.edited.params());
  // Choices are compared as texts, so a stored number 2 selects the choice "2".
  const value = () => read?.(props.edited.params()) ?? String(props.edited.params()[key] ?? "");
  // A control with write can turn one choice into changes of several keys. Without it, or when it
  // returns nothing, the chosen text is stored under the control's own key.
  const choose = (next: string) => props.edited.set(write?.(next) ?? { [key]: next });
  // An explicit display decides alone. Otherwise the letters of all labels are added up: Small,
  // Medium and Large make 16 and stay side by side, while Huge as a fourth makes 20 and turns them
  // into a list. Exactly 18 still fits, and a single icon keeps the segments whatever the length.
  const isList = () => {
    if (display) return display === "select";
    const letters = choices().reduce((sum, choice) => sum + choice.label.length, 0);
    return !choices().some(({ icon }) => icon) && letters > SEGMENT_LETTERS;
  };
  return (
    <LabelledRow label={label}>
      <Show
        when={isList()}
        fallback={
          <SegmentedToggle
            label={label}
            items={() => choices().map((choice) => ({ ...choice, icon: choice.icon as IconName }))}
            value={value}
            onChange={choose}
          />
        }
      >
        <ChoiceSelect
          label={label}
          choices={choices().map(({ value: id, label: name }) => ({ value: id, label: name }))}
          value={value()}
          onChange={choose}
        />
      </Show>
    </LabelledRow>
  );
}

function PairRow(props: { control: PairControl; edited: EditedTemplate }) {
  const { label, keyX, keyY, prefixX, prefixY, fallbackX, fallbackY, min, max, step } = props.control;
  // Builds one half of the pair. Both halves share the limits and the step, but each writes only
  // its own key, so a change of X leaves Y as it is. A stored 0 is kept; only a missing value
  // gives way to the fallback.
  const field = (key: string, prefix: string, fallback: number) => (
    <NumberField
      aria-label={`${label} ${prefix}`}
      icon={prefix}
      min={min}
      max={max}
      step={step}
      value={Number(props.edited.params()[key] ?? fallback)}
      onNumber={(next) => props.edited.set({ [key]: next })}
    />
  );
  return (
    <>
      <LabelledRow label={label}>
        <JoinedFields>
          {field(keyX, prefixX, fallbackX)}
          {field(keyY, prefixY, fallbackY)}
        </JoinedFields>
      </LabelledRow>
      <Show when={props.control.readout}>
        {(readout) => <p class="pl-18 text-muted-foreground text-xs">= {readout()(props.edited.params())}</p>}
      </Show>
    </>
  );
}

const KINDS = [
  { value: "ease", label: "Ease" },
  { value: "spring", label: "Spring" },
] as const;
/**
 * The spring that a curve gets when it is first switched to one, and the source of any field that
 * a stored spring lacks.
 */
const FIRST_SPRING = { bounce: 0, duration: 500 };

/**
 * Handles and spring live in one object under one key, and the presence of a spring decides which
 * editor shows. The handles stay stored beneath a spring, so switching back to Ease brings the
 * earlier curve back.
 */
function CurveRows(props: { control: CurveControl; edited: EditedTemplate }) {
  const { key } = props.control;
  // The cast checks nothing: the key must already hold a curve object, because reading spring from
  // a missing value throws.
  const easing = () => props.edited.params()[key] as BezierEasing;
  // Stores a new object with the change laid over the old curve, so fields that aren't named
  // survive. Passing spring as undefined overwrites the stored one, which is how a curve becomes
  // an ease again.
  const set = (change: Partial<BezierEasing>) => props.edited.set({ [key]: { ...easing(), ...change } });
  // Later parts win: defaults, then the stored spring, then the change. A stored bounce of 0.2 and
  // duration of 800 with a new bounce of 0.4 give 0.4 and 800. An empty change on a plain curve
  // stores the defaults.
  const setSpring = (change: Partial<typeof FIRST_SPRING>) =>
    set({ spring: { ...FIRST_SPRING, ...easing().spring, ...change } });
  const kind = () => (easing().spring ? "spring" : "ease");
  // The handlers pick out the four handle values or the two spring values by name, so other fields
  // of what the editors and the picker hand over don't end up in the stored curve.
  return (
    <>
      <SegmentedToggle
        label={props.control.label}
        items={KINDS}
        value={kind}
        onChange={(next) => (next === "spring" ? setSpring({}) : set({ spring: undefined }))}
      />
      <Show
        when={easing().spring}
        fallback={
          <BezierHandlesEditor
            handles={easing()}
            onChange={({ h1x, h1y, h2x, h2y }) => set({ h1x, h1y, h2x, h2y })}
          />
        }
      >
        {(spring) => (
          <SpringCurveEditor
            bounce={spring().bounce}
            duration={spring().duration}
            onBounceChange={(bounce) => setSpring({ bounce })}
            onDurationChange={(duration) => setSpring({ duration })}
          />
        )}
      </Show>
      <LabelledRow label={props.control.label}>
        <EasingPicker
          mode={kind() === "spring" ? "spring" : "curve"}
          activeName={() => {
            // The spring is looked at first because the handles beneath it are still there and
            // would give the name of a curve that isn't in use.
            const { spring } = easing();
            return spring ? nameOfSpring(spring) : nameOfCurve(easing());
          }}
          current={easing}
          springCurrent={() => easing().spring}
          onSelect={({ h1x, h1y, h2x, h2y }) => set({ h1x, h1y, h2x, h2y })}
          onSelectSpring={({ bounce, duration }) => setSpring({ bounce, duration })}
        />
      </LabelledRow>
    </>
  );
}
