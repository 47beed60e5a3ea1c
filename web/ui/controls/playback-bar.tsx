/*
 * Draws a one-thumb slider and, built on it, a playback bar for a preview. Neither keeps a
 * position: the value comes in through props, a move goes out through a callback, and the thumb's
 * place follows from what the owner passes next. The bar runs its slider from 0 to 100 and
 * converts between that and seconds on the way in and out.
 */
import { clamp, formatClockTime } from "@ground/basics";
import { Icon } from "@ui/icons";
import { Button, cn, Slider, SliderFill, SliderInput, SliderThumb, SliderTrack } from "@ui/kit";

/** A thin slider with one thumb. */
export function ProgressSlider(props: {
  value: number;
  onChange: (value: number) => void;
  label: string;
  minValue?: number;
  maxValue?: number;
  /**
   * Defaults to 1. In the playback bar that is a hundredth of the duration, so 0.8 s for a preview
   * of 80 s.
   */
  step?: number;
  disabled?: boolean;
  class?: string;
  trackClass?: string;
  fillClass?: string;
  thumbClass?: string;
}) {
  const low = () => props.minValue ?? 0;
  const high = () => props.maxValue ?? 100;
  // A value out of range is drawn at the nearer end: 120 shows as 100 with the default bounds. The
  // thumb's colour depends on this too, as it changes once the value is above the low end.
  const shown = () => clamp(props.value, low(), high());
  return (
    <Slider
      data-slot="progress-slider"
      aria-label={props.label}
      value={[shown()]}
      minValue={low()}
      maxValue={high()}
      step={props.step ?? 1}
      disabled={props.disabled}
      onChange={([value]: number[]) => props.onChange(clamp(value ?? low(), low(), high()))}
      class={props.class}
    >
      <SliderTrack data-slot="progress-slider-track" class={props.trackClass}>
        <SliderFill data-slot="progress-slider-fill" class={props.fillClass} />
        <SliderThumb
          data-slot="progress-slider-thumb"
          aria-label={props.label}
          class={cn(shown() > low() ? "bg-primary" : "bg-input", props.thumbClass)}
        >
          <SliderInput aria-label={props.label} />
        </SliderThumb>
      </SliderTrack>
    </Slider>
  );
}

/** Plays, pauses and winds a small preview. It holds no media itself. */
export function PreviewPlaybackBar(props: {
  paused: boolean;
  /** Seconds, as all times here; a duration may still be unknown. */
  time: number;
  duration: number;
  onToggle: () => void;
  onSeek: (time: number) => void;
}) {
  // NaN, Infinity and 0 all fail here; the thumb then rests at 0 and moves are dropped, which
  // keeps a division by zero or a NaN from reaching the slider or onSeek. With a duration of 80, a
  // time of 20 stands at 25, and a move to 50 seeks to 40.
  const isKnown = () => Number.isFinite(props.duration) && props.duration > 0;
  return (
    <div class="flex h-11 items-center gap-2">
      <Button
        variant="ghost"
        size="icon"
        class="size-6"
        aria-label={props.paused ? "Play the preview" : "Pause the preview"}
        onClick={() => props.onToggle()}
      >
        <Icon name={props.paused ? "controls-play-filled" : "controls-pause-filled"} />
      </Button>
      <ProgressSlider
        label="Time"
        class="min-w-0 flex-1"
        trackClass="bg-foreground/20"
        fillClass="bg-foreground"
        thumbClass="bg-transparent shadow-none"
        value={isKnown() ? (props.time / props.duration) * 100 : 0}
        onChange={(value) => isKnown() && props.onSeek((value / 100) * props.duration)}
      />
      <span class="font-mono text-2xs text-muted-foreground">{formatClockTime(props.time)}</span>
    </div>
  );
}
