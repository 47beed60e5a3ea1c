/*
 * Draws the middle of the edit dialog: the picture being changed, its size in pixels and the row
 * of tools. It holds no state: tool, size and result are read from the EditSteps that the option
 * panel shares, and a press on a tool goes back through set. That change alters the model and the
 * result, and for expand the size of the result comes back here as the frame around the picture.
 */
import { formatDimensions } from "@ground/basics";
import type { IconName } from "@ui/icons";
import { CloseButton, TooltipIconButton } from "@ui/kit";
import { For, Show } from "solid-js";
import type { GenerationReference } from "../drafts";
import { type EditTool, TOOL_MODELS } from "./request";
import type { EditSteps } from "./steps";

/**
 * A press on the active tool hands over "edit", so a tool can be switched off and one is still
 * chosen. With expand active, its own button calls onTool with "edit", the relight button with
 * "relight".
 */
const ToolButton = (props: {
  tool: EditTool;
  icon: IconName;
  label: string;
  active: EditTool;
  onTool: (tool: EditTool) => void;
}) => (
  <TooltipIconButton
    icon={props.icon}
    label={props.label}
    size="icon-square"
    pressed={props.active === props.tool}
    onClick={() => props.onTool(props.active === props.tool ? "edit" : props.tool)}
  />
);

/** The picture, on the larger canvas that it is to get. */
function Subject(props: { subject: GenerationReference; frame: { width: number; height: number } | null }) {
  const image = () => (
    <img
      src={props.subject.previewUrl}
      alt={props.subject.name}
      draggable={false}
      class="max-h-full min-h-0 max-w-full object-contain"
    />
  );
  // The longer side of the frame fills the room and the ratio gives the other: 1600 by 900 gets a
  // width of 100%, 900 by 1600 a height of 100%. A square takes the width.
  return (
    <Show
      when={props.frame}
      fallback={<div class="grid size-full min-h-0 place-items-center">{image()}</div>}
    >
      {(frame) => (
        <div
          class="grid max-h-full min-h-0 max-w-full place-items-center ring-1 ring-border-input"
          style={{
            "aspect-ratio": `${frame().width} / ${frame().height}`,
            [frame().width >= frame().height ? "width" : "height"]: "100%",
            background: "repeating-linear-gradient(135deg, var(--color-inset) 0 1px, transparent 1px 8px)",
          }}
        >
          {image()}
        </div>
      )}
    </Show>
  );
}

/** The picture that is changed, and below it the tools. */
export function EditCanvas(props: {
  subject: GenerationReference | null;
  steps: EditSteps;
  onClose: () => void;
}) {
  // These are accessors, so they stay reactive once taken out of steps. An expand that is refused
  // still has a size and so still gets its frame. While size is null the line under the picture is
  // blank but keeps its height.
  const { set, tool, size, result } = props.steps;
  return (
    <div class="relative flex min-h-0 min-w-0 flex-1 flex-col items-center bg-canvas pt-12 pb-4">
      <CloseButton class="absolute top-2 right-2" onClick={() => props.onClose()} />
      <div class="grid min-h-0 w-full flex-1 place-items-center px-8">
        <Show
          when={props.subject}
          fallback={<p class="text-muted-foreground">Pick an image on the right, or upload one.</p>}
        >
          {(subject) => (
            <Subject subject={subject()} frame={tool() === "expand" ? (result()?.size ?? null) : null} />
          )}
        </Show>
      </div>
      <span class="flex h-8 shrink-0 items-center text-muted-foreground">
        <Show when={size()}>
          {(measured) => `${formatDimensions(measured().width, measured().height)} px`}
        </Show>
      </span>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset lays its children out in its own way */}
      <div
        role="group"
        aria-label="Tools"
        class="flex shrink-0 items-center gap-1 rounded-xl border border-border bg-background p-1 shadow-panel"
      >
        <ToolButton
          tool="edit"
          icon="edit-pencil"
          label="Edit with a prompt"
          active={tool()}
          onTool={(next) => set({ tool: next })}
        />
        <i class="h-5 w-px bg-border" />
        <For each={TOOL_MODELS}>
          {(one) => (
            <ToolButton
              tool={one.tool!}
              icon={one.icon as IconName}
              label={one.name}
              active={tool()}
              onTool={(next) => set({ tool: next })}
            />
          )}
        </For>
      </div>
    </div>
  );
}
