import { filterEffectOf } from "@canvas/edit/filters";
import { useLiveField } from "@document/live";
import { EffectType, setComponent } from "@document/world/core";
import { LayerField, LayerKey } from "@editor/layers";
import { LabelledRow, SliderField, StepperButtons, useSliderTransaction, useWorld } from "@ui/controls";
import { Match, Switch } from "solid-js";
import { EffectPanel } from "./effect-panel";

const CHANNEL = "effect.value";
const clamped = (value: number) => Math.min(1, Math.max(0, value));

/** Edits a blur or a change of colour. */
export function FilterEffectPanel(props: {
  effect: number;
  anchor: () => HTMLElement | undefined;
  onClose: () => void;
}) {
  const world = useWorld();
  const { Computed, Effect } = world.components;
  const { effect } = props;
  const value = useLiveField(Computed.value, effect, 0);
  const type = useLiveField(Effect.type, effect, EffectType.BRIGHTNESS);
  const filter = () => filterEffectOf(type());
  const amountDrag = useSliderTransaction("Edit effect amount");
  const write = (next: number) => setComponent(world, effect, Effect, { value: next });
  const writeRadius = (radius: number) => write(Math.max(0, radius));
  const reset = () =>
    world.history.transaction("Reset effect amount", () => write(clamped(filter()?.amount ?? 0)));

  return (
    <EffectPanel
      effect={effect}
      title={filter()?.label ?? ""}
      noun="effect"
      width={248}
      anchor={props.anchor}
      onClose={props.onClose}
    >
      <Switch>
        <Match when={type() === EffectType.LAYER_BLUR || type() === EffectType.BACKGROUND_BLUR}>
          <LabelledRow label="Radius">
            <LayerField
              aria-label="Radius"
              min={0}
              value={value()}
              onNumber={writeRadius}
              layer={effect}
              channel={CHANNEL}
            />
            <StepperButtons
              decrementLabel="Decrease blur radius"
              incrementLabel="Increase blur radius"
              onDecrement={() => writeRadius(value() - 1)}
              onIncrement={() => writeRadius(value() + 1)}
            />
          </LabelledRow>
        </Match>
        <Match when={type() === EffectType.HUE_ROTATION}>
          <LabelledRow label="Angle">
            <LayerField
              aria-label="Angle"
              icon="rotate-angle"
              unit="deg"
              step={1}
              value={value()}
              onNumber={write}
              layer={effect}
              channel={CHANNEL}
            />
          </LabelledRow>
        </Match>
        <Match when={filter()}>
          <LabelledRow label="Amount">
            <SliderField
              label="Amount"
              value={Math.round(clamped(value()) * 100)}
              format={(percent) => `${percent}%`}
              onReset={reset}
              onChange={(percent) => write(clamped(percent / 100))}
              onDragStart={() => amountDrag.begin()}
              onDragEnd={amountDrag.end}
              keyframe={<LayerKey layer={effect} channel={CHANNEL} />}
            />
          </LabelledRow>
        </Match>
      </Switch>
    </EffectPanel>
  );
}
