/*
 * Draws the picture slots that the chosen model offers: start and end frames, a style picture and
 * a row of reference images with a button to add more. Nothing is stored here except whether a
 * drag is over the drop area; picking, dropping and removing are reported to the parent, and the
 * slots redraw from the attachments that it passes back. For models where frames and reference
 * images exclude each other, filling one kind closes the way to the other.
 */
import type { GenerationModel } from "@contracts/generation";
import { takesEndFrame, takesReferenceImages, takesStartFrame } from "@service/studio";
import { Icon, type IconName } from "@ui/icons";
import { cn, Tooltip, TooltipContent, TooltipTrigger } from "@ui/kit";
import { createSignal, For, type JSX, Show } from "solid-js";
import { type Attachments, type GenerationReference, imageLimit, isExclusive } from "../drafts";

/**
 * "images" stands for a list, the other three for one picture each, which is why list entries are
 * removed by id and the others by slot name.
 */
export type ReferenceSlot = "images" | "start" | "end" | "style";

/**
 * Shared by the empty tiles and the add button, so that they look and react alike.
 */
const slotLook =
  "relative grid w-full place-content-center place-items-center overflow-hidden rounded-md bg-input text-muted-foreground transition-colors duration-leave hover:bg-input-hover hover:text-foreground hover:duration-0 disabled:pointer-events-none disabled:opacity-50";

/**
 * Positioned absolutely, so its parent has to be `relative`, and it must come after the preview to
 * lie on top of it.
 */
const RemoveButton = (props: { label: string; onClick: () => void }) => (
  <button
    type="button"
    aria-label={props.label}
    title={props.label}
    class="absolute top-1 right-1 grid size-5 place-items-center rounded-sm bg-black/65 text-white hover:bg-black/85"
    onClick={() => props.onClick()}
  >
    <Icon name="close-remove-small" />
  </button>
);

/**
 * Fills its nearest positioned parent and crops to fit, so the parent decides the shape. Dragging
 * is off because browsers otherwise let a person drag an image out of the page.
 */
const Preview = (props: { reference: GenerationReference }) => (
  <img
    src={props.reference.previewUrl}
    alt={props.reference.name}
    draggable={false}
    class="absolute inset-0 size-full object-cover"
  />
);

/** A place for one picture, with its name. */
function ReferenceTile(props: {
  /**
   * Also serves as the accessible name of the buttons: "Start frame" becomes "Add start frame" or
   * "Remove start frame".
   */
  label: string;
  /**
   * Hides the label from view but keeps it for screen readers.
   */
  hidesLabel?: boolean;
  /**
   * Decides between the two forms of the tile: a button to pick while undefined, the picture with
   * a remove button once set.
   */
  reference?: GenerationReference;
  icon?: IconName;
  hint?: string;
  square?: boolean;
  /**
   * Applies to the empty tile alone; a picture that is already there can still be removed.
   */
  disabled?: boolean;
  onPick: () => void;
  onRemove: () => void;
}) {
  // Used for both the empty and the filled form, so the layout doesn't jump when a picture
  // arrives.
  const shape = () => (props.square ? "aspect-square" : "aspect-video");
  const name = () => props.label.toLowerCase();
  return (
    <div class="flex min-w-0 flex-col gap-1">
      <Show
        when={props.reference}
        fallback={
          <button
            type="button"
            aria-label={`Add ${name()}`}
            disabled={props.disabled}
            class={cn(slotLook, shape())}
            onClick={() => props.onPick()}
          >
            <Icon name={props.icon ?? "image-small"} />
            <Show when={props.hint}>
              <span>{props.hint}</span>
            </Show>
          </button>
        }
      >
        {(reference) => (
          <div class={cn("relative overflow-hidden rounded-md bg-input", shape())}>
            <Preview reference={reference()} />
            <RemoveButton label={`Remove ${name()}`} onClick={() => props.onRemove()} />
          </div>
        )}
      </Show>
      <span class={cn("truncate text-muted-foreground", props.hidesLabel && "sr-only")}>{props.label}</span>
    </div>
  );
}

