import { type KeyState, keyStateOf, toggleKeys } from "@canvas/edit/animated-value";
import { useLiveValue } from "@document/live";
import { propertyLabel } from "@document/world/animation";
import type { EditorWorld } from "@document/world/core";
import { Show, untrack } from "solid-js";
import { cn } from "../icons/classes";
import { Tooltip, TooltipContent, TooltipTrigger } from "../kit/tooltip";
import { useDocument } from "./document";

/** The diamond beside a value that can be animated: hollow, outlined once keyed, filled at a key. */
export function KeyframeToggle(props: {
  /** What has the value. Several are keyed together; the first one shows how it stands. */
  target: number | readonly number[];
  property: string;
  /** Channels that are keyed together with this one. */
  alsoProperties?: readonly string[];
  /** Whether something else than its keyframes moves the value, so that it is outlined without any. */
  isMoved?: (world: EditorWorld) => boolean;
  beforeToggle?: () => void;
  disabled?: boolean;
  class?: string;
}) {
  const document = useDocument();
  const read = (world: EditorWorld) => {
    const state = keyStateOf(world, [props.target].flat()[0]!, props.property);
    return state === "free" && props.isMoved?.(world) ? "keyed" : state;
  };
  const opened = document();
  const state = useLiveValue<KeyState>(read, opened ? untrack(() => read(opened)) : "none");
  const toggle = () => {
    const world = document();
    const names = [props.property, ...(props.alsoProperties ?? [])];
    if (world) toggleKeys(world, props.target, names, props.beforeToggle);
  };

  return (
    <Show when={state() !== "none"}>
      <KeyButton
        state={state()}
        description={propertyLabel(props.property)}
        disabled={props.disabled}
        class={props.class}
        onToggle={toggle}
      />
    </Show>
  );
}

/** The diamond itself, for values that are keyed in a way of their own. */
export function KeyButton(props: {
  state: KeyState;
  onToggle: () => void;
  description?: string;
  disabled?: boolean;
  class?: string;
}) {
  const label = () => (props.state === "active" ? "Remove keyframe" : "Add keyframe");
  return (
    <Tooltip disabled={props.disabled}>
      <TooltipTrigger
        type="button"
        aria-label={label()}
        aria-description={props.description}
        aria-pressed={props.state === "active"}
        disabled={props.disabled}
        class={cn(
          "grid size-6 shrink-0 place-items-center rounded-sm focus-visible:-outline-offset-1 disabled:opacity-50",
          props.state === "free" && "hover:[&>i]:border-foreground",
          props.class,
        )}
        onClick={() => props.onToggle()}
      >
        <KeyMark state={props.state} />
      </TooltipTrigger>
      <TooltipContent>{label()}</TooltipContent>
    </Tooltip>
  );
}

export const KeyMark = (props: { state: KeyState }) => (
  <i
    class={cn(
      "size-[7px] rotate-45 rounded-[1px] border border-border-input",
      props.state === "keyed" && "border-ring",
      props.state === "active" && "border-0 bg-ring",
    )}
  />
);
