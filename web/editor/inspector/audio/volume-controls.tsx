/*
 * Sets a volume in decibels with a knob or a fader, and draws the scales that stand beside faders
 * and meters. Neither control keeps the volume: a gesture goes out through onVolumeChange, and
 * what is drawn follows props.volume. Drags share usePressedDrag, while wheel and arrow keys write
 * through a typing step. The scales place their numbers with the conversions that faders and
 * meters use, so the two agree.
 */
import { usePointerFollower, useSliderTransaction, useTypingStep } from "@ui/controls";
import { cn } from "@ui/kit";
import { For } from "solid-js";
import { angleToVolume, FADER_DB, faderToVolume, meterPercent, volumeToAngle, volumeToFader } from "./levels";

const KNOB_RADIUS = 13;
/**
 * A wheel does not tell when it is let go, so a pause of this length counts as the end of the
 * turn.
 */
const WHEEL_REST_MS = 400;

/** Follows one press with `move` until it is released, as one undo step. */
function usePressedDrag(move: (event: PointerEvent) => void) {
  const step = useSliderTransaction("Volume");
  const pointer = usePointerFollower();
  return (press: PointerEvent) => {
    // Other buttons are left alone, and a second pointer cannot start a drag while one is being
    // followed.
    if (press.button !== 0 || pointer.isFollowing()) return;
    press.preventDefault();
    // The step has to be open before the first change, which the press itself makes below.
    step.begin();
    pointer.follow(press, { onMove: move, onEnd: step.end });
    // A press without any movement already sets the volume to the place that was hit.
    move(press);
  };
}

/** Turned like a knob: 0 dB is straight up. */
export function VolumeKnob(props: {
  volume: number;
  minDb: number;
  maxDb: number;
  onVolumeChange: (volume: number) => void;
  disabled?: boolean;
}) {
  const angle = () => volumeToAngle(props.volume, props.minDb, props.maxDb);
  const wheelStep = useTypingStep();
  let knob!: HTMLDivElement;
  let wheelRest: ReturnType<typeof setTimeout> | undefined;
  /** Where the wheel has come to; `props.volume` follows once a frame only. */
  let wheeled: number | null = null;
  const startDrag = usePressedDrag((event) => {
    const box = knob.getBoundingClientRect();
    const x = event.clientX - (box.left + box.width / 2);
    const y = event.clientY - (box.top + box.height / 2);
    // Measured clockwise from straight up; y is negated because it grows downwards on a screen. A
    // pointer level with the centre on its right gives 90°, which is 8 dB if maxDb is 12. Beyond
    // 135° the angle is clamped by angleToVolume.
    const degrees = (Math.atan2(x, -y) * 180) / Math.PI;
    props.onVolumeChange(angleToVolume(degrees, props.minDb, props.maxDb));
  });
  const onWheel = (event: WheelEvent) => {
    // Keeps the page from scrolling, which works because the listener is registered as not
    // passive.
    event.preventDefault();
    if (props.disabled || !event.deltaY) return;
    // One decibel for each event, however large its delta. Three upward events within a frame from
    // −10 reach −7; counted from props.volume they could all end at −9.
    const next = (wheeled ?? props.volume) + (event.deltaY > 0 ? -1 : 1);
    wheeled = Math.min(props.maxDb, Math.max(props.minDb, next));
    wheelStep.write(() => props.onVolumeChange(wheeled!));
    clearTimeout(wheelRest);
    // Forgets the wheel's own count, so that the next turn starts from the volume as it is then.
    wheelRest = setTimeout(() => {
      wheeled = null;
      wheelStep.end();
    }, WHEEL_REST_MS);
  };
  // Always drawn to the right from the top at (16, 3); the path is mirrored for negative angles. A
  // turn of 90° ends at (29, 16). No turn exceeds 135°, so the short arc is the right one.
  const arc = () => {
    const turn = (Math.abs(angle()) * Math.PI) / 180;
    const x = 16 + KNOB_RADIUS * Math.sin(turn);
    const y = 16 - KNOB_RADIUS * Math.cos(turn);
    return `M16 ${16 - KNOB_RADIUS}A${KNOB_RADIUS} ${KNOB_RADIUS} 0 0 1 ${x} ${y}`;
  };
  return (
    <div
      ref={knob}
      class={cn("size-[57px] shrink-0 touch-none", props.disabled && "pointer-events-none opacity-50")}
      on:wheel={{ passive: false, handleEvent: onWheel }}
      onPointerDown={(event) => !props.disabled && startDrag(event)}
    >
      <svg viewBox="0 0 32 32" class="size-full" fill="none" stroke-linecap="round" aria-hidden="true">
        <circle cx="16" cy="16" r="9.5" class="fill-input" />
        <path
          d={`M${16 - KNOB_RADIUS * Math.SQRT1_2} ${16 + KNOB_RADIUS * Math.SQRT1_2}A${KNOB_RADIUS} ${KNOB_RADIUS} 0 1 1 ${16 + KNOB_RADIUS * Math.SQRT1_2} ${16 + KNOB_RADIUS * Math.SQRT1_2}`}
          class="stroke-input"
          stroke-width="1.5"
        />
        <path
          d={arc()}
          class="stroke-ring"
          stroke-width="1.5"
          visibility={Math.abs(angle()) < 0.5 ? "hidden" : "visible"}
          transform={angle() < 0 ? "matrix(-1 0 0 1 32 0)" : undefined}
        />
        <path
          d="M16 8.500V12"
          class="stroke-foreground"
          stroke-width="1.2"
          transform={`rotate(${angle()} 16 16)`}
        />
      </svg>
    </div>
  );
}

