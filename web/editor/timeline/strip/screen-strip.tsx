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
import { readAssetFile } from "@engine/media/source";
import {
  dropClipThumbnails,
  nearestThumbnail,
  requestClipThumbnails,
  thumbnailsAt,
} from "@engine/media/thumbnails";
import { keysLabel } from "@engine/world/commands";
import { activateScene } from "@engine/world/core";
import { segmentSeconds } from "@engine/world/templates";
import { replaceTemplateMedia } from "@templates/programs";
import { barsOf, dragBar, type Grip, playsOf } from "@templates/slots/screen-times";
import { DocumentContext, useEngine, usePointerFollower } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import {
  ContextMenu,
  ContextMenuContent,
  ContextMenuItem,
  ContextMenuSeparator,
  ContextMenuShortcut,
  ContextMenuTrigger,
  cn,
  useMenuActionAfterClose,
} from "@ui/kit";
import {
  createEffect,
  createMemo,
  createResource,
  createSignal,
  Index,
  onCleanup,
  onMount,
  Show,
  untrack,
} from "solid-js";
import { ReplaceMediaPicker } from "../../templates/slots/images-section";
import { openSlotAdjust, setSelectedTemplateSlots } from "../../templates/slots/picked-slots";
import { SceneThumbnail } from "../../templates/slots/scene-thumbnail";
import { useWorld } from "../panel/list-state";
import { contentOnTimeline, type ScreenContent, setScreenTrim } from "./film-on-screen";

const GAP = 6;
const NAME_HEIGHT = 20;
const TILE = { width: 56, height: 46 };
const HEIGHT = NAME_HEIGHT + TILE.height;
/** What it takes below the last row. */
export const SCREEN_SPACE = GAP + HEIGHT + GAP;
const SMALLEST_WIDTH = 8;
const HANDLE = 7;

const ICONS: Record<ScreenContent["kind"], IconName> = {
  video: "video-small",
  image: "image-small",
  scene: "scene-frame-small",
};
const GROUNDS: Record<ScreenContent["kind"], string> = {
  video: "bg-clip-video-background text-clip-video-foreground",
  image: "bg-clip-image-background text-clip-image-foreground",
  scene: "bg-clip-scene-background text-clip-scene-foreground",
};
const STEPS: Record<Grip, string> = {
  move: "Move screen video",
  in: "Trim screen video in",
  out: "Trim screen video out",
};

const useContent = () => {
  const world = useWorld();
  return useLiveValue(contentOnTimeline, contentOnTimeline(world));
};

/** The name of what a device shows, beside its strip. */
export function ScreenLabel() {
  const content = useContent();
  return (
    <Show when={content()}>
      {(shown) => (
        <div class="flex items-center gap-1 pl-7 text-muted-foreground" style={{ height: `${HEIGHT}px` }}>
          <Icon name={ICONS[shown().kind]} />
          <span class="truncate">{shown().name}</span>
        </div>
      )}
    </Show>
  );
}

/** What the screen of a device shows, below the layers of its frame, at the times when it is seen. */
export function ScreenStrip() {
  const engine = useEngine();
  const content = useContent();
  const host = createMemo(() => content()?.host ?? null);
  return (
    <DocumentContext.Provider value={() => engine.world}>
      <Show when={host()} keyed>
        {(_) => <Strip content={content} />}
      </Show>
    </DocumentContext.Provider>
  );
}

