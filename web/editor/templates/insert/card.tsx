/*
 * Draws one catalogue entry as a button that can be pressed or dragged, with a toggle for
 * favourites beside it. The still picture is asked for once the card is near the viewport, and a
 * moving preview covers it while a mouse is over the card or the keyboard focus is on it. Placing
 * is left to the owner through `onPlace`; a drag carries the entry's key.
 */
import type { CatalogueEntry } from "@templates/catalogue";
import { isNewTemplate } from "@templates/catalogue/listing";
import { requestStill } from "@templates/catalogue/previews";
import { useNearViewport } from "@ui/controls";
import { cn, Spinner } from "@ui/kit";
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { TEMPLATE_DRAG_TYPE } from "../drag-type";
import { FavouriteTemplateToggle } from "../tile/favourite-toggle";
import { MovingPreview } from "../tile/moving-preview";
import { Still } from "../tile/still";
import { TemplateMarks } from "../tile/template-marks";

/** A template with photos in it; it moves while the pointer is on it. */
export function TemplatePresetCard(props: {
  entry: CatalogueEntry;
  /**
   * This very card is being placed: it shows the spinner and no moving preview.
   */
  busy: boolean;
  /**
   * The owner sets this while any card is being placed, this one included. That is why dimming
   * also asks that the card isn't busy.
   */
  disabled: boolean;
  onPlace: () => void;
}) {
  // Read once, so a card stays with the entry it was made for. The other props are read through
  // `props`, as they change during its life.
  const { entry } = props;
  const { ref, isNear } = useNearViewport();
  const [still, setStill] = createSignal<string>();
  const [isMoving, setMoving] = createSignal(false);
  // What requestStill returns is run as cleanup when the effect runs again or the card goes, so a
  // card scrolled away gives up its request. Once the picture is in, `still` is set and coming
  // near again asks for nothing.
  createEffect(() => {
    if (isNear() && !still()) onCleanup(requestStill(entry, setStill));
  });
  // The tile's shape comes from the family's tileRatio if it gives one and the entry has no
  // `arrived`; in other cases it is 3 / 4, so a tile 120 wide is 160 high. The height is thus
  // known before the picture is there.
  return (
    <div class={cn("group/card relative", props.disabled && !props.busy && "opacity-50")}>
      <button
        ref={ref}
        type="button"
        disabled={props.disabled}
        aria-busy={props.busy}
        class="flex w-full flex-col gap-1 rounded-md text-left text-muted-foreground hover:text-foreground"
        onPointerEnter={({ pointerType }) => setMoving(pointerType === "mouse")}
        onPointerLeave={() => setMoving(false)}
        onFocus={({ currentTarget }) => currentTarget.matches(":focus-visible") && setMoving(true)}
        onBlur={() => setMoving(false)}
        onClick={(event) => {
          // The keys are the canvas's again.
          event.currentTarget.blur();
          // The blur above has already ended the movement through onBlur.
          props.onPlace();
        }}
        draggable={true}
        onDragStart={({ dataTransfer, currentTarget }) => {
          // A drop target gets only the key under this type and has to look the entry up itself.
          dataTransfer?.setData(TEMPLATE_DRAG_TYPE, entry.key);
          currentTarget.blur();
          setMoving(false);
        }}
      >
        {/* A press that begins on a picture which then goes would be none. */}
        <span
          class="pointer-events-none relative block w-full overflow-hidden rounded-md bg-canvas outline-border-input -outline-offset-1 group-hover/card:outline"
          style={{ "aspect-ratio": (!entry.arrived && entry.family?.tileRatio?.(entry.slug)) || 3 / 4 }}
        >
          <Show when={still()}>
            {(url) => <Still url={url()} class="absolute inset-0 size-full object-cover" />}
          </Show>
          <Show when={isMoving() && !props.busy}>
            <MovingPreview template={entry.key} />
          </Show>
          <TemplateMarks
            isStill={!entry.arrived && entry.family?.isStill?.(entry.slug)}
            isNew={isNewTemplate(entry.key)}
            isDraft={entry.arrived?.isDraft}
            class="top-1 left-1"
          />
          <Show when={props.busy}>
            <span class="absolute inset-0 grid place-items-center bg-[#000000a6] text-white">
              <Spinner />
            </span>
          </Show>
        </span>
        <span class="truncate text-xs" title={entry.name}>
          {entry.name}
        </span>
      </button>
      <FavouriteTemplateToggle
        template={entry.key}
        name={entry.name}
        look="overlay"
        class="right-1 bottom-6"
      />
    </div>
  );
}
