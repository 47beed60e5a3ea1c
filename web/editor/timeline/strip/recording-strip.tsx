/*
 * Draws the pieces of a recording as bars and turns presses and menu choices into edits of them.
 * RecordingStrip follows the selected recording, and RecordingPieces draws it with the actions
 * from usePieces. Each edit goes through editPieces into the template's params; the live value
 * then brings the new record back, from which the pieces are derived again. The picked piece is a
 * shared signal that holds an index, so it has to be cleared whenever that index may come to mean
 * another piece.
 */
import { splitScreenFilm } from "@document/clips";
import { keysLabel } from "@document/commands";
import { useLiveValue } from "@document/live";
import {
  lengthOf,
  type Piece,
  piecesOf,
  setPieceRate,
  trimPiece,
} from "@templates/families/recording/pieces";
import { DocumentContext, useEngine, usePointerFollower } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuSub,
  ContextMenuSubContent,
  ContextMenuSubTrigger,
  cn,
} from "@ui/kit";
import { createMemo, Index, onCleanup, Show } from "solid-js";
import { useWorld } from "../panel/list-state";
import { editPieces, pickedPiece, pickPiece, recordingOnTimeline, type StripRecording } from "./recording";
import { STRIP } from "./size";
import { BarName, FilmStrip, type StripView, useStripView } from "./strip-view";

const RATES = [0.25, 0.5, 1, 1.5, 2, 4, 8];

const useRecording = () => {
  const world = useWorld();
  return useLiveValue(recordingOnTimeline, recordingOnTimeline(world));
};

/** The film of a recording below the layers of its frame, as it was cut. */
export function RecordingStrip() {
  const engine = useEngine();
  const recording = useRecording();
  // Only the host decides whether the pieces are built anew. An edit gives a new record with the
  // same host, so the bars, and a drag in progress on one of them, survive it.
  const host = createMemo(() => recording()?.host ?? null);
  return (
    <DocumentContext.Provider value={() => engine.world}>
      <Show when={host()} keyed>
        {(_) => <RecordingPieces recording={recording} />}
      </Show>
    </DocumentContext.Provider>
  );
}

/** The pieces that a recording was cut into, and what can be done to them. */
function usePieces({ world, resolution }: StripView, recording: () => StripRecording) {
  const pieces = createMemo(() => piecesOf(recording().params));
  const pointer = usePointerFollower();
  return {
    pieces,
    /** Picks a piece. At its edges it is trimmed. */
    press(index: number, event: PointerEvent) {
      // Comes before the button test, so that a right click also picks the piece that the context
      // menu will act on.
      pickPiece(index);
      if (event.button !== 0) return;
      // The handles lie inside the bar. Where it is narrower than two of them they overlap, and
      // the left one, tested first, wins.
      const box = (event.currentTarget as Element).getBoundingClientRect();
      const edge =
        event.clientX < box.left + STRIP.handle
          ? "in"
          : event.clientX > box.right - STRIP.handle
            ? "out"
            : undefined;
      // A press between the handles picks the piece and does no more.
      if (!edge) return;
      event.preventDefault();
      // The pieces as they were at the press. Each move trims this snapshot by the whole distance
      // from the start, so moves do not pile up, and dragging back restores what was trimmed.
      const before = pieces();
      const piece = before[index];
      // Seconds of film for one pixel. At 30 fps and a resolution of 2 a second takes 60 px, so a
      // piece at double speed moves by 2 / 60 s per pixel, and a drag of 90 px trims 3 s.
      const perPixel = piece.rate / (world.frameRate * resolution());
      // Stays open for the whole drag, so that the many edits made by the moves become one history
      // entry when onEnd commits.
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
    },
    remove(index: number) {
      // The last remaining piece cannot be cut out, as a recording needs at least one. The menu
      // item is disabled for the same case, but the strip's onRemove comes here as well.
      if (pieces().length < 2) return;
      editPieces(world, recording(), "Cut recording", (now) => now.toSpliced(index, 1));
      pickPiece(null);
    },
    setRate: (index: number, rate: number) =>
      editPieces(world, recording(), "Set speed", (now) => setPieceRate(now, index, rate)),
    // One piece alone does not make the recording whole: while the params still hold slot trims,
    // the reset stays available.
    isWhole: () => pieces().length === 1 && !recording().params.__velkSlotTrims,
    // Puts one piece over the full duration at normal speed, whatever the cuts were before.
    reset: () =>
      editPieces(world, recording(), "Reset recording", (_now, params) => [
        { at: 0, in: 0, out: Number(params.durationSec), rate: 1 },
      ]),
  };
}

function RecordingPieces(props: { recording: () => StripRecording | null }) {
  const view = useStripView();
  const { world, toPixels } = view;
  // What it showed last stays until it is gone.
  const recording = createMemo<StripRecording>((before) => props.recording() ?? before!);
  const { pieces, press, remove, setRate, isWhole, reset } = usePieces(view, recording);
  const left = (piece: Piece) => view.left(piece.at);
  // With nothing picked, the menu's speed and cut act on the first piece.
  const picked = () => pickedPiece() ?? 0;
  // The signal belongs to the module and outlives this component. An index left in it would mark a
  // piece of the next recording.
  onCleanup(() => pickPiece(null));

  // Index ties each list item to a place and not to a piece object, so a trim updates the item
  // under the pointer instead of replacing it. The width has a lower bound, so a very short piece
  // can still be seen and pressed; its bar is then wider than its time.
  return (
    <FilmStrip
      view={view}
      label="Recording"
      film={{ host: recording().host, asset: recording().asset, plays: pieces(), marksPlays: false }}
      image={recording().asset.id}
      picked={pickedPiece()}
      onPick={pickPiece}
      onRemove={remove}
      menu={({ replace }) => (
        <>
          <ContextMenuItem onSelect={() => splitScreenFilm(world)}>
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
          <ContextMenuItem onSelect={replace}>Replace media</ContextMenuItem>
          <ContextMenuSeparator />
          <ContextMenuItem danger disabled={pieces().length < 2} onSelect={() => remove(picked())}>
            Cut out
            <ContextMenuShortcut>{keysLabel("Delete")}</ContextMenuShortcut>
          </ContextMenuItem>
        </>
      )}
    >
      <Index each={pieces()}>
        {(piece, index) => (
          <li
            data-recording-piece
            class={cn(
              "pointer-events-auto absolute inset-y-0 overflow-hidden rounded-sm text-clip-video-foreground outline-1 outline-border-darker -outline-offset-1",
              pickedPiece() === index && "z-10 outline-2 outline-ring",
            )}
            style={{
              left: `${left(piece())}px`,
              width: `${Math.max(STRIP.smallest, toPixels(lengthOf(piece())))}px`,
            }}
            onPointerDown={(event) => press(index, event)}
          >
            <BarName left={left(piece())} class="bg-clip-video-background">
              <Show when={piece().rate !== 1}>
                <b class="mr-1">{piece().rate}×</b>
              </Show>
              {recording().asset.name}
            </BarName>
            <i class="absolute inset-y-0 left-0 cursor-ew-resize" style={{ width: `${STRIP.handle}px` }} />
            <i class="absolute inset-y-0 right-0 cursor-ew-resize" style={{ width: `${STRIP.handle}px` }} />
          </li>
        )}
      </Index>
    </FilmStrip>
  );
}
