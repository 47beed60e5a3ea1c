/*
 * Holds the rows that decide how an animation is split into units, how these follow one another
 * and which switches apply to them. Each component reads the accessors of the AnimationEditing it
 * is given and sends a small patch to its `edit`. Whether the extra settings are shown is one
 * signal of the module, toggled by the button beside the "Each" choice.
 */
import {
  addChannelGroup,
  countAnimationUnits,
  defaultUnitDelay,
  getTextAnimationSpan,
  layerFrameRate,
  mirrorOrderForPhase,
  overlapStaggerSeconds,
  TEXT_BASIS_OPTIONS,
  TEXT_ORDER_OPTIONS,
} from "@document/text-animator";
import { parentOf, TextAnimatorBasis } from "@document/world/core";
import { formatSeconds } from "@ground/basics";
import { LabelledRow, LabelledSelectRow, SwitchRow, useDocumentValue, useWorld } from "@ui/controls";
import { ChoiceSelect, TooltipIconButton } from "@ui/kit";
import { createSignal, For } from "solid-js";
import { StepSlider } from "./controls";
import type { AnimationEditing } from "./use-animation";

/** "More settings" is open in the editors of all animations or in none. */
const [showsMoreSettings, setShowsMoreSettings] = createSignal(false);

export { showsMoreSettings };

/**
 * Keeps a chosen stagger above 0, because a delay of 0 means that the stagger is worked out from
 * the overlap instead.
 */
const LEAST_STAGGER = 0.01;
const LAYER_STAGGER = 0.08;
/**
 * Falls back to 0.08 for a basis whose default delay is 0, so that the slider has a usable value
 * to reset to.
 */
const staggerOf = (basis: TextAnimatorBasis) => defaultUnitDelay(basis) || LAYER_STAGGER;
const OPTIONS = ["mask", "alternate", "cut"] as const;

export function MoreSettings(props: { editing: AnimationEditing }) {
  // Tints the button while one of the options is on, so that it is noticed even with the settings
  // hidden. Without a pose nothing counts as on.
  const isUsed = () => OPTIONS.some((option) => (props.editing.channels()?.[option] ?? 0) > 0);
  return (
    <TooltipIconButton
      icon="sliders-vertical"
      label={showsMoreSettings() ? "Hide settings" : "More settings"}
      pressed={showsMoreSettings()}
      class={isUsed() ? "text-ring hover:text-ring" : undefined}
      onClick={() => setShowsMoreSettings((shown) => !shown)}
    />
  );
}

/** What moves by itself: the whole layer, or its lines, words or characters one after another. */
export function EachUnit(props: { editing: AnimationEditing }) {
  const { settings, edit } = props.editing;
  function choose(basis: TextAnimatorBasis): void {
    // A delay that was still the default moves on to the default of the new basis; one set by hand
    // stays. If the defaults were 0.05 and 0.1, 0.05 would become 0.1 but 0.2 would remain. The
    // tolerance absorbs rounding, and a new default of 0 is not written.
    const wasDefault = Math.abs(settings().delay - defaultUnitDelay(settings().basis)) <= 1e-6;
    const delay = defaultUnitDelay(basis);
    edit(wasDefault && delay > 0 ? { basis, delay } : { basis });
  }
  return (
    <LabelledRow label="Each">
      <ChoiceSelect label="Each" value={settings().basis} choices={TEXT_BASIS_OPTIONS} onChange={choose} />
      <MoreSettings editing={props.editing} />
    </LabelledRow>
  );
}

/** When the units start, and in which order. */
export function StaggerRows(props: { editing: AnimationEditing }) {
  const world = useWorld();
  const { animation, settings, phase, edit } = props.editing;
  // An explicit delay wins; otherwise the seconds follow from overlap, unit count, span and frame
  // rate, and a result of 0 gives way to the default. Rounding to hundredths shows 0.083 as 0.08.
  // Moving the slider writes a delay, after which the overlap no longer counts here.
  const stagger = useDocumentValue(() => {
    const { delay, overlap, basis, motion } = settings();
    const layer = parentOf(world, animation) ?? -1;
    const units = countAnimationUnits(world, layer, basis, motion);
    const span = getTextAnimationSpan(world, animation);
    const seconds =
      delay > 0 ? delay : overlapStaggerSeconds(overlap, units, span, layerFrameRate(world, layer));
    return Math.round((seconds || staggerOf(basis)) * 100) / 100;
  });
  // The order is mirrored for the phase when shown and again when stored, so both directions must
  // go through the same function.
  return (
    <>
      <LabelledRow label="Stagger">
        <StepSlider
          stepName="Edit animation stagger"
          label="Stagger"
          value={stagger()}
          min={LEAST_STAGGER}
          max={1}
          step={0.01}
          resetTo={staggerOf(settings().basis)}
          format={formatSeconds}
          onChange={(seconds) => edit({ delay: Math.max(LEAST_STAGGER, seconds) })}
        />
      </LabelledRow>
      <LabelledSelectRow
        label="Order"
        value={mirrorOrderForPhase(settings().order, phase())}
        choices={TEXT_ORDER_OPTIONS}
        onChange={(order) => edit({ order: mirrorOrderForPhase(order, phase()) })}
      />
    </>
  );
}

/** Switches of a transform. */
export function OptionsRow(props: { editing: AnimationEditing; isText: boolean }) {
  const { settings, channels, phase, edit } = props.editing;
  const unit = () => {
    const { basis } = settings();
    if (!props.isText) return "layer";
    return TEXT_BASIS_OPTIONS.find(({ value }) => value === basis)?.label.toLowerCase() ?? "layer";
  };
  const isWhole = () => settings().basis === TextAnimatorBasis.LAYER;
  // The list is built once, but the hints are functions, so their wording follows the basis and
  // the phase.
  const options = [
    { key: "mask", label: "Mask", hint: () => `Clips each ${unit()} to its box` },
    {
      key: "alternate",
      label: "Alternate",
      hint: () =>
        isWhole()
          ? "Needs Each set to Line, Word or Character"
          : `Every other ${unit()} moves the opposite way`,
    },
    {
      key: "cut",
      label: "Hard cut",
      hint: () => (phase() === "out" ? "Vanishes as its move ends" : "Appears as its move starts"),
    },
  ].filter(({ key }) => props.isText || key !== "alternate");
  return (
    <LabelledRow
      label="Options"
      class="items-start"
      labelClass="leading-7"
      contentClass="flex-col items-stretch gap-0"
    >
      <For each={options}>
        {({ key, label, hint }) => {
          const isOn = () => (channels()?.[key] ?? 0) > 0;
          // Adds the group first, then sets its own channel over it. Switching off writes 0 and
          // leaves the group in the pose. Unlike `isOn`, this needs a pose to be there.
          const toggle = () =>
            edit({ channels: { ...addChannelGroup(channels()!, key), [key]: isOn() ? 0 : 1 } });
          return <SwitchRow label={label} hint={hint()} checked={isOn()} onChange={toggle} />;
        }}
      </For>
    </LabelledRow>
  );
}
