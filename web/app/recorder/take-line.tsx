/*
 * Draws the take as a line on which its ends and cuts can be moved. Times become percentages of
 * the line and pointer positions become times again, both counted from firstMs, where the usable
 * film begins. Pressing the line moves the playhead, while pressing a handle starts a gesture that
 * changes the trim or one cut. The handles answer to arrow keys too, and each change takes the
 * playhead along so that the picture shows the new edge.
 */
import { clamp, formatClockTime } from "@ground/basics";
import type { RecorderSession } from "@recorder/session";
import type { RecordingEdit } from "@templates/families/recording/edit";
import { usePointerFollower } from "@ui/controls";
import { cn } from "@ui/kit";
import { Index, Show } from "solid-js";
import { SHORTEST_MS, type TakePlayback } from "./take-playback";

/**
 * Steps of the arrow keys, the larger one with Shift.
 */
const [STEP_MS, LARGE_STEP_MS] = [100, 1000];

type Cut = RecordingEdit["cuts"][number];

/** The length of the open take, with what is kept of it and what is cut out. */
export function TakeLine(props: { session: RecorderSession; playback: TakePlayback }) {
  const { edits, state } = props.session;
  const { edit, firstMs, durationMs, trim, nowMs, seek, pause } = props.playback;
  let line!: HTMLDivElement;
  const pointer = usePointerFollower();
  // With firstMs 400 and a duration of 12,000, the time 6200 lies at 5800 / 11,600, or 50%. The
  // lower bound of 1 avoids a division by zero when nothing lies between the two.
  const share = (ms: number) => `${(100 * (ms - firstMs)) / Math.max(1, durationMs - firstMs)}%`;
  const timeAt = ({ clientX }: PointerEvent) => {
    const { left, width } = line.getBoundingClientRect();
    // The reverse of share. Positions beyond the line's ends are held to them, so a drag may leave
    // the line.
    return firstMs + clamp((clientX - left) / width, 0, 1) * (durationMs - firstMs);
  };
  const scrub = (press: PointerEvent) => {
    if (press.button !== 0) return;
    pause();
    seek(timeAt(press));
    // The press has already moved the playhead; from here on it follows the pointer.
    pointer.follow(press, { onMove: (event) => seek(timeAt(event)) });
  };
  const moveEnd = (end: "startMs" | "endMs", ms: number) => {
    // Neither end goes below firstMs, so the lead before it can't be brought back into the take.
    const next = { ...trim(), [end]: Math.max(ms, firstMs) };
    // A start is held at least SHORTEST_MS before the end, and an end at least that far after the
    // start.
    edits.setTrim(
      end === "startMs" ? Math.min(next.startMs, next.endMs - SHORTEST_MS) : next.startMs,
      Math.max(next.endMs, next.startMs + SHORTEST_MS),
    );
    // Reads the trim anew, so the playhead goes to the edge that was really set and not to the one
    // asked for.
    seek(trim()[end]);
  };
  const moveCut = ({ id, startMs, endMs }: Cut, end: "startMs" | "endMs", ms: number) => {
    // The limit is the cut's own other end, so a cut can't shrink below SHORTEST_MS or turn
    // around.
    const next = end === "startMs" ? Math.min(ms, endMs - SHORTEST_MS) : Math.max(ms, startMs + SHORTEST_MS);
    edits.updateCut(id, { [end]: next });
    seek(next);
  };

  /** One end of what is kept, or of what is cut out of it. It lies outside of what it holds. */
  const Handle = (handle: { end: "startMs" | "endMs"; label: string; cut?: Cut }) => {
    // Without a cut, the handle belongs to the trim.
    const atMs = () => (handle.cut ?? trim())[handle.end];
    const move = (cut: Cut | undefined, ms: number) =>
      cut ? moveCut(cut, handle.end, ms) : moveEnd(handle.end, ms);
    // The slider values count from firstMs: a trim start of 400 with firstMs 400 is announced as
    // 0. A start handle is shifted left by its own width, so its right edge marks the time, as the
    // left edge does for an end handle.
    return (
      <div
        role="slider"
        tabIndex={0}
        aria-label={handle.label}
        aria-valuemin={0}
        aria-valuemax={Math.round(durationMs - firstMs)}
        aria-valuenow={Math.round(atMs() - firstMs)}
        aria-valuetext={formatClockTime((atMs() - firstMs) / 1000)}
        class={cn(
          "absolute inset-y-0 z-10 grid cursor-ew-resize touch-none place-items-center outline-none focus-visible:ring-2 focus-visible:ring-ring",
          handle.cut ? "w-2 bg-muted-foreground" : "w-3 bg-primary",
          handle.end === "startMs" ? "-translate-x-full rounded-l-md" : "rounded-r-md",
        )}
        style={{ left: share(atMs()) }}
        onPointerDown={(press) => {
          if (press.button !== 0 || state.busy) return;
          // Otherwise the line below would take the same press for scrubbing and follow the
          // pointer as well.
          press.stopPropagation();
          pause();
          // Every move until the release changes the document; the gesture joins them into one
          // step for undo.
          edits.beginGesture();
          // While it lies over another one, the next cut takes its place in the list.
          const pressed = handle.cut;
          pointer.follow(press, {
            onMove: (event) => move(pressed, timeAt(event)),
            onEnd: () => edits.endGesture(),
          });
        }}
        onKeyDown={(event) => {
          // Other keys give undefined and keep their usual effect, such as Tab moving the focus.
          const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
          if (!step) return;
          event.preventDefault();
          pause();
          // Reads the current cut and time on each press, so repeated keys add up: 900 becomes
          // 1900 with Shift and Right, then 1800 with Left.
          move(handle.cut, atMs() + step * (event.shiftKey ? LARGE_STEP_MS : STEP_MS));
        }}
      >
        <span class={cn("h-3 w-0.5 rounded-full", handle.cut ? "bg-background" : "bg-primary-foreground")} />
      </div>
    );
  };

  // Only cuts whose source is "manual" get handles; the others can just be put back. The playhead
  // lets presses through to the line below it.
  return (
    <div ref={line} class="relative h-8 cursor-pointer touch-none bg-muted" onPointerDown={scrub}>
      <div
        class="absolute inset-y-0 border-primary border-y-2 bg-primary/15"
        style={{ left: share(trim().startMs), right: `calc(100% - ${share(trim().endMs)})` }}
      />
      {/* Each move makes a new record of a cut; whoever moves an end holds on to its element. */}
      <Index each={edit().cuts}>
        {(cut) => (
          <>
            <button
              type="button"
              class="absolute inset-y-0.5 bg-muted-foreground/50 hover:bg-muted-foreground/30"
              style={{ left: share(cut().startMs), right: `calc(100% - ${share(cut().endMs)})` }}
              title="Cut out. Press to put it back."
              aria-label={`Put back ${formatClockTime((cut().endMs - cut().startMs) / 1000)}`}
              onPointerDown={(press) => press.stopPropagation()}
              onClick={() => edits.removeCut(cut().id)}
            />
            <Show when={cut().source === "manual"}>
              <Handle end="startMs" label="Start of the cut" cut={cut()} />
              <Handle end="endMs" label="End of the cut" cut={cut()} />
            </Show>
          </>
        )}
      </Index>
      <div
        class="pointer-events-none absolute inset-y-0 z-10 w-0.5 -translate-x-1/2 bg-foreground"
        style={{ left: share(nowMs()) }}
      />
      <Handle end="startMs" label="Start" />
      <Handle end="endMs" label="End" />
    </div>
  );
}
