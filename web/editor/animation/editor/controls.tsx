import {
  createDoubleClickHandler,
  LabelledRow,
  SliderField,
  type SliderFieldProps,
  useSliderTransaction,
} from "@ui/controls";
import type { JSX } from "solid-js";

/** A slider whose drags are one undo step of that name. */
export function StepSlider(props: SliderFieldProps & { step?: number; stepName: string }) {
  const drag = useSliderTransaction(props.stepName);
  return <SliderField {...props} onDragStart={() => drag.begin()} onDragEnd={drag.end} />;
}

/** Sets its control back on a double press. In a text input, where that selects a word, Alt has to be held. */
export function DoubleClickReset(props: { onReset: () => void; children: JSX.Element }) {
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the control inside takes the value by keyboard
    <div
      class="flex min-w-0 flex-1 rounded-md *:rounded-[inherit]"
      onPointerDown={createDoubleClickHandler(() => props.onReset())}
      onDblClick={(event) => event.altKey && event.target instanceof HTMLInputElement && props.onReset()}
    >
      {props.children}
    </div>
  );
}

/** A row that pales while what it edits is hidden. */
export const PaleRow = (props: { label?: string; pale: boolean; children: JSX.Element }) => (
  <LabelledRow label={props.label} contentClass={props.pale ? "opacity-50" : undefined}>
    {props.children}
  </LabelledRow>
);
