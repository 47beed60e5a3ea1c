import { cn } from "@ui/kit";
import { Index } from "solid-js";

/** How loud a sound is from its beginning to its end, each part from 0 to 255. It fills its container. */
export function WaveformBars(props: {
  ref?: (element: HTMLDivElement) => void;
  peaks: ArrayLike<number>;
  class?: string;
}) {
  return (
    <div
      ref={props.ref}
      class={cn(
        "@container absolute inset-0 bg-clip-audio-background p-1 text-clip-audio-primary",
        props.class,
      )}
    >
      {/* On a small tile a bar has hardly more than a pixel: gaps would leave nothing of it. */}
      <div class="flex size-full items-center @sm:gap-px">
        <Index each={Array.from(props.peaks)}>
          {(peak) => (
            <i
              class="min-w-0 flex-1 bg-current"
              style={{ height: `${Math.min(98, Math.max(2, (peak() / 255) * 100))}%` }}
            />
          )}
        </Index>
      </div>
    </div>
  );
}
