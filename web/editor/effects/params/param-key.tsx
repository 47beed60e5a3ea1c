import type { EffectParam } from "@engine/effects";
import { KeyMark } from "@ui/controls";
import { Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { Show } from "solid-js";
import type { EffectParamsEditing } from "./use-params";

/** The diamond that keys a parameter. */
export function ParamKey(props: { editing: EffectParamsEditing; param: EffectParam }) {
  const state = () => props.editing.keyState(props.param.key);
  const label = () => (state() === "active" ? "Remove keyframe" : "Add keyframe");
  return (
    <Show when={state() !== "none"}>
      <Tooltip>
        <TooltipTrigger
          type="button"
          aria-label={label()}
          aria-description={props.param.label}
          aria-pressed={state() === "active"}
          class="grid size-6 shrink-0 place-items-center rounded-sm focus-visible:-outline-offset-1"
          onClick={() => props.editing.toggleKey(props.param.key)}
        >
          <KeyMark state={state()} />
        </TooltipTrigger>
        <TooltipContent>{label()}</TooltipContent>
      </Tooltip>
    </Show>
  );
}
