/*
 * Shows a small toolbar while a layer waits for the shapes that will clip it. The world's
 * selection is no Solid signal, so a listener turns its changes into one, from which the count,
 * the message and the state of Confirm follow. The buttons only call the mask functions; the bar
 * goes away once there is no target any more.
 */
import { addClipPath, clipPathTarget, finishClipPathPicking, pickedClipShapes } from "@canvas/mask";
import { commandKeys } from "@document/commands";
import { type EditorWorld, onSelectionChanged } from "@document/world/core";
import { Button, Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { createMemo, createSignal, onCleanup, Show } from "solid-js";

/** Floats above the canvas while shapes are picked that will clip a layer. */
export function ClipPathBar(props: { world: EditorWorld }) {
  // The number itself means nothing. It grows with each change so that the signal never gets an
  // equal value, which Solid would ignore.
  const [selection, setSelection] = createSignal(0);
  onCleanup(onSelectionChanged(props.world, () => setSelection((count) => count + 1)));
  const target = () => clipPathTarget(props.world);
  const picked = createMemo(() => {
    // Read only to subscribe: without it the memo would not run again when the selection changes.
    selection();
    return pickedClipShapes(props.world).length;
  });
  const message = () =>
    picked()
      ? `${picked()} ${picked() === 1 ? "shape" : "shapes"} selected`
      : "Pick a shape to use as the mask";
  const targetName = (eid: number) => props.world.components.Name[eid] || "this layer";

  // The target is compared with null because an entity id of 0 is falsy too.
  return (
    <Show when={target() !== null}>
      <div
        role="toolbar"
        aria-label="Clip path"
        class="absolute bottom-16 left-1/2 z-20 flex h-10 max-w-[calc(100%-1rem)] -translate-x-1/2 items-center gap-2 whitespace-nowrap rounded-xl border bg-background pr-1.5 pl-3 text-xs shadow-panel"
      >
        <span class="truncate" aria-live="polite">
          {message()}
        </span>
        <Tooltip>
          <TooltipTrigger as={Button} variant="ghost" onClick={() => finishClipPathPicking(props.world)}>
            Cancel
          </TooltipTrigger>
          <TooltipContent shortcut="Esc">Cancel</TooltipContent>
        </Tooltip>
        <Tooltip>
          <TooltipTrigger as={Button} disabled={!picked()} onClick={() => addClipPath(props.world)}>
            Confirm
          </TooltipTrigger>
          <TooltipContent shortcut={commandKeys("add-clip-path")}>
            Clip {targetName(target() ?? 0)}
          </TooltipContent>
        </Tooltip>
      </div>
    </Show>
  );
}
