import { type EasingText, resolveEasing } from "@document/keyframes";
import { createMemo, onCleanup, onMount } from "solid-js";
import { easingKind, readStepCount } from "./easing-text";

const HALF_CYCLE_MS = 1000;
const DOT = 8;
const INSET = 8;

/** A dot that runs along a bar with the easing, and back with the easing reversed. */
export function EasingPreview(props: { easing: EasingText }) {
  let bar!: HTMLDivElement;
  let dot!: HTMLElement;
  // A step that rises only at its end would show nothing but the start of a hold.
  const ease = createMemo(() =>
    resolveEasing(
      easingKind(props.easing) === "hold" ? `steps(${readStepCount(props.easing)},true)` : props.easing,
    ),
  );
  onMount(() => {
    let width = 160;
    let origin: number | undefined;
    let request = requestAnimationFrame(function draw(now) {
      origin ??= now;
      const phase = ((now - origin) % (2 * HALF_CYCLE_MS)) / HALF_CYCLE_MS;
      const value = ease()(phase < 1 ? phase : 2 - phase);
      dot.style.left = `${INSET + value * (width - 2 * INSET - DOT)}px`;
      request = requestAnimationFrame(draw);
    });
    const sizes = new ResizeObserver(() => {
      width = bar.clientWidth;
    });
    sizes.observe(bar);
    onCleanup(() => {
      cancelAnimationFrame(request);
      sizes.disconnect();
    });
  });
  return (
    <div ref={bar} aria-hidden="true" class="relative h-7 min-w-0 flex-1 overflow-hidden rounded-md bg-input">
      <i ref={dot} class="absolute top-2.5 size-2 rounded-full bg-foreground" />
    </div>
  );
}
