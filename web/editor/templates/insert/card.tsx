import { hasGraphicsCard } from "@engine/page";
import { type CatalogueEntry, isFavouriteTemplate, toggleFavouriteTemplate } from "@templates/catalogue";
import { useNearViewport } from "@ui/controls";
import { Icon } from "@ui/icons";
import { cn, Spinner, toast } from "@ui/kit";
import { createEffect, createSignal, onCleanup, Show } from "solid-js";
import { TEMPLATE_DRAG_TYPE } from "../drag-type";
import { openPreview, requestStill } from "./previews";
import { Still } from "./still";

/** A pointer that only passes by moves nothing. */
const REST_MS = 120;
/** A moving card takes one part in so many of the time. */
const SHARE = 4;

/** A template with photos in it; it moves while the pointer is on it. */
export function TemplatePresetCard(props: {
  entry: CatalogueEntry;
  busy: boolean;
  disabled: boolean;
  onPlace: () => void;
}) {
  const { entry } = props;
  const { ref, isNear } = useNearViewport();
  const [still, setStill] = createSignal<string>();
  const [isMoving, setMoving] = createSignal(false);
  createEffect(() => {
    if (isNear() && !still()) onCleanup(requestStill(entry, setStill));
  });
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
          props.onPlace();
        }}
        draggable={true}
        onDragStart={({ dataTransfer, currentTarget }) => {
          dataTransfer?.setData(TEMPLATE_DRAG_TYPE, entry.key);
          currentTarget.blur();
          setMoving(false);
        }}
      >
        {/* A press that begins on a picture which then goes would be none. */}
        <span
          class="pointer-events-none relative block w-full overflow-hidden rounded-md bg-canvas outline-border-input -outline-offset-1 group-hover/card:outline"
          style={{ "aspect-ratio": entry.family?.tileRatio?.(entry.slug) ?? 3 / 4 }}
        >
          <Show when={still()}>
            {(url) => <Still url={url()} class="absolute inset-0 size-full object-cover" />}
          </Show>
          <Show when={isMoving() && !props.busy}>
            <MovingPreview entry={entry} />
          </Show>
          <Show when={entry.family?.isStill?.(entry.slug)}>
            <span class="absolute top-1 left-1 rounded-sm bg-[#000000a6] px-1.5 py-0.5 text-2xs text-white">
              Still
            </span>
          </Show>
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
      <Heart entry={entry} />
    </div>
  );
}

function MovingPreview(props: { entry: CatalogueEntry }) {
  const [isShown, setShown] = createSignal(false);
  let canvas!: HTMLCanvasElement;
  let frame = 0;
  let isGone = false;
  const timer = setTimeout(async () => {
    const family = await props.entry.family?.load();
    if (family && "open" in family && family.open.isInSpace && !hasGraphicsCard()) return;
    const preview = await openPreview(props.entry, "realtime").catch(() => null);
    if (!preview) return;
    if (isGone) return preview.release();
    onGone = preview.release;
    const context = canvas.getContext("2d")!;
    // Where most pictures were taken.
    const start = preview.loopSec * 0.45;
    await preview.prepare(start);
    if (isGone) return;
    const started = performance.now();
    let rest = 0;
    frame = requestAnimationFrame(function next() {
      frame = requestAnimationFrame(next);
      const now = performance.now();
      if (now < rest) return;
      const seconds = start + (now - started) / 1000;
      void preview.prepare(seconds);
      preview.draw(context, seconds);
      setShown(true);
      // What takes long to draw leaves most of the time to the rest of the page.
      const cost = performance.now() - now;
      rest = now + cost * SHARE;
    });
  }, REST_MS);
  let onGone = () => {};
  onCleanup(() => {
    isGone = true;
    clearTimeout(timer);
    cancelAnimationFrame(frame);
    onGone();
  });
  return (
    <canvas
      ref={canvas}
      width={264}
      height={352}
      class={cn("absolute inset-0 size-full object-cover", !isShown() && "opacity-0")}
    />
  );
}

function Heart(props: { entry: CatalogueEntry }) {
  const isLiked = () => isFavouriteTemplate(props.entry.key);
  return (
    <button
      type="button"
      aria-label={isLiked() ? "Remove from favourites" : "Add to favourites"}
      aria-pressed={isLiked()}
      class={cn(
        "absolute right-1 bottom-6 grid size-6 place-items-center rounded-sm bg-[#000000a6] text-white opacity-0 focus-visible:opacity-100 group-hover/card:opacity-100 aria-pressed:opacity-100",
      )}
      onClick={({ currentTarget }) => {
        const isAdded = toggleFavouriteTemplate(props.entry.key);
        const pop = [{ scale: 1 }, { scale: 1.25 }, { scale: 1 }];
        currentTarget.firstElementChild?.animate(pop, { duration: 180, easing: "ease-out" });
        toast.success(`“${props.entry.name}” ${isAdded ? "added to" : "removed from"} Favourites`);
      }}
    >
      <Icon name={isLiked() ? "favorited" : "favorite"} />
    </button>
  );
}
