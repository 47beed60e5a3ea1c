import { createComputed, createSignal, on } from "solid-js";
import { clampTo, evaluateArithmetic, readLeadingNumber, roundToPlacesOf, roundToStep } from "./arithmetic";
import { usePointerFollower } from "./pointer-drag";
import { useSliderTransaction } from "./undo-step";

const STEPS_PER_PIXEL = 3;

export interface NumberValueProps {
  value?: number | string | null;
  /** Receives every committed number. Without it the field is a plain text input. */
  onNumber?: (value: number) => void;
  step?: number;
  /** Rounds typed numbers to finer multiples than those of the step. */
  typedStep?: number;
  min?: number;
  max?: number;
  /** Stands behind the number: "°", " s". */
  unit?: string;
  /** Writes "+" before positive numbers. */
  showSign?: boolean;
  /** How far a pixel of a drag leads; else a few steps. */
  scrubStep?: number;
  /** An empty text commits nothing instead of 0. */
  skipEmpty?: boolean;
}

/** What a number field shows, and the ways to another number: by typing, by steps and by dragging sideways. */
export function createNumberValue(props: NumberValueProps) {
  /** What is being typed; null while the field shows its value. */
  const [typed, setTyped] = createSignal<string | null>(null);
  /** A stepped value that the field has yet to show: keys may come faster than frames. */
  let ahead: number | null = null;
  const settle = () => {
    ahead = null;
  };
  createComputed(on(() => props.value, settle));
  const drag = useSliderTransaction();
  const pointer = usePointerFollower();

  /** Arrow keys and scrubbing keep the digits that they don't touch: 1.2 and a step of 0.5 give 1.7. */
  const offer = (value: number, increment: number) => {
    const next = clampTo(roundToPlacesOf(value, increment), props.min, props.max);
    ahead = next;
    props.onNumber?.(next);
    setTyped(null);
  };

  return {
    typed,
    setTyped,
    settle,
    shown() {
      let text = props.value === null || props.value === undefined ? "" : String(props.value);
      if (props.showSign && !/^[+-]/.test(text) && Number(text) > 0) text = `+${text}`;
      return props.unit && text && !text.endsWith(props.unit) ? text + props.unit : text;
    },
    commit(text: string) {
      if (!props.onNumber) return;
      const trimmed = text.trim();
      if (!trimmed && props.skipEmpty) return;
      const value = trimmed ? (evaluateArithmetic(trimmed, props.unit) ?? readLeadingNumber(trimmed)) : 0;
      if (value === null) return;
      if (props.step !== undefined && !(props.step > 0)) throw new Error("Step must be greater than 0");
      const step = props.typedStep ?? props.step;
      props.onNumber(clampTo(step ? roundToStep(value, step) : value, props.min, props.max));
    },
    /** Goes so many steps on from what the text says. */
    stepFrom(text: string, steps: number) {
      const digits = /^[+\-−]?[\d.,]*/.exec(text.trim())?.[0] ?? "";
      const step = props.step ?? 1;
      offer((ahead ?? readLeadingNumber(digits) ?? 0) + step * steps, step * Math.abs(steps));
    },
    /** Follows a pointer that drags the value sideways. */
    scrub(press: PointerEvent) {
      press.preventDefault();
      const start = readLeadingNumber(typed() ?? String(props.value ?? "")) ?? 0;
      drag.begin();
      pointer.follow(press, {
        onMove(event) {
          const pace = event.shiftKey ? 10 : 1;
          const rate = props.scrubStep ?? (props.step ?? 1) * STEPS_PER_PIXEL;
          offer(start + (event.clientX - press.clientX) * rate * pace, (props.step ?? 1) * pace);
        },
        onEnd: drag.end,
      });
    },
  };
}
