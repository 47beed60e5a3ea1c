import {
  splitAtPlayhead,
  TIMELINE_METRICS,
  timelinePlayhead,
  timelineResolution,
  timelineScrollX,
  timelineScrollY,
} from "@engine/clips";
import { timelineRows } from "@engine/edit/rows";
import { useLiveValue } from "@engine/live";
import {
  dropClipThumbnails,
  nearestThumbnail,
  requestClipThumbnails,
  thumbnailsAt,
} from "@engine/media/thumbnails";
import { keysLabel } from "@engine/world/commands";
import {
  lengthOf,
  type Piece,
  piecesOf,
  setPieceRate,
  trimPiece,
} from "@templates/families/recording/pieces";
import { replaceTemplateMedia } from "@templates/programs";
import { DocumentContext, useEngine, usePointerFollower } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  ContextMenuTrigger,
  cn,
  useMenuActionAfterClose,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, Index, onCleanup, onMount, Show, untrack } from "solid-js";
import { ReplaceMediaPicker } from "../../templates/slots/images-section";
import { useTimeline } from "../controller-of";
import { useWorld } from "../panel/list-state";
import { editPieces, pickedPiece, pickPiece, recordingOnTimeline, type StripRecording } from "./recording";

const GAP = 6;
const NAME_HEIGHT = 20;
const TILE = { width: 56, height: 46 };
const HEIGHT = NAME_HEIGHT + TILE.height;
/** What it takes below the last row. */
export const STRIP_SPACE = GAP + HEIGHT + GAP;
const SMALLEST_WIDTH = 8;
const HANDLE = 7;
const RATES = [0.25, 0.5, 1, 1.5, 2, 4, 8];

const useRecording = () => {
  const world = useWorld();
  return useLiveValue(recordingOnTimeline, recordingOnTimeline(world));
};

/** The name of the recording, beside its strip. */
export function RecordingLabel() {
  const recording = useRecording();
  return (
    <Show when={recording()}>
      {(shown) => (
        <div class="flex items-center gap-1 pl-7 text-muted-foreground" style={{ height: `${HEIGHT}px` }}>
          <Icon name="video-small" />
          <span class="truncate">{shown().asset.name}</span>
        </div>
      )}
    </Show>
  );
}

/** The film of a recording below the layers of its frame, as it was cut. */
export function RecordingStrip() {
  const engine = useEngine();
  const recording = useRecording();
  const host = createMemo(() => recording()?.host ?? null);
  const timeline = useTimeline();
  const scene = useLiveValue((world) => world.selection.scene, engine.world.selection.scene);
  createEffect((before: { scene: number | null; film?: string } | undefined) => {
    const now = { scene: scene(), film: recording()?.asset.id };
    // A film has just come in: seconds have turned into minutes.
    if (now.scene === before?.scene && now.film && now.film !== before.film) timeline.fit();
    return now;
  });
  return (
    <DocumentContext.Provider value={() => engine.world}>
      <Show when={host()} keyed>
        {(_) => <Strip recording={recording} />}
      </Show>
    </DocumentContext.Provider>
  );
}

