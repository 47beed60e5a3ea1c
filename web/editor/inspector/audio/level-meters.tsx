/*
 * Draws levels of sound as coloured bars with a thin line at the peak. Lying and standing bars
 * take their percentages from the same functions, so bar, peak line and colour zones share one
 * scale. StereoMeterPair listens to a node with a single meter and gives its levels to two bars.
 */
import { createEffect } from "solid-js";
import { meanPercent, meterPercent, peakColor, RED_FROM, type StereoLevels, YELLOW_FROM } from "./levels";
import { createVolumeMeter } from "./volume-meter";

/**
 * In percent of the bar. Silence has its peak at 0, which would otherwise leave a line at the
 * empty end.
 */
const HIDDEN_PEAK = 0.5;
/**
 * Neighbouring colours share a stop, which makes hard edges at 60% and 80% instead of a blend.
 */
const zones = (direction: "right" | "top") =>
  `linear-gradient(to ${direction}, var(--color-success) ${YELLOW_FROM}%, var(--color-warning) ${YELLOW_FROM}% ${RED_FROM}%, var(--color-destructive) ${RED_FROM}%)`;

type MeterProps = { levels: StereoLevels; channel: 0 | 1 };

/** A thin lying bar. */
export function HorizontalLevelMeter(props: MeterProps) {
  // The colours span the whole width and a cover hides the rest: at 70% it is 30% wide, and the
  // zones do not shift.
  const rms = () => meanPercent(props.levels[props.channel].rms);
  const peak = () => meterPercent(props.levels[props.channel].peak);
  return (
    <div class="relative h-0.5 w-full" style={{ background: zones("right") }}>
      <div class="absolute inset-y-0 right-0 bg-input" style={{ width: `${100 - rms()}%` }} />
      <i
        class="absolute -top-0.5 h-1.5 w-px"
        hidden={peak() <= HIDDEN_PEAK}
        style={{ left: `${peak()}%`, background: peakColor(peak()) }}
      />
    </div>
  );
}

/** A standing bar of a mixer strip. */
function VerticalLevelMeter(props: MeterProps) {
  const rms = () => meanPercent(props.levels[props.channel].rms);
  const peak = () => meterPercent(props.levels[props.channel].peak);
  return (
    <div class="relative h-full w-1.5 overflow-hidden rounded-xs bg-input">
      <div
        class="absolute inset-0"
        style={{ background: zones("top"), "clip-path": `inset(${100 - rms()}% 0 0 0)` }}
      />
      <i
        class="absolute inset-x-0 h-px"
        hidden={peak() <= HIDDEN_PEAK}
        style={{ bottom: `${peak()}%`, background: peakColor(peak()) }}
      />
    </div>
  );
}

/** Both channels of a node side by side; silent without one. */
export function StereoMeterPair(props: { node: AudioNode | null }) {
  const meter = createVolumeMeter();
  // Runs again when the node changes, and lets go of the meter's source when there is none.
  createEffect(() => (props.node ? void meter.connect(props.node) : meter.disconnect()));
  return (
    <div class="flex h-full gap-px">
      <VerticalLevelMeter levels={meter.levels()} channel={0} />
      <VerticalLevelMeter levels={meter.levels()} channel={1} />
    </div>
  );
}
