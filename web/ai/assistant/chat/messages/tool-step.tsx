/*
 * Shows one tool call as a line with its status and title, which unfolds to what went in and what
 * came out. The layer that the call is about is searched for in the item's detail and output;
 * while that layer exists, a link to it takes the place of the detail. Whether the step is open is
 * kept in each view, but only counts while there is something to show.
 */
import type { ToolItem } from "@contracts/agent";
import { Icon } from "@ui/icons";
import { cn, Spinner } from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { LayerLink, useLayerLinks } from "./layer-link";
import { plainLetters, withoutPiles } from "./letters";

/**
 * Reads the detail, where a name is followed by blanks and a number, as in "layer_id 12". The
 * pattern below reads JSON output instead, as in "layer_id": 12, and does not look for target_id
 * or parent_id.
 */
const NAMED_LAYER = /\b(?:layer_id|frame_id|eid|target_id|parent_id)\s+(\d+)/;
const MADE_LAYER = /"(?:layer_id|frame_id|eid)"\s*:\s*(\d+)/;
/** Tools of the project that make a layer, and so are about the one that they answer. */
const MAKERS = /__(?:add_|create_|duplicate|place_template|add_shot)/;

/** The layer that a step is about; null when it names none. */
export function toolStepTarget({ name, detail, output }: ToolItem): number | null {
  const named = NAMED_LAYER.exec(detail ?? "")?.[1];
  const made = MADE_LAYER.exec(output ?? "")?.[1];
  // A maker's detail may name only the place where the new layer goes, so its output comes first.
  // With the detail "parent_id 4" and the output {"layer_id": 12}, a name with "__add_text" gives
  // 12, while a name that is no maker gives 4. Each falls back to the other source.
  const target = MAKERS.test(name) ? (made ?? named) : (named ?? made);
  return target === undefined ? null : Number(target);
}

/**
 * Text that does not parse as JSON is returned as it came, since an error thrown here would break
 * the drawing of the step.
 */
const indented = (json: string): string => {
  try {
    return JSON.stringify(JSON.parse(json), null, 1);
  } catch {
    return json;
  }
};

/** One thing that the assistant did, with what it gave and got behind a press. */
export function ToolStepView(props: { item: ToolItem; defaultOpen?: boolean }) {
  // The prop sets only the start; changing it later neither opens nor closes the step.
  const [isOpened, setIsOpened] = createSignal(props.defaultOpen ?? false);
  const images = () => props.item.images ?? [];
  const canOpen = () => !!(props.item.detail || props.item.input || props.item.output || images().length);
  // Kept apart from the pressed state, so a step that starts open but has no content yet looks
  // closed, and unfolds once content arrives.
  const isOpen = () => isOpened() && canOpen();
  const target = () => toolStepTarget(props.item);
  // Null without a target, outside a project or once the layer is gone; the line then shows the
  // detail again.
  const layerName = useLayerLinks().name(target);
  // The layer link stands beside the toggle because a button may not contain another button. Its
  // target cannot be null there, as a name exists only for a target. In the open part, images
  // replace the output text.
  return (
    <div class="flex min-w-0 flex-col gap-1.5">
      <div class="flex h-5 min-w-0 items-center gap-1 text-muted-foreground">
        <button
          type="button"
          disabled={!canOpen()}
          aria-expanded={canOpen() ? isOpen() : undefined}
          class="flex min-w-0 items-center gap-1 rounded-sm enabled:hover:text-foreground"
          onClick={() => setIsOpened((open) => !open)}
          onKeyDown={(event) => event.stopPropagation()}
        >
          <StatusMark status={props.item.status} />
          <span
            class={cn(
              "shrink-0 text-foreground",
              props.item.status === "running" && "animate-shimmer font-semibold motion-reduce:animate-none",
            )}
          >
            {props.item.title}
          </span>
          <Show when={layerName() === null && props.item.detail}>
            {(detail) => <span class="min-w-0 truncate">| {detail()}</span>}
          </Show>
        </button>
        <Show when={layerName() !== null}>
          <span>|</span>
          <LayerLink eid={target()!} />
        </Show>
        <Show when={!isOpen() && images().length}>
          {(count) => <span class="ml-auto shrink-0">{count() === 1 ? "1 image" : `${count()} images`}</span>}
        </Show>
      </div>
      <Show when={isOpen()}>
        <div class="ml-2 flex min-w-0 flex-col gap-1.5 border-l pl-2.5">
          <StepText
            text={props.item.input ? indented(props.item.input) : props.item.detail}
            class="max-h-40 bg-muted"
          />
          <Show when={images().length} fallback={<StepText text={props.item.output} class="max-h-58" />}>
            <div class="grid grid-cols-2 gap-1.5">
              <For each={images()}>
                {({ mediaType, data }) => (
                  <img
                    src={`data:${mediaType};base64,${data}`}
                    alt={`${props.item.title} result`}
                    class={cn("w-full", images().length === 1 && "col-span-2")}
                  />
                )}
              </For>
            </div>
          </Show>
        </div>
      </Show>
    </div>
  );
}

function StatusMark(props: { status: ToolItem["status"] }) {
  return (
    <Show when={props.status !== "running"} fallback={<Spinner class="size-4 p-0" label="Running" />}>
      <Icon
        name={props.status === "done" ? "confirm-check" : "close-remove-small"}
        title={props.status === "done" ? "Done" : "Failed"}
        class={cn("size-4 p-0", props.status === "failed" && "text-destructive-text")}
      />
    </Show>
  );
}

function StepText(props: { text?: string; class: string }) {
  // Undefined or empty text draws no box. The children exist only for text that is there, which is
  // what the non-null assertions rely on.
  return (
    <Show when={props.text}>
      <pre
        class={cn(
          "wrap-anywhere select-text overflow-y-auto whitespace-pre-wrap rounded-md px-2 py-1.5 font-mono text-2xs text-muted-foreground leading-[15px]",
          props.class,
          plainLetters(props.text!),
        )}
      >
        {withoutPiles(props.text!)}
      </pre>
    </Show>
  );
}
