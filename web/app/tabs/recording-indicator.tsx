/*
 * Shows in the title bar how a recording stands, with a way back to its tab and a button to end
 * it. The phase decides the wording, and whether there is a button at all; clicks are passed up to
 * the owner of the strip.
 */
import type { DesktopRecordingState } from "@contracts/tabs";
import { arrival } from "@editor/arrival";
import { formatClockTime } from "@ground/basics";
import { Button } from "@ui/kit";
import { Show } from "solid-js";

function describeRecording({ phase, count, elapsedMs, paused }: DesktopRecordingState): string {
  const time = formatClockTime(elapsedMs / 1000);
  // The time appears in this phase alone, paused or not; 65000 ms reach formatClockTime as 65
  // seconds.
  if (phase === "recording") return `${paused ? "Paused" : "Recording"} ${time}`;
  if (phase === "countdown") return `Starting in ${count}`;
  // Any phase not named above reads as preparing.
  return phase === "finishing" ? "Saving recording…" : "Preparing recording…";
}

/** The recording that goes on in one of the tabs, in sight of all of them. */
export function RecordingIndicator(props: {
  recording: DesktopRecordingState | undefined;
  onReturn: (tabId: number) => void;
  onStop: () => void;
}) {
  /** The project that it comes into says how far it is. */
  const isToldHere = () => props.recording?.phase === "finishing" && arrival() !== null;
  return (
    <Show when={!isToldHere() && props.recording}>
      {(recording) => {
        // Both words call the same onStop; the phase changes just the label.
        const word = () => (recording().phase === "recording" ? "Stop" : "Cancel");
        return (
          // biome-ignore lint/a11y/useSemanticElements: a fieldset would announce a form.
          <div
            role="group"
            aria-label="Active recording"
            data-recording-control
            class="flex items-center gap-1"
          >
            <Button
              variant="ghost"
              aria-label="Return to active recording"
              class="gap-2"
              onClick={() => props.onReturn(recording().tabId)}
            >
              <span aria-hidden="true" class="size-2 rounded-full bg-destructive" />
              {describeRecording(recording())}
            </Button>
            <Show when={recording().phase !== "finishing"}>
              <Button variant="secondary" aria-label={`${word()} recording`} onClick={() => props.onStop()}>
                {word()}
              </Button>
            </Show>
          </div>
        );
      }}
    </Show>
  );
}
