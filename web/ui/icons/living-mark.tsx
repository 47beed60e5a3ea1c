/*
 * Draws an outline with an elliptical hole in it and moves the hole like an eye. `LivingMark`
 * renders the shapes and, once mounted, hands the svg and its ellipse to `animateEye`. Listeners
 * and timers there change shared state and call `wake`; `step` turns that state into attributes
 * frame by frame and stops once everything rests. The function that `animateEye` returns has to
 * run when the mark goes away, or its window listeners and blink timer would live on.
 */
import { createUniqueId, onCleanup, onMount } from "solid-js";
import { cn } from "./classes";

/** The mark is drawn in a space of 700 by 700 units, which this brings into one of 24 by 24. */
export const MARK_SPACE = "translate(-4.2312 -4.6332) scale(0.050251)";
/**
 * The eye at rest, in the 700-unit space. `step` computes from these numbers each time, so no
 * error builds up in the attributes.
 */
export const EYE = { x: 326.022, y: 331, rx: 112.2345, ry: 113.635 };
export const OUTLINE =
  "M269.7 135.4A79.6 79.6 0 0 1 382.3 135.4L521.6 274.7A79.6 79.6 0 0 1 521.6 387.3L382.3 526.6A79.6 79.6 0 0 1 269.7 526.6L130.4 387.3A79.6 79.6 0 0 1 130.4 274.7z";
const REACH = { x: 44, y: 41 };
const FOLLOW_DISTANCE_PX = 320;
const FOLLOW_SECONDS = 0.09;
const STIFFNESS = 900;
/**
 * 0.42 of the critical damping: 25.2, where 60 would just avoid overshooting. The scale therefore
 * swings past its goal before it settles.
 */
const DAMPING = 2 * Math.sqrt(STIFFNESS) * 0.42;
const CLOSE_SECONDS = 0.07;
const OPEN_SECONDS = 0.12;
const AFTER_LEAVE_MS = 260;

/** How far the eye is open, `seconds` after a blink began; null once the blink is over. */
function blinkFactor(seconds: number): number | null {
  // Both halves meet at 0.06, so the lid doesn't jump: 0.035 s gives 1 - 0.94 * 0.25 = 0.765, 0.07
  // s gives 0.06, and at about 0.19 s the blink is over.
  if (seconds < CLOSE_SECONDS) return 1 - 0.94 * (seconds / CLOSE_SECONDS) ** 2;
  const opening = (seconds - CLOSE_SECONDS) / OPEN_SECONDS;
  return opening < 1 ? 0.06 + 0.94 * (1 - (1 - opening) ** 2) : null;
}

