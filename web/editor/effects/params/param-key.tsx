/*
 * Shows the keyframe button of a parameter in the state that `editing` reports, and nothing for
 * "none", which is the answer when no layer owns the effect.
 */
import type { EffectParam } from "@picture/effects";
import { KeyButton } from "@ui/controls";
import { Show } from "solid-js";
import type { EffectParamsEditing } from "./use-params";

/** The diamond that keys a parameter. */
export function ParamKey(props: { editing: EffectParamsEditing; param: EffectParam }) {
  const state = () => props.editing.keyState(props.param.key);
  return (
    <Show when={state() !== "none"}>
      <KeyButton
        state={state()}
        description={props.param.label}
        onToggle={() => props.editing.toggleKey(props.param.key)}
      />
    </Show>
  );
}