/** Every 6 dB; those with a number in the scale are longer. */
const TICKS = Array.from({ length: 21 }, (_, at) => at % 5 === 0);

/** A slider of a mixer strip, from −60 dB at the bottom to +60 dB at the top. */
export function VolumeFader(props: {
  label: string;
  volume: number;
  onVolumeChange: (volume: number) => void;
  disabled?: boolean;
}) {
  let track!: HTMLDivElement;
  const startDrag = usePressedDrag((event) => {
    const box = track.getBoundingClientRect();
    // A track without height would divide by zero. Otherwise a press 75 px down a track of 300 is
    // 25%, which gives +30 dB.
    if (box.height) props.onVolumeChange(faderToVolume(((event.clientY - box.top) / box.height) * 100));
  });
  const step = useTypingStep();
  const onKeyDown = (event: KeyboardEvent) => {
    // Other keys pass through untouched, so Tab still leaves the slider.
    const by = event.key === "ArrowUp" ? 1 : event.key === "ArrowDown" ? -1 : 0;
    if (!by || props.disabled) return;
    event.preventDefault();
    // A held key repeats within one step; a fresh press closes the step before it.
    if (!event.repeat) step.end();
    // Shift moves by ten: from 55 up it would be 65, which is cut to 60 below.
    const next = props.volume + by * (event.shiftKey ? 10 : 1);
    step.write(() => props.onVolumeChange(Math.min(FADER_DB, Math.max(-FADER_DB, next))));
  };
  return (
    <div class={cn("flex h-full gap-0.5", props.disabled && "pointer-events-none opacity-50")}>
      <div
        ref={track}
        role="slider"
        tabIndex={props.disabled ? -1 : 0}
        aria-label={props.label}
        aria-orientation="vertical"
        aria-valuemin={-FADER_DB}
        aria-valuemax={FADER_DB}
        aria-valuenow={Math.round(props.volume)}
        aria-disabled={props.disabled}
        class="relative h-full w-3 touch-none rounded-sm"
        onPointerDown={(event) => !props.disabled && startDrag(event)}
        onKeyDown={onKeyDown}
      >
        <i class="absolute inset-y-0 left-1/2 w-0.5 -translate-x-1/2 rounded-full bg-input-fill" />
        <i
          class="absolute inset-x-0 h-2 -translate-y-1/2 rounded-xs bg-foreground"
          style={{ top: `${volumeToFader(props.volume)}%` }}
        />
      </div>
      <div class="flex h-full w-1.5 flex-col justify-between" aria-hidden="true">
        <For each={TICKS}>
          {(isMajor) => <i class={cn("h-px bg-border-input", isMajor ? "w-full" : "w-1/2")} />}
        </For>
      </div>
    </div>
  );
}

/** Numbers that stand at the heights of their decibels; `topOf` tells how far below the top, in percent. */
const LevelScale = (props: { marks: readonly number[]; topOf: (decibels: number) => number }) => (
  <div class="relative h-full w-4.5 font-mono text-2xs leading-none text-muted-foreground" aria-hidden="true">
    <For each={props.marks}>
      {(mark) => (
        <span
          class={cn("absolute right-0 -translate-y-1/2", mark === 0 && "font-medium text-foreground")}
          style={{ top: `${props.topOf(mark)}%` }}
        >
          {mark > 0 ? `+${mark}` : `${mark}`.replace("-", "−")}
        </span>
      )}
    </For>
  </div>
);

/**
 * The fader is linear in decibels, so these five stand evenly, at 0, 25, 50, 75 and 100%.
 */
export const FaderScale = () => <LevelScale marks={[60, 30, 0, -30, -60]} topOf={volumeToFader} />;

/**
 * meterPercent wants an amplitude, so the decibels are turned back into one, then counted from the
 * top. The meter reaches up to +3 dB, which puts 0 about 4.8% below the top and −24 about 42.9%.
 */
export const MeterScale = () => (
  <LevelScale
    marks={[0, -6, -12, -24, -36, -48]}
    topOf={(decibels) => 100 - meterPercent(10 ** (decibels / 20))}
  />
);