function Strip(props: { recording: () => StripRecording | null }) {
  const world = useWorld();
  const live = <T,>(read: Parameters<typeof useLiveValue<T>>[0]) => useLiveValue(read, read(world));
  const resolution = live(timelineResolution);
  const scrollX = live(timelineScrollX);
  const scrollY = live(timelineScrollY);
  const rowsHeight = live((current) => timelineRows(current).height);
  const playhead = live(timelinePlayhead);
  const [width, setWidth] = createSignal(0);
  // What it showed last stays until it is gone.
  const recording = createMemo<StripRecording>((before) => props.recording() ?? before!);
  const pieces = createMemo(() => piecesOf(recording().params));
  const toPixels = (seconds: number) => seconds * world.frameRate * resolution();
  const left = (piece: Piece) => toPixels(piece.at) - scrollX() * resolution();
  const widthOf = (piece: Piece) => Math.max(SMALLEST_WIDTH, toPixels(lengthOf(piece)));

  let root!: HTMLDivElement;
  let list!: HTMLElement;
  let canvas!: HTMLCanvasElement;
  onMount(() => {
    const sizes = new ResizeObserver(() => setWidth(root.clientWidth));
    sizes.observe(root);
    const leave = ({ target }: PointerEvent) => {
      const isOwn = (target as Element).closest?.("[data-recording-piece], [role=menu]");
      if (!isOwn) pickPiece(null);
    };
    window.addEventListener("pointerdown", leave, { capture: true });
    onCleanup(() => {
      sizes.disconnect();
      window.removeEventListener("pointerdown", leave, { capture: true });
      pickPiece(null);
    });
  });

  // Pictures

  /** Pictures are kept by clip; no clip has this number. */
  const clipId = -1 - recording().host;
  onCleanup(() => dropClipThumbnails(clipId));
  const request = createMemo(() => {
    const seen = pieces().flatMap((piece) => {
      const from = Math.max(0, -left(piece));
      const to = Math.min(toPixels(lengthOf(piece)), width() - left(piece));
      const sourceAt = (pixels: number) => piece.in * world.frameRate + (pixels / resolution()) * piece.rate;
      return to > from ? [sourceAt(from), sourceAt(to)] : [];
    });
    return {
      clipId,
      asset: recording().asset,
      fps: world.frameRate,
      firstFrame: Math.min(...seen),
      lastFrame: Math.max(...seen),
      ...TILE,
      interval: TILE.width / resolution(),
    };
  });
  const made = live(() => {
    const wanted = untrack(request);
    if (!Number.isFinite(wanted.firstFrame)) return "";
    requestClipThumbnails(wanted);
    const pictures = thumbnailsAt(wanted, wanted.firstFrame);
    return `${pictures.length} ${pictures.at(-1)?.timestamp} ${pictures[0]?.timestamp}`;
  });
  createEffect(() => {
    made();
    const ratio = devicePixelRatio;
    canvas.width = Math.max(1, Math.round(width() * ratio));
    canvas.height = TILE.height * ratio;
    const context = canvas.getContext("2d")!;
    context.scale(ratio, ratio);
    context.fillStyle = getComputedStyle(canvas).color;
    for (const piece of pieces()) {
      const [start, length] = [left(piece), widthOf(piece)];
      if (start > width() || start + length < 0) continue;
      context.save();
      context.beginPath();
      context.rect(start, 0, length, TILE.height);
      context.clip();
      context.fillRect(start, 0, length, TILE.height);
      const step = (TILE.width / resolution()) * piece.rate;
      for (let tile = Math.max(0, Math.floor(-start / TILE.width)); ; tile++) {
        const x = start + tile * TILE.width;
        if (x > Math.min(width(), start + length)) break;
        const frame = piece.in * world.frameRate + tile * step;
        const { thumbnail } = nearestThumbnail(thumbnailsAt(request(), frame), frame);
        if (thumbnail) context.drawImage(thumbnail.canvas, x, 0, TILE.width, TILE.height);
      }
      context.restore();
    }
  });

  // What can be done to pieces

  const pointer = usePointerFollower();
  const press = (index: number, event: PointerEvent) => {
    pickPiece(index);
    list.focus({ preventScroll: true });
    if (event.button !== 0) return;
    const box = (event.currentTarget as Element).getBoundingClientRect();
    const edge =
      event.clientX < box.left + HANDLE ? "in" : event.clientX > box.right - HANDLE ? "out" : undefined;
    if (!edge) return;
    event.preventDefault();
    const before = pieces();
    const piece = before[index];
    const perPixel = piece.rate / (world.frameRate * resolution());
    world.history.startTransaction("Trim recording");
    pointer.follow(event, {
      onMove: ({ clientX }) =>
        editPieces(world, recording(), "Trim recording", (_now, params) =>
          trimPiece(
            before,
            index,
            edge,
            piece[edge] + (clientX - event.clientX) * perPixel,
            Number(params.durationSec),
          ),
        ),
      onEnd: () => world.history.commitTransaction(),
    });
  };
  const remove = (index: number) => {
    if (pieces().length < 2) return;
    editPieces(world, recording(), "Cut recording", (now) => now.toSpliced(index, 1));
    pickPiece(null);
  };
  const setRate = (index: number, rate: number) =>
    editPieces(world, recording(), "Set speed", (now) => setPieceRate(now, index, rate));
  const reset = () =>
    editPieces(world, recording(), "Reset recording", (_now, params) => [
      { at: 0, in: 0, out: Number(params.durationSec), rate: 1 },
    ]);
  const isWhole = () => pieces().length === 1 && !recording().params.__velkSlotTrims;

  const afterMenu = useMenuActionAfterClose();
  const [isReplacing, setReplacing] = createSignal(false);
  const picked = () => pickedPiece() ?? 0;

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only keeps its menu apart from that of the tracks
    <div
      ref={root}
      data-own-menu
      class="pointer-events-none absolute inset-x-0 bottom-0 overflow-hidden"
      style={{ top: `${TIMELINE_METRICS.rulerHeight}px` }}
      onContextMenu={(event) => event.stopPropagation()}
    >
      <div
        class="absolute inset-x-0"
        style={{ top: `${rowsHeight() + GAP - scrollY()}px`, height: `${HEIGHT}px` }}
      >
        <canvas
          ref={canvas}
          class="pointer-events-none absolute left-0 w-full text-clip-video-background"
          style={{ top: `${NAME_HEIGHT}px`, height: `${TILE.height}px` }}
        />
        <ContextMenu>
          <ContextMenuTrigger
            as="div"
            ref={(element: HTMLElement) => {
              list = element;
            }}
            tabIndex={-1}
            class="absolute inset-0 outline-none"
            onKeyDown={(event: KeyboardEvent) => {
              if (!["Backspace", "Delete"].includes(event.key) || pickedPiece() === null) return;
              event.preventDefault();
              event.stopPropagation();
              remove(pickedPiece()!);
            }}
          >
            <ul aria-label="Recording">
              <Index each={pieces()}>
                {(piece, index) => (
                  <li
                    data-recording-piece
                    class={cn(
                      "pointer-events-auto absolute inset-y-0 overflow-hidden rounded-sm text-clip-video-foreground outline-1 outline-border-darker -outline-offset-1",
                      pickedPiece() === index && "z-10 outline-2 outline-ring",
                    )}
                    style={{ left: `${left(piece())}px`, width: `${widthOf(piece())}px` }}
                    onPointerDown={(event) => press(index, event)}
                  >
                    <span
                      class="block truncate bg-clip-video-background px-1.5 text-2xs"
                      style={{
                        "line-height": `${NAME_HEIGHT}px`,
                        "padding-left": `${Math.max(0, -left(piece())) + 6}px`,
                      }}
                    >
                      <Show when={piece().rate !== 1}>
                        <b class="mr-1">{piece().rate}×</b>
                      </Show>
                      {recording().asset.name}
                    </span>
                    <i class="absolute inset-y-0 left-0 cursor-ew-resize" style={{ width: `${HANDLE}px` }} />
                    <i class="absolute inset-y-0 right-0 cursor-ew-resize" style={{ width: `${HANDLE}px` }} />
                  </li>
                )}
              </Index>
            </ul>
          </ContextMenuTrigger>
          <ContextMenuContent onCloseAutoFocus={afterMenu.onCloseAutoFocus}>
            <ContextMenuItem onSelect={() => splitAtPlayhead(world)}>
              Split at playhead
              <ContextMenuShortcut>{keysLabel("Mod+B")}</ContextMenuShortcut>
            </ContextMenuItem>
            <ContextMenuSub>
              <ContextMenuSubTrigger>Speed</ContextMenuSubTrigger>
              <ContextMenuSubContent>
                {RATES.map((rate) => (
                  <ContextMenuItem onSelect={() => setRate(picked(), rate)}>
                    {rate}×
                    <Show when={pieces()[picked()]?.rate === rate}>
                      <Icon name="confirm-check" class="ml-auto" />
                    </Show>
                  </ContextMenuItem>
                ))}
              </ContextMenuSubContent>
            </ContextMenuSub>
            <ContextMenuItem disabled={isWhole()} onSelect={reset}>
              Reset cuts and speeds
            </ContextMenuItem>
            <ContextMenuItem onSelect={() => afterMenu.arm(() => setReplacing(true))}>
              Replace media
            </ContextMenuItem>
            <ContextMenuSeparator />
            <ContextMenuItem danger disabled={pieces().length < 2} onSelect={() => remove(picked())}>
              Cut out
              <ContextMenuShortcut>{keysLabel("Delete")}</ContextMenuShortcut>
            </ContextMenuItem>
          </ContextMenuContent>
        </ContextMenu>
        <i
          class="pointer-events-none absolute -inset-y-1.5 left-0 w-px bg-ring"
          style={{ transform: `translateX(${Math.floor((playhead() - scrollX()) * resolution())}px)` }}
        />
      </div>
      <ReplaceMediaPicker
        anchor={() => root}
        open={isReplacing()}
        image={recording().asset.id}
        onClose={() => setReplacing(false)}
        onPick={(image) => replaceTemplateMedia(world, recording().host, 0, [image])}
      />
    </div>
  );
}