function Strip(props: { content: () => ScreenContent | null }) {
  const world = useWorld();
  const live = <T,>(read: Parameters<typeof useLiveValue<T>>[0]) => useLiveValue(read, read(world));
  const resolution = live(timelineResolution);
  const scrollX = live(timelineScrollX);
  const scrollY = live(timelineScrollY);
  const rowsHeight = live((current) => timelineRows(current).height);
  const playhead = live(timelinePlayhead);
  const [width, setWidth] = createSignal(0);
  const [picked, setPicked] = createSignal<number | null>(null);
  // What it showed last stays until it is gone.
  const content = createMemo<ScreenContent>((before) => props.content() ?? before!);
  const bars = createMemo(() => barsOf(content()));
  const plays = createMemo(() => playsOf(content()));
  const toPixels = (seconds: number) => seconds * world.frameRate * resolution();
  const left = (at: number) => toPixels(at) - scrollX() * resolution();
  const isFilm = () => content().kind === "video";
  const key = () => world.components.Key[content().host] ?? "";

  let root!: HTMLDivElement;
  let canvas!: HTMLCanvasElement;
  onMount(() => {
    const sizes = new ResizeObserver(() => setWidth(root.clientWidth));
    sizes.observe(root);
    const leave = ({ target }: PointerEvent) => {
      if (!(target as Element).closest?.("[data-screen-bar], [role=menu]")) setPicked(null);
    };
    window.addEventListener("pointerdown", leave, { capture: true });
    onCleanup(() => {
      sizes.disconnect();
      window.removeEventListener("pointerdown", leave, { capture: true });
    });
  });

  // Pictures

  /** Pictures are kept by clip; no clip has this number. */
  const clipId = -1 - content().host;
  onCleanup(() => dropClipThumbnails(clipId));
  const request = createMemo(() => {
    const { asset } = content();
    const seen = plays().filter(
      (play) => left(play.at) < width() && left(play.at + segmentSeconds(play)) > 0,
    );
    return {
      clipId,
      asset: asset!,
      fps: world.frameRate,
      firstFrame: Math.min(...seen.map((play) => play.in)) * world.frameRate,
      lastFrame: Math.max(...seen.map((play) => play.out)) * world.frameRate,
      ...TILE,
      interval: TILE.width / resolution(),
    };
  });
  const made = live(() => {
    const wanted = untrack(request);
    if (!untrack(isFilm) || !Number.isFinite(wanted.firstFrame)) return "";
    requestClipThumbnails(wanted);
    const pictures = thumbnailsAt(wanted, wanted.firstFrame);
    return `${pictures.length} ${pictures.at(-1)?.timestamp} ${pictures[0]?.timestamp}`;
  });
  const [photo] = createResource(
    () => (content().kind === "image" ? content().asset : null),
    async (asset) =>
      createImageBitmap(await readAssetFile(asset), { resizeHeight: 2 * TILE.height }).catch(() => null),
  );
  /** The picture at a place in a play, and how wide it is. */
  const tileAt = (second: number): { image: CanvasImageSource; width: number } | null => {
    const still = photo();
    if (still) return { image: still, width: Math.max(8, (TILE.height * still.width) / still.height) };
    const frame = second * world.frameRate;
    const found = isFilm() ? nearestThumbnail(thumbnailsAt(request(), frame), frame).thumbnail : null;
    return found && { image: found.canvas, width: TILE.width };
  };
  createEffect(() => {
    made();
    const ratio = devicePixelRatio;
    canvas.width = Math.max(1, Math.round(width() * ratio));
    canvas.height = TILE.height * ratio;
    const context = canvas.getContext("2d")!;
    context.scale(ratio, ratio);
    context.fillStyle = getComputedStyle(canvas).color;
    for (const [index, play] of plays().entries()) {
      const [start, length] = [left(play.at), toPixels(segmentSeconds(play))];
      if (start > width() || start + length < 0) continue;
      context.save();
      context.beginPath();
      context.rect(start, 0, length, TILE.height);
      context.clip();
      const step = tileAt(play.in)?.width ?? TILE.width;
      for (
        let x = start + Math.max(0, Math.floor(-start / step)) * step;
        x < Math.min(width(), start + length);
      ) {
        const second = play.in + ((x - start) / (world.frameRate * resolution())) * (play.rate ?? 1);
        const tile = tileAt(second);
        if (tile) context.drawImage(tile.image, x, 0, step, TILE.height);
        x += step;
      }
      // Where it begins anew.
      if (index > 0 && !content().trim?.segments) context.fillRect(start, 0, 2, TILE.height);
      context.restore();
    }
  });

  // What can be done to it

  const pointer = usePointerFollower();
  const open = () => {
    const { scene } = content();
    if (scene !== null) activateScene(world, scene);
    else openSlotAdjust(key(), 0);
  };
  /** Where a bar's film ends for the first time: that end is what can be dragged. */
  const firstEnd = (index: number) => {
    if (content().trim?.segments) return bars()[index].end;
    const [first] = plays();
    return first ? first.at + segmentSeconds(first) : bars()[index].end;
  };
  const press = (index: number, event: PointerEvent) => {
    setPicked(index);
    setSelectedTemplateSlots(key(), new Set([0]));
    if (event.button !== 0 || content().kind === "image") return;
    const at = event.clientX - root.getBoundingClientRect().left;
    const grip: Grip = !isFilm()
      ? "move"
      : Math.abs(at - left(firstEnd(index))) <= HANDLE
        ? "out"
        : at - left(bars()[index].at) <= HANDLE
          ? "in"
          : "move";
    event.preventDefault();
    const before = content();
    const perPixel = 1 / (world.frameRate * resolution());
    world.history.startTransaction(STEPS[grip]);
    pointer.follow(event, {
      onMove: ({ clientX }) =>
        setScreenTrim(
          world,
          before,
          STEPS[grip],
          dragBar(before, index, grip, (clientX - event.clientX) * perPixel),
        ),
      onEnd: () => world.history.commitTransaction(),
    });
  };

  const afterMenu = useMenuActionAfterClose();
  const [isReplacing, setReplacing] = createSignal(false);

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
        <ContextMenu>
          <ContextMenuTrigger as="ul" aria-label="On the screen" class="absolute inset-0">
            <Index each={bars()}>
              {(bar, index) => (
                <li
                  data-screen-bar
                  title={isFilm() ? "Drag to move, edges to trim, double-click to adjust" : undefined}
                  class={cn(
                    "pointer-events-auto absolute inset-y-0 overflow-hidden rounded-sm outline-1 outline-border-darker -outline-offset-1",
                    GROUNDS[content().kind],
                    picked() === index && "outline-2 outline-ring",
                  )}
                  style={{
                    left: `${left(bar().at)}px`,
                    width: `${Math.max(SMALLEST_WIDTH, toPixels(bar().end - bar().at))}px`,
                  }}
                  onPointerDown={(event) => press(index, event)}
                  onDblClick={open}
                >
                  <span
                    class="block truncate px-1.5 text-2xs"
                    style={{
                      "line-height": `${NAME_HEIGHT}px`,
                      "padding-left": `${Math.max(0, -left(bar().at)) + 6}px`,
                    }}
                  >
                    {content().name}
                  </span>
                  <Show when={content().kind === "scene" && content().scene !== null}>
                    <span
                      class="absolute left-0"
                      style={{ top: `${NAME_HEIGHT}px`, height: `${TILE.height}px`, width: "82px" }}
                    >
                      <SceneThumbnail scene={content().scene!} />
                    </span>
                  </Show>
                  <Show when={isFilm()}>
                    <i class="absolute inset-y-0 left-0 cursor-ew-resize" style={{ width: `${HANDLE}px` }} />
                    <i
                      class="absolute inset-y-0 cursor-ew-resize"
                      style={{
                        width: `${2 * HANDLE}px`,
                        left: `${toPixels(firstEnd(index) - bar().at) - HANDLE}px`,
                      }}
                    />
                  </Show>
                </li>
              )}
            </Index>
          </ContextMenuTrigger>
          <ContextMenuContent onCloseAutoFocus={afterMenu.onCloseAutoFocus}>
            <ContextMenuItem disabled={!isFilm()} onSelect={() => splitAtPlayhead(world)}>
              Split
              <ContextMenuShortcut>{keysLabel("Mod+B")}</ContextMenuShortcut>
            </ContextMenuItem>
            <ContextMenuItem
              disabled={!content().trim}
              onSelect={() => setScreenTrim(world, content(), "Reset screen timing", null)}
            >
              Reset trim
            </ContextMenuItem>
            <ContextMenuSeparator />
            <ContextMenuItem onSelect={() => afterMenu.arm(() => setReplacing(true))}>
              Replace media
            </ContextMenuItem>
            <ContextMenuItem onSelect={() => afterMenu.arm(open)}>
              {content().kind === "scene" ? "Open scene" : "Adjust media"}
            </ContextMenuItem>
          </ContextMenuContent>
        </ContextMenu>
        <canvas
          ref={canvas}
          class="pointer-events-none absolute left-0 w-full text-clip-video-foreground"
          style={{ top: `${NAME_HEIGHT}px`, height: `${TILE.height}px` }}
        />
        <i
          class="pointer-events-none absolute -inset-y-1.5 w-px bg-ring"
          style={{ left: `${(playhead() - scrollX()) * resolution()}px` }}
        />
      </div>
      <ReplaceMediaPicker
        anchor={() => root}
        open={isReplacing()}
        image={content().asset?.id}
        onClose={() => setReplacing(false)}
        onPick={(image) => replaceTemplateMedia(world, content().host, 0, [image])}
      />
    </div>
  );
}
