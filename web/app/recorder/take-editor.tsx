import { clamp, formatClockTime } from "@engine/basics";
import type { RecorderSession } from "@recorder/session";
import { readRawTake } from "@recorder/takes";
import { clampRecordingTrim, type RecordingEdit } from "@templates/families/recording/edit";
import { takeFrameLayout } from "@templates/families/recording/layout";
import { drawTakeFrame } from "@templates/families/recording/paint";
import { keptDurationMs } from "@templates/families/recording/time-map";
import { usePointerFollower } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, cn, toast } from "@ui/kit";
import { createEffect, createMemo, createResource, createSignal, Index, onCleanup, Show } from "solid-js";
import { addressOf } from "./previews";

const [STEP_MS, LARGE_STEP_MS] = [100, 1000];
/** Films as the recorder leaves them tell no length; whoever jumps behind their end learns it. */
const BEHIND_ANY_END_S = 1e7;
const SMALLEST_COVER = 0.02;

type Cover = RecordingEdit["redactions"][number];
type Cut = RecordingEdit["cuts"][number];

/** Shows the open take, and takes away from it what nobody else is to see. */
export function TakeEditor(props: { session: RecorderSession }) {
  const { edits } = props.session;
  const edit = () => props.session.state.document!;
  const { id, width, height, durationMs, hasAudio } = edit().source;
  /** The film begins a little before the recording. */
  const firstMs = props.session.state.takes.find((take) => take.id === id)?.leadMs ?? 0;
  const trim = createMemo(() => clampRecordingTrim(edit()));
  const isBusy = () => props.session.state.busy;

  const readFilm = async () => {
    const raw = await readRawTake(id);
    return raw && { raw };
  };
  const [film] = createResource<{ raw: File } | null>(readFilm, { initialValue: null });
  const [nowMs, setNowMs] = createSignal(trim().startMs);
  const [isPlaying, setPlaying] = createSignal(false);
  let video: HTMLVideoElement | undefined;
  let line!: HTMLDivElement;
  let picture!: HTMLDivElement;

  // ---- Playing

  const seek = (ms: number) => {
    setNowMs(clamp(ms, firstMs, durationMs));
    if (video) video.currentTime = nowMs() / 1000;
  };
  const pause = () => {
    video?.pause();
    setPlaying(false);
  };
  let frame = 0;
  onCleanup(() => cancelAnimationFrame(frame));
  const follow = () => {
    if (!video || !isPlaying()) return;
    const ms = video.currentTime * 1000;
    const cut = edit().cuts.find(({ startMs, endMs }) => ms >= startMs && ms < endMs);
    if (ms >= trim().endMs || video.ended) {
      pause();
      setNowMs(trim().endMs);
      return;
    }
    if (cut && !video.seeking) seek(cut.endMs);
    else setNowMs(ms);
    frame = requestAnimationFrame(follow);
  };
  const play = () => {
    const { startMs, endMs } = trim();
    if (nowMs() < startMs || nowMs() >= endMs - STEP_MS) seek(startMs);
    setPlaying(true);
    void video?.play().then(follow, pause);
  };
  const learnLength = (element: HTMLVideoElement) => {
    video = element;
    if (Number.isFinite(element.duration)) return seek(nowMs());
    element.addEventListener("seeked", () => seek(nowMs()), { once: true });
    element.currentTime = BEHIND_ANY_END_S;
  };

  /** The film itself shows none. */
  const drawPointer = (canvas: HTMLCanvasElement) => {
    Object.assign(canvas, { width, height });
    const context = canvas.getContext("2d")!;
    createEffect(() => {
      const { frame, ...shown } = edit();
      const flat = { ...shown, frame: { ...frame, padding: 0, roundness: 0, shadow: 0 }, zooms: [] };
      context.clearRect(0, 0, width, height);
      drawTakeFrame(context, takeFrameLayout(flat, nowMs(), { width, height }), () => {});
    });
  };

  // ---- The line

  const pointer = usePointerFollower();
  const share = (ms: number) => `${(100 * (ms - firstMs)) / Math.max(1, durationMs - firstMs)}%`;
  const timeAt = ({ clientX }: PointerEvent) => {
    const { left, width } = line.getBoundingClientRect();
    return firstMs + clamp((clientX - left) / width, 0, 1) * (durationMs - firstMs);
  };
  const scrub = (press: PointerEvent) => {
    if (press.button !== 0) return;
    pause();
    seek(timeAt(press));
    pointer.follow(press, { onMove: (event) => seek(timeAt(event)) });
  };
  const moveEnd = (end: "startMs" | "endMs", ms: number) => {
    const next = { ...trim(), [end]: Math.max(ms, firstMs) };
    edits.setTrim(
      end === "startMs" ? Math.min(next.startMs, next.endMs - STEP_MS) : next.startMs,
      Math.max(next.endMs, next.startMs + STEP_MS),
    );
    seek(trim()[end]);
  };
  const moveCut = ({ id, startMs, endMs }: Cut, end: "startMs" | "endMs", ms: number) => {
    const next = end === "startMs" ? Math.min(ms, endMs - STEP_MS) : Math.max(ms, startMs + STEP_MS);
    edits.updateCut(id, { [end]: next });
    seek(next);
  };
  /** One end of what is kept, or of what is cut out of it. It lies outside of what it holds. */
  const Handle = (handle: { end: "startMs" | "endMs"; label: string; cut?: Cut }) => {
    const atMs = () => (handle.cut ?? trim())[handle.end];
    const move = (cut: Cut | undefined, ms: number) =>
      cut ? moveCut(cut, handle.end, ms) : moveEnd(handle.end, ms);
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
          if (press.button !== 0 || isBusy()) return;
          press.stopPropagation();
          pause();
          edits.beginGesture();
          // While it lies over another one, the next cut takes its place in the list.
          const pressed = handle.cut;
          pointer.follow(press, {
            onMove: (event) => move(pressed, timeAt(event)),
            onEnd: () => edits.endGesture(),
          });
        }}
        onKeyDown={(event) => {
          const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
          if (!step) return;
          event.preventDefault();
          pause();
          move(handle.cut, atMs() + step * (event.shiftKey ? LARGE_STEP_MS : STEP_MS));
        }}
      >
        <span class={cn("h-3 w-0.5 rounded-full", handle.cut ? "bg-background" : "bg-primary-foreground")} />
      </div>
    );
  };

  // ---- What is cut out and covered

  function cutHere() {
    pause();
    if (!edits.addCut(nowMs())) toast("There is nothing left to cut out here.");
  }
  function cutWaiting() {
    pause();
    const count = edits.removeIdle();
    if (!count) toast("Nothing to cut out: the pointer never rests for long.");
  }
  function cover() {
    pause();
    edits.beginGesture();
    const known = new Set(edit().redactions.map((one) => one.id));
    edits.addRedaction(trim().startMs);
    const added = edit().redactions.find((one) => !known.has(one.id));
    // Whoever lengthens the film later doesn't uncover it.
    if (added) edits.updateRedaction(added.id, { startMs: 0, endMs: durationMs });
    edits.endGesture();
  }
  function dragCover(press: PointerEvent, { id, rect }: Cover, isSize: boolean) {
    if (press.button !== 0 || isBusy()) return;
    press.stopPropagation();
    press.preventDefault();
    const start = { ...rect };
    const box = picture.getBoundingClientRect();
    edits.beginGesture();
    pointer.follow(press, {
      onMove(event) {
        const x = (event.clientX - press.clientX) / box.width;
        const y = (event.clientY - press.clientY) / box.height;
        edits.updateRedaction(id, {
          rect: isSize
            ? {
                ...start,
                width: clamp(start.width + x, SMALLEST_COVER, 1 - start.x),
                height: clamp(start.height + y, SMALLEST_COVER, 1 - start.y),
              }
            : {
                ...start,
                x: clamp(start.x + x, 0, 1 - start.width),
                y: clamp(start.y + y, 0, 1 - start.height),
              },
        });
      },
      onEnd: () => edits.endGesture(),
    });
  }
  const percent = (part: number) => `${100 * part}%`;
  const isWide = width / height >= 16 / 9;

  return (
    <section
      aria-label="Recording"
      class="flex min-w-0 flex-col"
      onKeyDown={(event) => {
        if (event.key !== "z" || !(event.ctrlKey || event.metaKey)) return;
        event.preventDefault();
        if (event.shiftKey) edits.redo();
        else edits.undo();
      }}
    >
      <div class="grid aspect-video place-items-center overflow-hidden bg-black">
        <div
          ref={picture}
          class={cn("relative max-h-full max-w-full", isWide ? "w-full" : "h-full")}
          style={{ "aspect-ratio": `${width} / ${height}` }}
        >
          <Show when={film.latest}>
            {(found) => (
              <video
                src={addressOf(found().raw)}
                class="size-full"
                preload="auto"
                playsinline
                muted={edit().audio.muted}
                onLoadedMetadata={(event) => learnLength(event.currentTarget)}
              />
            )}
          </Show>
          <Show when={edit().cursor.show}>
            <canvas ref={drawPointer} class="pointer-events-none absolute inset-0 size-full" />
          </Show>
          {/* Each move makes a new record of a cover; its element stays. */}
          <Index each={edit().redactions}>
            {(covered) => (
              <div
                class="group absolute cursor-move touch-none rounded-xs outline outline-white/80 backdrop-blur-xl"
                style={{
                  left: percent(covered().rect.x),
                  top: percent(covered().rect.y),
                  width: percent(covered().rect.width),
                  height: percent(covered().rect.height),
                }}
                onPointerDown={(press) => dragCover(press, covered(), false)}
              >
                <button
                  type="button"
                  aria-label="Remove cover"
                  class="absolute -top-2.5 -right-2.5 grid size-5 place-items-center rounded-full border border-white/60 bg-black/80 text-white"
                  onPointerDown={(press) => press.stopPropagation()}
                  onClick={() => edits.removeRedaction(covered().id)}
                >
                  <Icon name="close-remove-small" />
                </button>
                <span
                  class="absolute -right-1.5 -bottom-1.5 size-3 cursor-nwse-resize rounded-full border border-black/40 bg-white"
                  onPointerDown={(press) => dragCover(press, covered(), true)}
                />
              </div>
            )}
          </Index>
        </div>
      </div>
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
          <div ref={line} class="relative h-8 cursor-pointer touch-none bg-muted" onPointerDown={scrub}>
            <div
              class="absolute inset-y-0 border-primary border-y-2 bg-primary/15"
              style={{ left: share(trim().startMs), right: `calc(100% - ${share(trim().endMs)})` }}
            />
            {/* As with the covers: whoever moves an end holds on to its element. */}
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
