/*
 * Draws a preset on a small canvas inside a button that places it when clicked and can also be
 * dragged. The outer effect holds the painter for as long as the card is in view. The inner effect
 * draws, and runs the animation while the pointer is on the card, so hovering or a repaint doesn't
 * open the painter again.
 */
import { drawTemplateFrame, openFamily } from "@templates/programs";
import type { FamilyContents, TemplatePreset } from "@templates/registry/family";
import { cn, Spinner } from "@ui/kit";
import { createEffect, createSignal, onCleanup, onMount, Show } from "solid-js";
import { TEMPLATE_DRAG_TYPE } from "./drag-type";

/**
 * Drawing happens in these units and is scaled to the canvas: 240 / 1080 is about 0.222, which
 * turns 1350 into the canvas's 300.
 */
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
  const [isSeen, setSeen] = createSignal(false);
  onMount(() => {
    // Several changes may arrive in one call, and the last entry tells the present state.
    const observer = new IntersectionObserver((entries) => setSeen(entries.at(-1)!.isIntersecting));
    observer.observe(canvas()!);
    onCleanup(() => observer.disconnect());
  });

  // The value means nothing; a signal without equality notifies on each set, which is all that a
  // repaint needs.
  const [isStale, setStale] = createSignal({}, { equals: false });
  // Hundreds of cards stand in the list: only those in view are drawn, and hold what they draw with.
  createEffect(() => {
    // When the card leaves the view this runs again: the cleanup below releases the painter, and
    // the effect stops here.
    const context = isSeen() && canvas()?.getContext("2d");
    if (!context) return;
    const { contents: family, preset } = props;
    const painter = openFamily(family, { mode: "realtime", repaint: () => setStale({}) });
    onCleanup(() => painter.release?.());
    const draw = (seconds: number) => {
      const scale = context.canvas.width / FRAME.width;
      context.setTransform(scale, 0, 0, scale, 0, 0);
      context.clearRect(0, 0, FRAME.width, FRAME.height);
      drawTemplateFrame(context, { family, painter }, [], preset.params, seconds, FRAME.width, FRAME.height);
    };
    createEffect(() => {
      isStale();
      draw(STILL_SECOND);
      // The still is drawn first in either case, so a card that the pointer leaves returns to it.
      if (!isMoving()) return;
      const started = performance.now();
      // `frame` is replaced on each round, so the cleanup cancels the request that is pending and
      // not the first one. Motion starts from the still: 250 ms in, the moment drawn is 0.65.
      let frame = requestAnimationFrame(function next(now) {
        draw(STILL_SECOND + (now - started) / 1000);
        frame = requestAnimationFrame(next);
      });
      onCleanup(() => cancelAnimationFrame(frame));
    });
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
