import { KeyframeToggle, NumberField, type NumberFieldProps } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { Show, splitProps } from "solid-js";
import { MIXED, type Shared } from "./reading";

/** What a field shows of a number: no more than two places behind the point. */
export const toTwoPlaces = (value: number) => Math.round(value * 100) / 100;

type LayerFieldProps = Omit<NumberFieldProps, "icon" | "keyframe" | "value"> & {
  value: Shared<number> | undefined;
  icon: IconName | NumberFieldProps["icon"];
  /** The entity and the channel that the diamond beside the value keys; without a channel there is none. */
  layer?: number;
  channel?: string;
  beforeKey?: () => void;
};

/** A number of a layer as every section shows it: scrubbed by its icon, written when it is left. */
export function LayerField(props: LayerFieldProps) {
  const [own, rest] = splitProps(props, ["value", "icon", "layer", "channel", "beforeKey"]);
  return (
    <NumberField
      autoSelect
      sliderEnabled
      limitEvents
      skipEmpty
      {...rest}
      value={typeof own.value === "number" ? toTwoPlaces(own.value) : null}
      placeholder={own.value === MIXED ? "Mixed" : undefined}
      icon={typeof own.icon === "string" ? <Icon name={own.icon as IconName} /> : own.icon}
      keyframe={
        <Show when={own.layer !== undefined && own.channel}>
          {(channel) => (
            <KeyframeToggle target={own.layer!} property={channel()} beforeToggle={() => own.beforeKey?.()} />
          )}
        </Show>
      }
    />
  );
}