/** Takes files that are dropped on it. */
function DropTarget(props: { onFiles: (files: File[]) => void; children: JSX.Element }) {
  const [isOver, setOver] = createSignal(false);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the button inside does the same
    <div
      class={cn("rounded-md", isOver() && "outline-2 outline-ring")}
      onDragOver={(event) => {
        // Dragged text or links are ignored. For files, `preventDefault` is what tells the browser
        // that a drop is allowed here; without it `onDrop` wouldn't fire.
        if (!event.dataTransfer?.types.includes("Files")) return;
        event.preventDefault();
        setOver(true);
      }}
      onDragLeave={() => setOver(false)}
      onDrop={(event) => {
        // Cleared first, before the early return, since a drop isn't followed by a drag leave and
        // the outline would stay.
        setOver(false);
        const files = [...(event.dataTransfer?.files ?? [])];
        if (files.length === 0) return;
        // Keeps the browser from opening the dropped file in place of the page.
        event.preventDefault();
        props.onFiles(files);
      }}
    >
      {props.children}
    </div>
  );
}

/** The pictures that the chosen model can go by. */
export function ReferenceFields(props: {
  model: GenerationModel;
  attachments: Attachments;
  onPick: (slot: ReferenceSlot) => void;
  /**
   * Receives dropped files as they are, without a check of type or number in this component.
   */
  onFiles: (files: File[]) => void;
  onRemoveImage: (id: string) => void;
  onRemove: (slot: "start" | "end" | "style") => void;
}) {
  const images = () => props.attachments.images ?? [];
  const takesImages = () => takesReferenceImages(props.model);
  // Disables the empty frame tiles while reference images are attached to a model that can't use
  // both. The end frame also waits until there is a start frame.
  const framesWait = () => isExclusive(props.model) && images().length > 0;
  // Governs the add button and the drop area together, since one wraps the other. With a limit of
  // 4, three images leave it visible and the fourth hides it. A style picture is passed to the
  // limit as well, and for an exclusive model a start frame hides the button even when the list is
  // empty.
  const hasRoom = () =>
    images().length < imageLimit(props.model, !!props.attachments.style) &&
    !(isExclusive(props.model) && props.attachments.start);
  return (
    <>
      <Show when={takesStartFrame(props.model)}>
        <div class="grid grid-cols-2 gap-2">
          <ReferenceTile
            label="Start frame"
            reference={props.attachments.start}
            disabled={framesWait()}
            onPick={() => props.onPick("start")}
            onRemove={() => props.onRemove("start")}
          />
          <Show when={takesEndFrame(props.model)}>
            <ReferenceTile
              label="End frame"
              reference={props.attachments.end}
              disabled={framesWait() || !props.attachments.start}
              onPick={() => props.onPick("end")}
              onRemove={() => props.onRemove("end")}
            />
          </Show>
        </div>
      </Show>
      <Show when={takesImages()}>
        <div class="grid grid-cols-4 items-start gap-2">
          <Show when={props.model.styleReference}>
            <Tooltip openDelay={300}>
              <TooltipTrigger as="div">
                <ReferenceTile
                  label="Style reference"
                  hidesLabel
                  square
                  icon="ai-generate"
                  hint="Style"
                  reference={props.attachments.style}
                  onPick={() => props.onPick("style")}
                  onRemove={() => props.onRemove("style")}
                />
              </TooltipTrigger>
              <TooltipContent>
                The model borrows this image’s look — its colors, light, texture and mood.
              </TooltipContent>
            </Tooltip>
          </Show>
          <For each={images()}>
            {(reference) => (
              <div class="relative aspect-square overflow-hidden rounded-md bg-input">
                <Preview reference={reference} />
                <RemoveButton
                  label={`Remove ${reference.name}`}
                  onClick={() => props.onRemoveImage(reference.id)}
                />
              </div>
            )}
          </For>
          <Show when={hasRoom()}>
            <DropTarget onFiles={props.onFiles}>
              <button
                type="button"
                aria-label="Add references"
                title="Add references, or drop them here"
                class={cn(slotLook, "aspect-square")}
                onClick={() => props.onPick("images")}
              >
                <Icon name="plus-add" />
              </button>
            </DropTarget>
          </Show>
        </div>
      </Show>
    </>
  );
}
