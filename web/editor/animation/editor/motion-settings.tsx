/*
 * Shows the rows that belong to one kind of motion: amount and glyphs for a scramble, a caret for
 * a reveal by character, and a number, a style and further options for a counter. Other motions
 * get no rows. Values are read from `settings` each time they are shown, and changes go out
 * through `edit` with only the field that changed. The counter's own options are read out of the
 * channels and are sent back under `counter`.
 */
import {
  CARET_STYLE_OPTIONS,
  COUNTER_STYLE_OPTIONS,
  getDefaultMotionAmount,
  getMotionAmountRange,
  SCRAMBLE_SET_OPTIONS,
} from "@document/text-animator";
import { CounterStyle, TextAnimatorBasis, TextMotion } from "@document/world/core";
import { readCounterOptions } from "@picture/text";
import { LabelledRow, LabelledSelectRow, NumberField, SwitchRow } from "@ui/controls";
import type { Choice } from "@ui/kit";
import { Match, Show, Switch } from "solid-js";
import { DoubleClickReset, StepSlider } from "./controls";
import type { AnimationEditing } from "./use-animation";

/** What only some motions have. */
export function MotionSettings(props: { editing: AnimationEditing }) {
  const { settings, edit } = props.editing;
  const motion = () => settings().motion;
  // The motions share one `style` field, and each gives its numbers a meaning through its own
  // choices. The row is therefore only right inside the branch of the motion whose choices it is
  // given.
  const StyleRow = (row: { label: string; choices: readonly Choice<number>[] }) => (
    <LabelledSelectRow
      label={row.label}
      value={settings().style}
      choices={row.choices}
      onChange={(style) => edit({ style })}
    />
  );
  // The first branch that matches wins. The scramble's condition ends in its range, which is
  // handed to the children as an accessor; without a range the glyphs row is left out along with
  // the slider. The caret needs the basis to be single characters as well as the motion to be a
  // reveal.
  return (
    <Switch>
      <Match when={motion() === TextMotion.SCRAMBLE && getMotionAmountRange(TextMotion.SCRAMBLE)}>
        {(range) => (
          <>
            <LabelledRow label={range().label}>
              <StepSlider
                stepName="Edit animation amount"
                label={range().label}
                value={settings().amount}
                min={range().min}
                max={range().max}
                step={range().step}
                resetTo={getDefaultMotionAmount(motion())}
                format={(amount) => `${Math.round(amount)}${range().unit}`}
                onChange={(amount) => edit({ amount })}
              />
            </LabelledRow>
            <StyleRow label="Glyphs" choices={SCRAMBLE_SET_OPTIONS} />
          </>
        )}
      </Match>
      <Match when={motion() === TextMotion.REVEAL && settings().basis === TextAnimatorBasis.CHAR}>
        <StyleRow label="Caret" choices={CARET_STYLE_OPTIONS} />
      </Match>
      <Match when={motion() === TextMotion.COUNTER}>
        <LabelledRow label={props.editing.phase() === "in" ? "Start" : "End"}>
          <DoubleClickReset onReset={() => edit({ amount: 0 })}>
            <NumberField
              aria-label={props.editing.phase() === "in" ? "Start" : "End"}
              value={settings().amount}
              step={1}
              autoSelect
              limitEvents
              onNumber={(amount) => edit({ amount })}
            />
          </DoubleClickReset>
        </LabelledRow>
        <StyleRow label="Style" choices={COUNTER_STYLE_OPTIONS} />
        <CounterSettings editing={props.editing} />
      </Match>
    </Switch>
  );
}

/**
 * The numbers are what the counter stores as its direction, so changing their order in the list is
 * harmless but changing a number is not.
 */
const ROLLS = [
  { value: 0, label: "Up" },
  { value: 1, label: "Down" },
] as const;
/**
 * Offered only for a tally; a rolling counter shows padding and feather in its place.
 */
const ALIGNMENTS = [
  { value: 0, label: "Right" },
  { value: 1, label: "Left" },
] as const;

function CounterSettings(props: { editing: AnimationEditing }) {
  const { settings, edit } = props.editing;
  // Read anew from the channels on each use, so the rows follow changes made elsewhere, such as an
  // undo.
  const options = () => readCounterOptions(settings().channels);
  // Every style but the tally counts as rolling here, and gets the rows for direction, spin,
  // padding and feather.
  const isRoll = () => settings().style !== CounterStyle.TALLY;
  // One slider for both options that are measured in percent, from the slider's own lower end up
  // to 50. `option` picks the value to read and names the one to write, so the two cannot drift
  // apart. The label also names the undo step: "Padding" gives "Edit padding".
  const Percent = (row: { label: string; option: "padding" | "feather"; resetTo: number }) => (
    <LabelledRow label={row.label}>
      <StepSlider
        stepName={`Edit ${row.label.toLowerCase()}`}
        label={row.label}
        value={options()[row.option]}
        max={50}
        resetTo={row.resetTo}
        format={(value) => `${Math.round(value)}%`}
        onChange={(value) => edit({ counter: { [row.option]: value } })}
      />
    </LabelledRow>
  );
  // Spin is rounded both in its text and in what is stored, so a slider at 2.6 reads "3 turns" and
  // stores 3. Zeros are stored as a number while the switch knows only on and off: anything above
  // 0 shows as on, and switching on stores 1.
  return (
    <>
      <Show when={isRoll()}>
        <LabelledSelectRow
          label="Rolls"
          value={options().direction}
          choices={ROLLS}
          onChange={(direction) => edit({ counter: { direction } })}
        />
        <LabelledRow label="Spin">
          <StepSlider
            stepName="Edit counter spin"
            label="Spin"
            value={options().turns}
            max={4}
            resetTo={1}
            format={(turns) => `${Math.round(turns)} ${Math.round(turns) === 1 ? "turn" : "turns"}`}
            onChange={(turns) => edit({ counter: { turns: Math.round(turns) } })}
          />
        </LabelledRow>
      </Show>
      <SwitchRow
        label="Zeros"
        checked={options().zeros > 0}
        onChange={(on) => edit({ counter: { zeros: on ? 1 : 0 } })}
      />
      <Show
        when={isRoll()}
        fallback={
          <LabelledSelectRow
            label="Align"
            value={options().align}
            choices={ALIGNMENTS}
            onChange={(align) => edit({ counter: { align } })}
          />
        }
      >
        <Percent label="Padding" option="padding" resetTo={12} />
        <Percent label="Feather" option="feather" resetTo={15} />
      </Show>
    </>
  );
}
