import { drawTemplateFrame, openFamily } from "@templates/programs";
import type { FamilyContents, TemplatePreset } from "@templates/registry/family";
import { cn, Spinner } from "@ui/kit";
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { TEMPLATE_DRAG_TYPE } from "./drag-type";

const FRAME = { width: 1080, height: 1350 };
/** A moment at which most templates show their cards between two places. */
const STILL_SECOND = 0.4;

/** A template as it would look without pictures; it moves while the pointer is on it. */
export function PresetCard(props: {
  contents: FamilyContents;
  preset: TemplatePreset;
  busy: boolean;
  disabled: boolean;
  onPlace: () => void;
}) {
  const [canvas, setCanvas] = createSignal<HTMLCanvasElement>();
  const [isMoving, setMoving] = createSignal(false);

  const [isStale, setStale] = createSignal({}, { equals: false });
  const { contents: family } = props;
  const painter = openFamily(family, { mode: "realtime", repaint: () => setStale({}) });
  onCleanup(() => painter.release?.());
  const draw = (seconds: number) => {
    const element = canvas();
    const context = element?.getContext("2d");
    if (!element || !context) return;
    const scale = element.width / FRAME.width;
    context.setTransform(scale, 0, 0, scale, 0, 0);
    context.clearRect(0, 0, FRAME.width, FRAME.height);
    const { params } = props.preset;
    drawTemplateFrame(context, { family, painter }, [], params, seconds, FRAME.width, FRAME.height);
  };
  createEffect(() => {
    isStale();
    draw(STILL_SECOND);
    if (!isMoving()) return;
    const started = performance.now();
    let frame = requestAnimationFrame(function next(now) {
      draw(STILL_SECOND + (now - started) / 1000);
      frame = requestAnimationFrame(next);
    });
    onCleanup(() => cancelAnimationFrame(frame));
  });

  return (
    <button
      type="button"
      disabled={props.disabled}
      aria-busy={props.busy}
      class={cn(
        "flex flex-col gap-1 rounded-md text-left text-muted-foreground hover:text-foreground",
        props.disabled && !props.busy && "opacity-50",
      )}
      onPointerEnter={() => setMoving(true)}
      onPointerLeave={() => setMoving(false)}
      onClick={() => props.onPlace()}
      draggable={true}
      onDragStart={({ dataTransfer }) => {
        dataTransfer?.setData(TEMPLATE_DRAG_TYPE, props.preset.slug);
        setMoving(false);
      }}
    >
      <span class="relative block w-full overflow-hidden rounded-md bg-canvas">
        <canvas ref={setCanvas} width={240} height={300} class="block w-full" />
        <Show when={props.busy}>
          <span class="absolute inset-0 grid place-items-center">
            <Spinner />
          </span>
        </Show>
      </span>
      <span class="truncate text-xs">{props.preset.name}</span>
    </button>
  );
}
