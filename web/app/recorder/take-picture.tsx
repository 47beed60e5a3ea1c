/*
 * Shows the take's raw film with two layers over it: a canvas for the recorded pointer, and covers
 * that hide areas. The film is read from storage by the take's id, and its video element goes to
 * the playback once its metadata is known. The canvas is redrawn when the edit or the playhead
 * changes. Covers are stored as shares of the picture, so they fit at any display size, and
 * dragging one writes back through the session's edits as a single gesture.
 */
import { clamp } from "@ground/basics";
import type { RecorderSession } from "@recorder/session";
import { readRawTake } from "@recorder/takes";
import type { RecordingEdit } from "@templates/families/recording/edit";
import { takeFrameLayout } from "@templates/families/recording/layout";
import { drawTakeFrame } from "@templates/families/recording/paint";
import { usePointerFollower } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn } from "@ui/kit";
import { createEffect, createResource, Index, Show } from "solid-js";
import { addressOf } from "./previews";
import type { TakePlayback } from "./take-playback";

/**
 * Smallest width and height of a cover as a share of the picture, which is 32 pixels across in a
 * film 1600 wide.
 */
const SMALLEST_COVER = 0.02;

type Cover = RecordingEdit["redactions"][number];

const percent = (part: number) => `${100 * part}%`;

/** The open take's film, with covers that can be moved and sized over what nobody else is to see. */
export function TakePicture(props: { session: RecorderSession; playback: TakePlayback }) {
  const { edits, state } = props.session;
  const { edit, nowMs, show } = props.playback;
  // Read once, so this component serves one take for its whole life.
  const { id, width, height } = edit().source;
  const readFilm = async () => {
    const raw = await readRawTake(id);
    // Without a file the result stays null, and no video is rendered.
    return raw && { raw };
  };
  const [film] = createResource<{ raw: File } | null>(readFilm, { initialValue: null });
  // The surrounding box is 16:9. A film at least that wide, such as 1600 × 900, fills its width; a
  // narrower one, such as 4:3, fills its height. So neither is cropped.
  const isWide = width / height >= 16 / 9;
  let picture!: HTMLDivElement;

  /** The film itself shows none. */
  const drawPointer = (canvas: HTMLCanvasElement) => {
    // The canvas has the film's own size in pixels, so drawing uses film coordinates and the
    // styles scale it to the picture.
    Object.assign(canvas, { width, height });
    const context = canvas.getContext("2d")!;
    // Tracks both the edit and the playhead, since nowMs is read inside.
    createEffect(() => {
      const { frame, ...shown } = edit();
      // The video underneath is shown bare, without frame or zoom. With padding or zooms left in,
      // the layout would put the pointer beside the place it had in the film.
      const flat = { ...shown, frame: { ...frame, padding: 0, roundness: 0, shadow: 0 }, zooms: [] };
      // The canvas is transparent over the video; without clearing, earlier pointers would remain
      // as a trail.
      context.clearRect(0, 0, width, height);
      // The last callback does nothing, so whatever drawTakeFrame leaves to it stays unpainted.
      drawTakeFrame(context, takeFrameLayout(flat, nowMs(), { width, height }), () => {});
    });
  };

  const pointer = usePointerFollower();
  function dragCover(press: PointerEvent, { id, rect }: Cover, isSize: boolean) {
    if (press.button !== 0 || state.busy) return;
    // The size grip lies inside the cover. Without this, pressing it would start a move of the
    // cover too.
    press.stopPropagation();
    press.preventDefault();
    // Rectangle and box are taken at the press, and each move is reckoned from there. A cover
    // pushed against an edge therefore comes back in step with the pointer.
    const start = { ...rect };
    const box = picture.getBoundingClientRect();
    edits.beginGesture();
    pointer.follow(press, {
      onMove(event) {
        // Pixels become shares of the picture: 80 pixels in a box 800 wide are 0.1.
        const x = (event.clientX - press.clientX) / box.width;
        const y = (event.clientY - press.clientY) / box.height;
        // For a cover with x 0.3 and width 0.4, a drag of 0.5 to the right ends at x 0.6 when
        // moving, since 0.8 would pass the edge, and at width 0.7 when sizing.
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

  // The remove button stops its press from reaching the cover, so pressing it doesn't begin a
  // drag.
  return (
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
              onLoadedMetadata={(event) => show(event.currentTarget)}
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
  );
}
