import { splitAtPlayhead } from "@engine/clips";
import { useLiveValue } from "@engine/live";
import { readAssetFile } from "@engine/media/source";
import { keysLabel } from "@engine/world/commands";
import { activateScene } from "@engine/world/core";
import { segmentSeconds } from "@engine/world/templates";
import { replaceTemplateMedia } from "@templates/programs";
import { barsOf, dragBar, type Grip, playsOf } from "@templates/slots/screen-times";
import { DocumentContext, useEngine, usePointerFollower } from "@ui/controls";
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
import { createMemo, createResource, createSignal, Index, Show } from "solid-js";
import { ReplaceMediaPicker } from "../../templates/slots/images-section";
import { openSlotAdjust, setSelectedTemplateSlots } from "../../templates/slots/picked-slots";
import { SceneThumbnail } from "../../templates/slots/scene-thumbnail";
import { useWorld } from "../panel/list-state";
import { contentOnTimeline, type ScreenContent, setScreenVideoTiming } from "./film-on-screen";
import { STRIP } from "./size";
import { StripPictures, StripPlace, useStripView } from "./strip-view";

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

/** What the screen of a device shows, below the layers of its frame, at the times when it is seen. */
export function ScreenVideoStrip() {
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
  const view = useStripView();
  const { world, resolution, toPixels, left } = view;
  const [picked, setPicked] = createSignal<number | null>(null);
  // What it showed last stays until it is gone.
  const content = createMemo<ScreenContent>((before) => props.content() ?? before!);
  const bars = createMemo(() => barsOf(content()));
  const plays = createMemo(() => playsOf(content()));
  const isFilm = () => content().kind === "video";
  const key = () => world.components.Key[content().host] ?? "";
  const [photo] = createResource(
    () => (content().kind === "image" ? content().asset : null),
    async (asset) =>
      createImageBitmap(await readAssetFile(asset), { resizeHeight: 2 * STRIP.tileHeight }).catch(() => null),
    { initialValue: null },
  );
  let root!: HTMLDivElement;
  let list!: HTMLElement;

  // What can be done to it

  const pointer = usePointerFollower();
  const open = () => {
    const { scene } = content();
    if (scene !== null) activateScene(world, scene);
    else openSlotAdjust(key(), 0);
  };
  const hint = (index: number, at: number): string => {
    const { kind, name } = content();
    if (kind === "image") return `${name} — double-click to adjust.`;
    const seconds = (time: number | undefined) => `${(time ?? 0).toFixed(1)}s`;
    if (kind === "scene")
      return `${name} — on the screen from ${seconds(at)}. Drag to move, double-click to open.`;
    const play = plays()[index];
    return `${name} — plays ${seconds(play?.in)}–${seconds(play?.out)} of the clip. Drag to move, edges to trim, double-click to adjust.`;
  };
  /** Where a bar's film ends for the first time: that end is what can be dragged. */
  const firstEnd = (index: number) => {
    if (content().trim?.segments) return bars()[index].end;
    const [first] = plays();
    return first ? first.at + segmentSeconds(first) : bars()[index].end;
  };
  /** Takes a stretch out; the only one stays. */
  const remove = (index: number) => {
    const segments = content().trim?.segments ?? [];
    if (segments.length < 2 || index >= segments.length) return;
    setScreenVideoTiming(
      world,
      content(),
      { ...content().trim, segments: segments.toSpliced(index, 1) },
      "Cut screen video",
    );
    setPicked(null);
  };
  const press = (index: number, event: PointerEvent) => {
    setPicked(index);
    list.focus({ preventScroll: true });
    setSelectedTemplateSlots(key(), new Set([0]));
    if (event.button !== 0 || content().kind === "image") return;
    const at = event.clientX - root.getBoundingClientRect().left;
    const grip: Grip = !isFilm()
      ? "move"
      : Math.abs(at - left(firstEnd(index))) <= STRIP.handle
        ? "out"
        : at - left(bars()[index].at) <= STRIP.handle
          ? "in"
          : "move";
    event.preventDefault();
    const before = content();
    const perPixel = 1 / (world.frameRate * resolution());
    world.history.startTransaction(STEPS[grip]);
    pointer.follow(event, {
      onMove: ({ clientX }) =>
        setScreenVideoTiming(
          world,
          before,
          dragBar(before, index, grip, (clientX - event.clientX) * perPixel),
          STEPS[grip],
        ),
      onEnd: () => world.history.commitTransaction(),
    });
  };

  const afterMenu = useMenuActionAfterClose();
  const [isReplacing, setReplacing] = createSignal(false);

  return (
    <StripPlace
      view={view}
      ref={(element) => {
        root = element;
      }}
      parts="[data-screen-bar]"
      onLeave={() => setPicked(null)}
    >
      <ContextMenu>
        <ContextMenuTrigger
          as="ul"
          ref={(element: HTMLElement) => {
            list = element;
          }}
          aria-label="On the screen"
          tabIndex={-1}
          class="absolute inset-0 outline-none"
          onKeyDown={(event: KeyboardEvent) => {
            const index = picked();
            if (!["Backspace", "Delete"].includes(event.key) || index === null) return;
            // The key is about the stretch, not about the scene around it.
            event.preventDefault();
            event.stopPropagation();
            remove(index);
          }}
        >
          <Index each={bars()}>
            {(bar, index) => (
              <li
                data-screen-bar
                title={hint(index, bar().at)}
                class={cn(
                  "pointer-events-auto absolute inset-y-0 overflow-hidden rounded-sm outline-1 outline-border-darker -outline-offset-1",
                  GROUNDS[content().kind],
                  picked() === index && "outline-2 outline-ring",
                )}
                style={{
                  left: `${left(bar().at)}px`,
                  width: `${Math.max(STRIP.smallest, toPixels(bar().end - bar().at))}px`,
                }}
                onPointerDown={(event) => press(index, event)}
                onDblClick={open}
              >
                <span
                  class="block truncate px-1.5 text-2xs"
                  style={{
                    "line-height": `${STRIP.nameHeight}px`,
                    "padding-left": `${Math.max(0, -left(bar().at)) + 6}px`,
                  }}
                >
                  {content().name}
                </span>
                <Show when={content().kind === "scene" && content().scene !== null}>
                  <span
                    class="absolute left-0"
                    style={{ top: `${STRIP.nameHeight}px`, height: `${STRIP.tileHeight}px`, width: "82px" }}
                  >
                    <SceneThumbnail scene={content().scene!} />
                  </span>
                </Show>
                <Show when={isFilm()}>
                  <i
                    class="absolute inset-y-0 left-0 cursor-ew-resize"
                    style={{ width: `${STRIP.handle}px` }}
                  />
                  <i
                    class="absolute inset-y-0 cursor-ew-resize"
                    style={{
                      width: `${2 * STRIP.handle}px`,
                      left: `${toPixels(firstEnd(index) - bar().at) - STRIP.handle}px`,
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
            onSelect={() => setScreenVideoTiming(world, content(), null, "Reset screen timing")}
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
          <Show when={isFilm()}>
            <ContextMenuSeparator />
            <ContextMenuItem danger disabled={bars().length < 2} onSelect={() => remove(picked() ?? 0)}>
              Cut out
              <ContextMenuShortcut>{keysLabel("Delete")}</ContextMenuShortcut>
            </ContextMenuItem>
          </Show>
        </ContextMenuContent>
      </ContextMenu>
      <StripPictures
        view={view}
        film={{
          host: content().host,
          asset: isFilm() ? content().asset : null,
          // A resource keeps what it had last, also once a film has taken the picture's place.
          photo: content().kind === "image" ? photo.latest : null,
          plays: plays(),
          marksPlays: !content().trim?.segments,
        }}
      />
      <ReplaceMediaPicker
        anchor={() => root}
        open={isReplacing()}
        image={content().asset?.id}
        onClose={() => setReplacing(false)}
        onPick={(image) => replaceTemplateMedia(world, content().host, 0, [image])}
      />
    </StripPlace>
  );
}
