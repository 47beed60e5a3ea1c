/*
 * Builds the panel for one slot: a preview that can be cropped, facts about the file, the sections
 * with its settings, and a button to replace it. One editing object is made here and handed to the
 * panel and to the large view alike, so both show and change the same slot. Gestures in the
 * picture and arrow keys in the large view end in the same `write`. Everything hangs on the slot
 * and its asset being there; when either goes, the panel goes too.
 */
import { runCommand } from "@document/commands";
import { keysOf } from "@document/commands/keys";
import { assetsRevision } from "@document/sources";
import { CropGestures, MediaFillView } from "@editor/media-fill";
import { LabelledRow, SegmentedToggle, useWorld } from "@ui/controls";
import { Button, CloseButton, Dialog, DialogContent, DialogTitle, TooltipIconButton } from "@ui/kit";
import { createSignal, onCleanup, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { positionOf, withPosition } from "./crop-values";
import { ReplaceMediaPicker } from "./images-section";
import { closeSlotAdjustFor } from "./picked-slots";
import { createSlotEditing, type SlotEditing } from "./slot-editing";
import { useSlotList } from "./slot-list";
import { SlotSections } from "./slot-sections";
import { ArtboardCopyChip } from "./small-controls";

/** Edits the picture or film in one slot. It stands in place of the template's settings. */
export function SlotImageEditor(props: { host: number; edited: EditedTemplate; at: number }) {
  const world = useWorld();
  // The host is read once, when the component is created. The index isn't: `props.at` is read anew
  // each time, so choosing another screen needs no new list.
  const list = useSlotList(props.host, props.edited);
  const slot = () => list.slots()[props.at];
  const asset = () => {
    // The result is dropped: it is called for being tracked, so that the lookup below runs again
    // when assets change.
    assetsRevision(world);
    return world.assets.get(slot()?.image ?? "");
  };
  const close = () => closeSlotAdjustFor(list.key);
  const [isLarge, setLarge] = createSignal(false);
  return (
    <Show when={slot() && asset()}>
      {(shown) => {
        // `Show` calls this function once for as long as its condition holds, and `shown` is an
        // accessor. Replacing the picture therefore keeps this object, its seek state and an open
        // large view. `props` is passed whole so that the index stays live.
        const editing = createSlotEditing(props, list, shown);
        return (
          <>
            <header class="flex h-10 shrink-0 items-center border-t pr-2 pl-1 font-semibold">
              <TooltipIconButton icon="chevron-left" label="Back to the template" onClick={close} />
              <span class="min-w-0 flex-1 truncate">Adjust file</span>
              <Show when={editing.frame()}>
                <TooltipIconButton
                  icon="expand-canvas"
                  label="Edit in a larger view"
                  onClick={() => setLarge(true)}
                />
              </Show>
            </header>
            <div class="pr-2 pl-3">
              <Picture editing={editing} height={240} />
            </div>
            <div class="flex flex-col px-3 py-2">
              <span class="truncate" title={shown().name}>
                {shown().name || "Untitled"}
              </span>
              <span class="text-muted-foreground">{editing.facts()}</span>
              <Show when={editing.shape()}>
                {(artboard) => <ArtboardCopyChip artboard={artboard()} label="Artboard" />}
              </Show>
            </div>
            <Show when={list.labels().length > 1 && list.slots().length > 1}>
              <LabelledRow label="Screen" class="px-3 pb-2">
                <SegmentedToggle
                  label="Screen"
                  items={() =>
                    list
                      .labels()
                      .slice(0, list.slots().length)
                      .map((label, value) => ({ label, value }))
                  }
                  value={() => props.at}
                  onChange={list.open}
                />
              </LabelledRow>
            </Show>
            <SlotSections editing={editing} />
            <ReplaceButton editing={editing} />
            <Dialog open={isLarge() && editing.frame() !== null} onOpenChange={setLarge}>
              <LargeView editing={editing} onClose={() => setLarge(false)} />
            </Dialog>
          </>
        );
      }}
    </Show>
  );
}

/**
 * Stands in for the crop where there is no frame. The picture can't be edited then, so it is never
 * written back from here.
 */
const WHOLE = { aspect: "original", scale: 1 };

function Picture(props: { editing: SlotEditing; height: number; flush?: boolean }) {
  // Taking these out of the props once is fine, as they are functions that read the current slot
  // whenever they are called.
  const { asset, slot, shape, frame, seek, write, dragStart, dragEnd } = props.editing;
  const chrome = () => {
    // A slot without a shape gets no chrome at all, while a shape that leaves out its corner
    // fraction gets square corners.
    const { cornerFrac = 0, cutout } = shape() ?? {};
    return shape() && { cornerFrac, cutout };
  };
  return (
    <CropGestures onBegin={dragStart} onEnd={dragEnd}>
      <MediaFillView
        asset={asset()}
        crop={frame() ?? WHOLE}
        editable={frame() !== null}
        height={props.height}
        flush={props.flush}
        turns={slot().look?.turns}
        look={slot().look ?? undefined}
        chrome={chrome()}
        gap={slot().look?.gap}
        tint={slot().tint?.color}
        trim={slot().trim ?? undefined}
        previewSeek={seek().seq ? seek() : undefined}
        onChange={(crop) => write({ crop })}
      />
    </CropGestures>
  );
}

function ReplaceButton(props: { editing: SlotEditing }) {
  const [isOpen, setOpen] = createSignal(false);
  // Assigned through `ref` on rendering. The picker gets it by a function, so it is read only
  // after that.
  let button!: HTMLButtonElement;
  return (
    <div class="border-t py-3 pr-2 pl-3">
      <Button
        ref={button}
        variant="secondary"
        class="w-full"
        aria-haspopup="dialog"
        aria-expanded={isOpen()}
        onClick={() => setOpen((is) => !is)}
      >
        Replace
      </Button>
      <ReplaceMediaPicker
        anchor={() => button}
        open={isOpen()}
        image={props.editing.slot().image}
        onClose={() => setOpen(false)}
        onPick={props.editing.replace}
      />
    </div>
  );
}

/**
 * Steps along the axes of the screen, where y grows downwards. An axis that is left out counts as
 * 0, and a key that isn't listed moves nothing.
 */
const ARROWS: Record<string, { x?: number; y?: number } | undefined> = {
  ArrowLeft: { x: -1 },
  ArrowRight: { x: 1 },
  ArrowUp: { y: -1 },
  ArrowDown: { y: 1 },
};
/** How much of the window the large view takes. */
const SHARE = 0.92;
/**
 * Height kept free below a video in the large view.
 */
const PLAYER_PX = 64;

/** The commands of the keys that take something back, or do it again. */
const UNDO_KEYS: Record<string, "undo" | "redo" | undefined> = {
  "mod+z": "undo",
  "shift+mod+z": "redo",
  "mod+y": "redo",
};

/** The same picture as large as the window allows, with its settings beside it. */
function LargeView(props: { editing: SlotEditing; onClose: () => void }) {
  // `sides` are those of the picture as it is turned, so a step to the right is one to the right
  // as seen.
  const { asset, shape, frame, sides, write } = props.editing;
  const [room, setRoom] = createSignal(window.innerHeight);
  const follow = () => setRoom(window.innerHeight);
  // The height is given in pixels, so it has to follow the window itself. The listener sits on the
  // window and would outlive the view without the cleanup.
  window.addEventListener("resize", follow);
  onCleanup(() => window.removeEventListener("resize", follow));
  // In a window 1000 pixels high the view takes 920. Its picture gets 918, or 854 where the asset
  // is a video and the player needs its part.
  const height = () => Math.round(room() * SHARE);
  const world = useWorld();
  // Handles keys for the whole view in a fixed order: Enter lets go of a field, undo and redo come
  // next, and what is left may move the crop. Enter isn't stopped here, but it has no arrow step,
  // so `nudge` ignores it.
  const onKeyDown = (event: KeyboardEvent & { currentTarget: HTMLElement }) => {
    const field = (event.target as Element).closest("input");
    // A dialog gives the focus back to the field that let go of it.
    if (event.key === "Enter" && field) event.currentTarget.focus({ preventScroll: true });
    // A field marked `data-typed` keeps the browser's own undo. Elsewhere, also in a field without
    // that mark, the keys act on the document.
    const command = field?.hasAttribute("data-typed") ? undefined : UNDO_KEYS[keysOf(event)];
    if (command) {
      // The browser would take back what was typed into fields, also in those behind the view.
      event.preventDefault();
      // Keeps the key from handlers further up, where it could take back a second step.
      event.stopPropagation();
      runCommand(world, command);
    } else nudge(event);
  };
  // Moves the crop by one unit, or by ten with Shift. Without a frame there is nothing to move,
  // and the key is left to the browser.
  const nudge = (event: KeyboardEvent) => {
    const step = ARROWS[event.key];
    const crop = frame();
    // Arrow keys have a meaning of their own here: they move the caret, change a value or walk
    // through a list.
    const isTyping = (event.target as Element).closest("input, textarea, [contenteditable], [role=listbox]");
    if (!step || !crop || isTyping) return;
    // Only reached once the crop will move, so arrows that aren't used here can still scroll or
    // change the focus.
    event.preventDefault();
    event.stopPropagation();
    const { x, y } = positionOf(crop, sides(), shape());
    const by = event.shiftKey ? 10 : 1;
    // Rounded before the step, so the first press lands on a whole number: from x 12.4, right
    // gives 13 and Shift with right gives 22.
    const next = { x: Math.round(x) + by * (step.x ?? 0), y: Math.round(y) + by * (step.y ?? 0) };
    // The same sides and shape go in as for `positionOf`, since the numbers mean the same place
    // only with these. Each press is an edit of its own.
    write({ crop: withPosition(crop, sides(), next, shape()) });
  };
  return (
    <DialogContent
      class="w-[92vw] max-w-none flex-row gap-0 overflow-hidden p-0"
      style={{ height: `${height()}px` }}
      showCloseButton={false}
      tabIndex={-1}
      onKeyDown={onKeyDown}
      onEscapeKeyDown={(event) => {
        // It was for the field or the panel that it was pressed in.
        if ((event.target as Element).closest("input, [data-slot=floating-inspector]"))
          event.preventDefault();
      }}
    >
      <div class="min-w-0 flex-1">
        <Picture
          editing={props.editing}
          flush
          height={height() - 2 - (asset().type === "VIDEO" ? PLAYER_PX : 0)}
        />
      </div>
      <div class="flex w-66 shrink-0 flex-col border-l text-xs">
        <header class="flex h-11 shrink-0 items-center pr-2 pl-3">
          <DialogTitle class="min-w-0 flex-1 truncate">{asset().name || "Untitled"}</DialogTitle>
          <CloseButton aria-label="Close the large view" onClick={() => props.onClose()} />
        </header>
        <div class="flex min-h-0 flex-1 flex-col overflow-y-auto [scrollbar-width:none]">
          <SlotSections editing={props.editing} />
        </div>
        <ReplaceButton editing={props.editing} />
        <Button class="mx-3 mb-3" onClick={() => props.onClose()}>
          Done
        </Button>
      </div>
    </DialogContent>
  );
}
