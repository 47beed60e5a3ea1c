import { createEffect, createSignal, on } from "solid-js";
import { clampTo, formatToStep, parseSliderText, roundToStep } from "./arithmetic";

export interface SliderValueProps {
  value: number;
  onChange: (value: number) => void;
  min?: number;
  max?: number;
  step?: number;
  format?: (value: number) => string;
  /**
   * Callers that hear about drags make the undo step themselves. A press of an arrow key is a drag of its own, so
   * that nothing stays open while the person leaves the field standing; those of one visit become one step.
   */
  onDragStart?: (value: number) => void;
  onDragEnd?: (value: number) => void;
}

export type SliderValue = ReturnType<typeof createSliderValue>;

/** What a slider shows, which runs ahead of its owner's value, and how it is written and read. */
export function createSliderValue(props: SliderValueProps) {
  const min = () => props.min ?? 0;
  const max = () => props.max ?? 100;
  const range = () => max() - min();
  const step = () => (Number.isFinite(props.step) && props.step! > 0 ? props.step! : 1);
  const within = (value: number) => clampTo(value, min(), max());
  const format = (value: number) => props.format?.(value) ?? formatToStep(value, step());
  /** Shares can be shown as percent, and seconds as frames: how many of the shown units the value's own unit is. */
  const shownUnits = () => {
    const shownAt = (value: number) => parseSliderText(format(value)) ?? Number.NaN;
    const [half, whole] = [shownAt(max() / 2), shownAt(max())];
    const units = whole / max();
    // Half of it may have been rounded up.
    const isSteady =
      units > 0 && (Math.abs((2 * half) / whole - 1) < 0.05 || Math.abs(half - whole / 2) <= 0.5);
    return isSteady && Math.abs(units - 1) > 0.05 ? units : 1;
  };

  const [shown, setShown] = createSignal(props.value);
  const follow = () => setShown(props.value);
  createEffect(on(() => props.value, follow, { defer: true }));
  const set = (value: number) => {
    const next = within(value);
    setShown(next);
    props.onChange(next);
  };
  return {
    shown,
    /** Shows the owner's value again. */
    follow,
    set,
    /** Sets a value as a drag that ends at once. */
    setAtOnce(start: number, value: number) {
      props.onDragStart?.(start);
      set(value);
      props.onDragEnd?.(shown());
    },
    min,
    range,
    step,
    within,
    snapped: (value: number, grain = step()) => within(roundToStep(value, grain)),
    /** How far into the range a value lies. */
    fraction: (value: number) => (within(value) - min()) / (range() || 1),
    format,
    readText(text: string): number | null {
      const number = parseSliderText(text);
      return number === null ? null : number / shownUnits();
    },
  };
}
