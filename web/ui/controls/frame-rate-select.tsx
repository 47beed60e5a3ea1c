/*
 * Offers a short list of frame rates and, when the rate is not in it, a number field underneath.
 * What shows depends on the committed rate in the props and one local flag, so picking the custom
 * entry opens the field without committing anything.
 */
import { formatFrameRate } from "@ground/basics";
import { createSignal, Show } from "solid-js";
import { ChoiceSelect } from "../kit/select";
import { NumberField } from "./number-field";

export const FRAME_RATE_PRESETS = [15, 24, 30, 60] as const;
const CUSTOM = 0;
const choices = [
  ...FRAME_RATE_PRESETS.map((rate) => ({ value: rate as number, label: formatFrameRate(rate) })),
  { value: CUSTOM, label: "Custom…" },
];

/** Frames per second: one of the usual rates, or any other typed below. */
export function FrameRateSelect(props: { value: number; onCommit: (rate: number) => void }) {
  const isPreset = () => (FRAME_RATE_PRESETS as readonly number[]).includes(props.value);
  const [chosen, setChosen] = createSignal(false);
  // At 24 the field stays hidden until the custom entry is picked; at 23.98 no preset matches, so
  // it is open from the start.
  const isCustom = () => chosen() || !isPreset();
  const listed = () => (isCustom() ? null : props.value);
  return (
    <div class="flex min-w-0 flex-1 flex-col gap-2">
      <ChoiceSelect
        label="Frame rate"
        class="flex-none"
        choices={choices}
        value={listed()}
        placeholder="Custom"
        onChange={(rate) => {
          // While the flag is set, typing 30 keeps the field open; picking 30 in the list closes
          // it.
          setChosen(rate === CUSTOM);
          if (rate !== CUSTOM) props.onCommit(rate);
        }}
      />
      <Show when={isCustom()}>
        <NumberField
          class="flex-none"
          aria-label="Frames per second"
          icon={<span class="pl-2">FPS</span>}
          inputClassName="pl-9"
          value={props.value}
          min={1}
          max={60}
          step={0.01}
          autoSelect
          sliderEnabled
          limitEvents
          skipEmpty
          onNumber={(rate) => props.onCommit(rate)}
        />
      </Show>
    </div>
  );
}