/** Has the eye of a mark blink now and then and, once clicked, follow the pointer. Returns what ends it. */
function animateEye(mark: SVGSVGElement, eye: SVGEllipseElement): () => void {
  const offset = { x: 0, y: 0 };
  const target = { x: 0, y: 0 };
  const scale = { x: 1, y: 1 };
  const velocity = { x: 0, y: 0 };
  let hovered = false;
  let pressed = false;
  let following = false;
  let pointer: { x: number; y: number } | null = null;
  let blinkStart: number | null = null;
  let frame = 0;
  let lastTime = 0;
  const timers = new Set<ReturnType<typeof setTimeout>>();

  const after = (delayMs: number, run: () => void) => {
    const timer = setTimeout(() => {
      timers.delete(timer);
      run();
    }, delayMs);
    timers.add(timer);
  };
  const wake = () => {
    // A pending frame will pick up the new state anyway; a second request would run two loops side
    // by side.
    if (frame) return;
    lastTime = 0;
    frame = requestAnimationFrame(step);
  };
  const blink = () => {
    blinkStart = performance.now();
    wake();
  };
  const aim = () => {
    target.x = target.y = 0;
    if (following && pointer) {
      const box = mark.getBoundingClientRect();
      const dx = pointer.x - (box.left + box.width / 2);
      const dy = pointer.y - (box.top + box.height / 2);
      const distance = Math.hypot(dx, dy);
      if (distance >= 1) {
        // Dividing by the distance leaves a direction, scaled by how far away the pointer is. 160
        // px to the right gives 0.5 / 160, so `target.x` is 22; from 320 px on it stays at 44.
        // Below 1 px the eye keeps to the centre, which also avoids dividing by zero.
        const share = Math.min(1, distance / FOLLOW_DISTANCE_PX) / distance;
        target.x = dx * share * REACH.x;
        target.y = dy * share * REACH.y;
      }
    }
    wake();
  };

  function step(time: number) {
    // The first frame after a rest has no predecessor and counts as 1/60 s. The cap keeps a long
    // gap between frames from becoming one huge step.
    const seconds = lastTime ? Math.min(0.05, (time - lastTime) / 1000) : 1 / 60;
    lastTime = time;
    const wanted = pressed ? { x: 1.14, y: 0.8 } : hovered ? { x: 1.05, y: 1.05 } : { x: 1, y: 1 };
    // Makes the easing independent of the frame rate: 1/60 s covers about 17 % of what is left.
    const share = 1 - Math.exp(-seconds / FOLLOW_SECONDS);
    let resting = true;
    for (const axis of ["x", "y"] as const) {
      offset[axis] += (target[axis] - offset[axis]) * share;
      velocity[axis] += (STIFFNESS * (wanted[axis] - scale[axis]) - DAMPING * velocity[axis]) * seconds;
      scale[axis] += velocity[axis] * seconds;
      resting &&=
        Math.abs(target[axis] - offset[axis]) < 0.05 &&
        Math.abs(wanted[axis] - scale[axis]) < 0.0005 &&
        Math.abs(velocity[axis]) < 0.001;
    }
    // A frame's timestamp can lie slightly before the `performance.now()` that began the blink,
    // hence the lower bound of 0.
    const open = blinkStart === null ? null : blinkFactor(Math.max(0, time - blinkStart) / 1000);
    if (open === null) blinkStart = null;
    resting &&= blinkStart === null;
    if (resting) {
      Object.assign(offset, target);
      Object.assign(scale, wanted);
      velocity.x = velocity.y = 0;
    }
    eye.setAttribute("cx", String(EYE.x + offset.x));
    eye.setAttribute("cy", String(EYE.y + offset.y));
    eye.setAttribute("rx", String(EYE.rx * scale.x));
    eye.setAttribute("ry", String(EYE.ry * scale.y * (open ?? 1)));
    // Zero tells `wake` that the loop has stopped and may be started again.
    frame = resting ? 0 : requestAnimationFrame(step);
  }

  const scheduleBlink = () =>
    after(2800 + Math.random() * 3200, () => {
      // A hidden page skips the blink but still schedules the next one, 2.8 to 6 s later.
      if (!document.hidden) blink();
      scheduleBlink();
    });
  scheduleBlink();

  const listeners = new AbortController();
  const { signal } = listeners;
  const release = () => {
    pressed = false;
    wake();
  };
  window.addEventListener(
    "pointermove",
    (event) => {
      // Kept even while not following, so that a click can aim at once without waiting for a move.
      pointer = { x: event.clientX, y: event.clientY };
      if (following) aim();
    },
    { signal, passive: true },
  );
  document.documentElement.addEventListener(
    "pointerleave",
    () => {
      pointer = null;
      if (!following) return;
      aim();
      after(AFTER_LEAVE_MS, blink);
    },
    { signal },
  );
  // On the window, because the press may be released outside the mark.
  window.addEventListener("pointerup", release, { signal });
  window.addEventListener("pointercancel", release, { signal });
  mark.addEventListener(
    "click",
    () => {
      following = !following;
      aim();
      if (!following) after(AFTER_LEAVE_MS, blink);
    },
    { signal },
  );
  mark.addEventListener(
    "pointerdown",
    () => {
      pressed = true;
      wake();
    },
    { signal },
  );
  for (const [name, over] of [
    ["pointerenter", true],
    ["pointerleave", false],
  ] as const) {
    mark.addEventListener(
      name,
      () => {
        hovered = over;
        wake();
      },
      { signal },
    );
  }
  return () => {
    listeners.abort();
    cancelAnimationFrame(frame);
    timers.forEach(clearTimeout);
  };
}

/** The product's mark, which is an eye. */
export function LivingMark(props: { class?: string }) {
  // Ids count for the whole document; with a shared one, a second mark could be cut by the first
  // one's eye.
  const maskId = `velk-living-mark-${createUniqueId()}`;
  let mark!: SVGSVGElement;
  let eye!: SVGEllipseElement;
  onMount(() => {
    if (!matchMedia("(prefers-reduced-motion: reduce)").matches) onCleanup(animateEye(mark, eye));
  });
  return (
    <svg ref={mark} class={cn("size-6 shrink-0", props.class)} viewBox="0 0 24 24" aria-hidden="true">
      <g transform={MARK_SPACE}>
        <mask id={maskId} maskUnits="userSpaceOnUse" x="0" y="0" width="700" height="700">
          <rect width="700" height="700" fill="white" />
          <ellipse ref={eye} cx={EYE.x} cy={EYE.y} rx={EYE.rx} ry={EYE.ry} fill="black" />
        </mask>
        <path d={OUTLINE} fill="currentColor" mask={`url(#${maskId})`} />
      </g>
    </svg>
  );
}
