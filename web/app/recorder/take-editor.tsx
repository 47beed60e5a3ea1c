/*
 * Lays out the editor for a take: the picture with its covers, the time line, and the buttons that
 * cut, cover, mute and undo. One playback is made here and shared by picture and line, so both
 * follow the same playhead and trim. Changes go through the session's edits, and the display
 * follows the document they produce. Cutting and covering first pause the playback, so the
 * playhead stands still while they work.
 */
import { keyOf } from "@document/commands/keys";
import { formatClockTime } from "@ground/basics";
import type { RecorderSession } from "@recorder/session";
import { keptDurationMs } from "@templates/families/recording/time-map";
import { Icon } from "@ui/icons";
import { Button, toast } from "@ui/kit";
import { Show } from "solid-js";
import { TakeLine } from "./take-line";
import { TakePicture } from "./take-picture";
import { createTakePlayback } from "./take-playback";

/** Shows the open take, and takes away from it what nobody else is to see. */
export function TakeEditor(props: { session: RecorderSession }) {
  const { edits } = props.session;
  const playback = createTakePlayback(props.session);
  const { edit, durationMs, trim, nowMs, isPlaying, play, pause } = playback;
  // Read once: the sound button is there or not for the life of this component.
  const { hasAudio } = edit().source;
  const isBusy = () => props.session.state.busy;

  function cutHere() {
    pause();
    // A falsy result means that no cut could be made at the playhead, which is told instead of
    // passing silently.
    if (!edits.addCut(nowMs())) toast("There is nothing left to cut out here.");
  }
  async function cutWaiting() {
    pause();
    try {
      // Zero is an ordinary outcome with its own message. Only a rejection reaches the catch
      // below.
      const count = await edits.removeIdle();
      if (!count) toast("Nothing to cut out: something always moves or is heard.");
    } catch {
      toast.error("Nothing was cut out: the recording’s sound can’t be read.");
    }
  }
  function cover() {
    pause();
    // Adding the cover and stretching it are two edits; the gesture makes them one step for undo.
    edits.beginGesture();
    // The new cover is found by comparing ids from before and after, and if none was added,
    // nothing is stretched.
    const known = new Set(edit().redactions.map((one) => one.id));
    edits.addRedaction(trim().startMs);
    const added = edit().redactions.find((one) => !known.has(one.id));
    // Whoever lengthens the film later doesn't uncover it.
    if (added) edits.updateRedaction(added.id, { startMs: 0, endMs: durationMs });
    edits.endGesture();
  }

  // The length shown is what remains after trim and cuts, in seconds, not the length of the film.
  return (
    <section
      aria-label="Recording"
      class="flex min-w-0 flex-col"
      onKeyDown={(event) => {
        const key = keyOf(event);
        // Other keys go on untouched, and so do z and y without Ctrl or the command key.
        if (!["z", "y"].includes(key) || !(event.ctrlKey || event.metaKey)) return;
        // Keeps the browser's own undo from acting on the same key press, for instance in a text
        // field.
        event.preventDefault();
        // Redo answers to both customs, Shift with z as well as y.
        if (event.shiftKey || key === "y") edits.redo();
        else edits.undo();
      }}
    >
      <TakePicture session={props.session} playback={playback} />
      <div class="flex items-center gap-3 px-4 pt-3">
        <Button
          variant="ghost"
          size="icon"
          aria-label={isPlaying() ? "Pause" : "Play"}
          onClick={() => (isPlaying() ? pause() : play())}
        >
          <Icon name={isPlaying() ? "controls-pause-filled" : "controls-play-filled"} />
        </Button>
        {/* The handles lie outside of what they hold. */}
        <div class="min-w-0 flex-1 px-3">
          <TakeLine session={props.session} playback={playback} />
        </div>
        <span class="text-muted-foreground text-sm tabular-nums" title="Length">
          {formatClockTime(keptDurationMs(trim(), edit().cuts) / 1000)}
        </span>
      </div>
      <div class="flex flex-wrap gap-2 px-4 py-3">
        <Button variant="secondary" disabled={isBusy()} onClick={cover}>
          <Icon name="eye-off" />
          Cover an area
        </Button>
        <Button variant="secondary" disabled={isBusy()} onClick={cutHere}>
          Cut out a part
        </Button>
        <Button variant="secondary" disabled={isBusy()} onClick={cutWaiting}>
          Cut out waiting
        </Button>
        <Show when={hasAudio}>
          <Button
            variant="secondary"
            disabled={isBusy()}
            onClick={() => edits.setAudio({ muted: !edit().audio.muted })}
          >
            <Icon name={edit().audio.muted ? "mute" : "audio-on"} />
            {edit().audio.muted ? "Sound off" : "Sound on"}
          </Button>
        </Show>
        <Button variant="ghost" disabled={isBusy()} onClick={() => edits.undo()}>
          <Icon name="undo-3" />
          Undo
        </Button>
      </div>
    </section>
  );
}
