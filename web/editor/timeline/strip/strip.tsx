/*
 * Shows a recording as a row of pieces below the timeline rows, and lets them be trimmed at their
 * edges, cut out, sped up or reset. The pieces are derived from the recording's params, and each
 * change goes through editPieces with a function that returns the new list. Which piece is picked
 * is kept outside the component, so the press, the keys and the menu share it and it must be
 * cleared when the strip goes away. A trim spans many writes, held together by one history
 * transaction.
 */
import { splitAtPlayhead } from "@engine/clips";
import { useLiveValue } from "@engine/live";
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
import { createMemo, createSignal, Index, onCleanup, Show } from "solid-js";
import { ReplaceMediaPicker } from "../../templates/slots/images-section";
import { useWorld } from "../panel/list-state";
import { editPieces, pickedPiece, pickPiece, recordingOnTimeline, type StripRecording } from "./recording";
import { STRIP } from "./size";
import { StripPictures, StripPlace, useStripView } from "./strip-view";

/**
 * Only what the menu offers. The check mark needs an exact match, so a piece with another rate
 * shows none.
 */
const RATES = [0.25, 0.5, 1, 1.5, 2, 4, 8];

const useRecording = () => {
  const world = useWorld();
  return useLiveValue(recordingOnTimeline, recordingOnTimeline(world));
};

/** The film of a recording below the layers of its frame, as it was cut. */
export function RecordingStrip() {
  const engine = useEngine();
  const recording = useRecording();
  // Edits to the same recording leave this number alone, so the strip stays mounted through them.
  // Another host builds a new strip, and the cleanup of the old one drops its pick.
  const host = createMemo(() => recording()?.host ?? null);
  return (
    <DocumentContext.Provider value={() => engine.world}>
      <Show when={host()} keyed>
        {(_) => <Strip recording={recording} />}
      </Show>
    </DocumentContext.Provider>
  );
}

/**
 * Mounted only while a recording has a host, which gives the memo below a value on its first run.
 */
function Strip(props: { recording: () => StripRecording | null }) {
  const view = useStripView();
  const { world, resolution, toPixels } = view;
  // What it showed last stays until it is gone.
  const recording = createMemo<StripRecording>((before) => props.recording() ?? before!);
  const pieces = createMemo(() => piecesOf(recording().params));
  const left = (piece: Piece) => view.left(piece.at);
  // A very short piece stays wide enough to press: 0.05 s at 60 pixels a second would be 3 pixels
  // and is drawn as 8. It can then cover the start of its neighbour.
  const widthOf = (piece: Piece) => Math.max(STRIP.smallest, toPixels(lengthOf(piece)));
  // The pick outlives this component, and its index would otherwise point into the pieces of the
  // next recording.
  onCleanup(() => pickPiece(null));
  // Both are set by refs while the markup is built, so they may be read only in handlers or once
  // it is mounted. One anchors the media picker, the other takes the focus.
  let root!: HTMLDivElement;
  let list!: HTMLElement;

  // What can be done to pieces

  const pointer = usePointerFollower();
  // Picks with any button, so that a right click sets the piece its menu is about; only the main
  // button goes on to trim.
  const press = (index: number, event: PointerEvent) => {
    pickPiece(index);
    // The list hears Delete and Backspace only while the focus is within it.
    list.focus({ preventScroll: true });
    if (event.button !== 0) return;
    const box = (event.currentTarget as Element).getBoundingClientRect();
    // The left edge is tested first and wins where the two zones of 7 pixels overlap. On a piece 8
    // pixels wide, a press at 5 trims the start and one at 7 trims the end.
    const edge =
      event.clientX < box.left + STRIP.handle
        ? "in"
        : event.clientX > box.right - STRIP.handle
          ? "out"
          : undefined;
    // A press between the edges only picks. Leaving here also means that no transaction is opened
    // without a drag to commit it.
    if (!edge) return;
    event.preventDefault();
    // The pieces as they were on the press, which every move of this drag is measured from.
    const before = pieces();
    const piece = before[index];
    // Seconds of the recording per pixel, hence the rate. At 30 frames a second, 2 pixels a frame
    // and rate 2, 30 pixels cover half a second of the timeline but one second of the recording.
    const perPixel = piece.rate / (world.frameRate * resolution());
    // Makes all writes of the drag one step to undo. It has to be open before the first move and
    // is committed at the end.
    world.history.startTransaction("Trim recording");
    // The current pieces are ignored on purpose, because the distance is counted from the press.
    // With an end at 5 s and 60 pixels a second at rate 1, moves to 30 and then 60 pixels give 5.5
    // and 6; adding to the current end would give 6.5.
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
    // The last piece has to stay. The menu disables its item for this, but the Delete key comes
    // straight here.
    if (pieces().length < 2) return;
    editPieces(world, recording(), "Cut recording", (now) => now.toSpliced(index, 1));
    // The next piece slides into the freed index, so a second Delete would cut that one too.
    pickPiece(null);
  };
  const setRate = (index: number, rate: number) =>
    editPieces(world, recording(), "Set speed", (now) => setPieceRate(now, index, rate));
  // One piece over the whole duration at normal speed replaces all cuts, trims and rates at once.
  const reset = () =>
    editPieces(world, recording(), "Reset recording", (_now, params) => [
      { at: 0, in: 0, out: Number(params.durationSec), rate: 1 },
    ]);
  // A single piece is not enough, since it may itself be trimmed or sped up; stored trims count as
  // a change too.
  const isWhole = () => pieces().length === 1 && !recording().params.__velkSlotTrims;

  const afterMenu = useMenuActionAfterClose();
  const [isReplacing, setReplacing] = createSignal(false);
  // The menu needs some piece to act on and falls back to the first. The key handler reads
  // pickedPiece itself, so without a pick it removes nothing.
  const picked = () => pickedPiece() ?? 0;

  return (
    <StripPlace
      view={view}
      ref={(element) => {
        root = element;
      }}
      parts="[data-recording-piece]"
      onLeave={() => pickPiece(null)}
    >
      <ContextMenu>
        <ContextMenuTrigger
          as="div"
          ref={(element: HTMLElement) => {
            list = element;
          }}
          tabIndex={-1}
          class="absolute inset-0 outline-none"
          onKeyDown={(event: KeyboardEvent) => {
            // Other keys, and these two without a pick, pass on untouched. Once a piece is picked
            // the event ends here, so that no handler further out deletes something as well.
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
                      "line-height": `${STRIP.nameHeight}px`,
                      "padding-left": `${Math.max(0, -left(piece())) + 6}px`,
                    }}
                  >
                    <Show when={piece().rate !== 1}>
                      <b class="mr-1">{piece().rate}×</b>
                    </Show>
                    {recording().asset.name}
                  </span>
                  <i
                    class="absolute inset-y-0 left-0 cursor-ew-resize"
                    style={{ width: `${STRIP.handle}px` }}
                  />
                  <i
                    class="absolute inset-y-0 right-0 cursor-ew-resize"
                    style={{ width: `${STRIP.handle}px` }}
                  />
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
      <StripPictures
        view={view}
        film={{ host: recording().host, asset: recording().asset, plays: pieces(), marksPlays: false }}
      />
      <ReplaceMediaPicker
        anchor={() => root}
        open={isReplacing()}
        image={recording().asset.id}
        onClose={() => setReplacing(false)}
        onPick={(image) => replaceTemplateMedia(world, recording().host, 0, [image])}
      />
    </StripPlace>
  );
}
