/*
 * Shows what a device's screen plays as bars below the timeline rows, and turns drags, double
 * clicks, keys and menu items into new timing. A live value of the content feeds two memos, the
 * bars and the plays of the film, and the bars are drawn as list items inside the strip that all
 * films share. Edits leave through setScreenVideoTiming and show up once the live value reads the
 * world again. A drag is one history transaction, opened on the press and committed when the
 * pointer is let go.
 */
import { splitScreenFilm } from "@document/clips";
import { keysLabel } from "@document/commands";
import { useLiveValue } from "@document/live";
import { readAssetFile } from "@document/sources";
import { activateScene } from "@document/world/core";
import { segmentSeconds } from "@document/world/templates";
import { barsOf, dragBar, type Grip, playsOf, removeBar } from "@templates/slots/screen-times";
import { DocumentContext, useEngine, usePointerFollower } from "@ui/controls";
import { ContextMenuItem, ContextMenuSeparator, ContextMenuShortcut, cn } from "@ui/kit";
import { createMemo, createResource, createSignal, Index, Show } from "solid-js";
import { openSlotAdjust, setSelectedTemplateSlots } from "../../templates/slots/picked-slots";
import { SceneThumbnail } from "../../templates/slots/scene-thumbnail";
import { useWorld } from "../panel/list-state";
import { contentOnTimeline, type ScreenContent, setScreenVideoTiming } from "./film-on-screen";
import { STRIP } from "./size";
import { BarName, FilmStrip, type StripView, useStripView } from "./strip-view";

/**
 * Keyed by every kind, so a new kind of content does not compile until it has colours here.
 */
const GROUNDS: Record<ScreenContent["kind"], string> = {
  video: "bg-clip-video-background text-clip-video-foreground",
  image: "bg-clip-image-background text-clip-image-foreground",
  scene: "bg-clip-scene-background text-clip-scene-foreground",
};
/**
 * Names both the transaction of a drag and each write inside it.
 */
const STEPS: Record<Grip, string> = {
  move: "Move screen video",
  in: "Trim screen video in",
  out: "Trim screen video out",
};

/**
 * The second argument is the content as read right now, so the first render need not wait for a
 * change in the world.
 */
const useContent = () => {
  const world = useWorld();
  return useLiveValue(contentOnTimeline, contentOnTimeline(world));
};

/** What the screen of a device shows, below the layers of its frame, at the times when it is seen. */
export function ScreenVideoStrip() {
  const engine = useEngine();
  const content = useContent();
  // A memo passes on only a changed number, so the keyed Show rebuilds the bars for another host
  // but not for each edit. Keyed by the content itself, it could drop the pick and the drag with
  // every move.
  const host = createMemo(() => content()?.host ?? null);
  return (
    <DocumentContext.Provider value={() => engine.world}>
      <Show when={host()} keyed>
        {(_) => <ScreenBars content={content} />}
      </Show>
    </DocumentContext.Provider>
  );
}

/** The times at which a screen shows its content, and what can be done to them. */
function useScreenTimes({ world, resolution, toPixels }: StripView, content: () => ScreenContent) {
  // A place in the list, not an identity: it has to be cleared when bars before or at it go away.
  const [picked, setPicked] = createSignal<number | null>(null);
  const bars = createMemo(() => barsOf(content()));
  const plays = createMemo(() => playsOf(content()));
  const pointer = usePointerFollower();
  const key = () => world.components.Key[content().host] ?? "";
  /** How far into a bar its film ends for the first time: that end is what can be dragged. */
  const firstEnd = (index: number) => {
    // Without segments of its own a film may start over within one bar, so the end of the first
    // play counts, not the end of the bar. For a bar from 2 s to 12 s whose first play begins at 2
    // s and lasts 4 s, at 50 pixels a second, that is 200 and not 500. With segments, or with no
    // plays at all, it is the bar's full width.
    const bar = bars()[index];
    const [first] = content().trim?.segments ? [] : plays();
    return toPixels((first ? first.at + segmentSeconds(first) : bar.end) - bar.at);
  };
  const gripAt = (index: number, from: number): Grip => {
    // Pictures and scenes have no ends to trim.
    if (content().kind !== "video") return "move";
    // The end is tested before the start, so it wins where both reaches overlap on a short bar.
    // With the end at 10 pixels and a reach of 7, a press at 5 gives "out", and one at 2, being 8
    // away from the end, gives "in".
    if (Math.abs(from - firstEnd(index)) <= STRIP.handle) return "out";
    return from <= STRIP.handle ? "in" : "move";
  };
  return {
    picked,
    setPicked,
    bars,
    plays,
    firstEnd,
    open() {
      const { scene } = content();
      // Compared with null because a scene is a number, and 0 would count as false.
      if (scene !== null) activateScene(world, scene);
      else openSlotAdjust(key(), 0);
    },
    /** Takes a stretch out; the only one stays. */
    remove(index: number) {
      // The index may come from a pick older than the present bars, so it is checked first.
      // Without a result nothing is written, but the pick is cleared all the same.
      const left = index < bars().length ? removeBar(content(), index) : null;
      if (left) setScreenVideoTiming(world, content(), left, "Cut screen video");
      setPicked(null);
    },
    /** Picks a bar, and moves or trims it. */
    press(index: number, event: PointerEvent) {
      setPicked(index);
      setSelectedTemplateSlots(key(), new Set([0]));
      // Comes after the picking, so that a right click still chooses the bar its menu is about,
      // and a picture can be picked though it cannot be dragged.
      if (event.button !== 0 || content().kind === "image") return;
      const { left } = (event.currentTarget as Element).getBoundingClientRect();
      // Decided once, on the press: a trim stays a trim even when the pointer crosses the bar.
      const grip = gripAt(index, event.clientX - left);
      event.preventDefault();
      // Each move starts from this state and adds the whole distance since the press. Starting
      // from the current content would add the earlier moves again.
      const before = content();
      // Seconds per pixel, the inverse of toPixels. At 30 frames a second and 2 pixels a frame it
      // is 1/60, so a drag of 90 pixels moves the bar by 1.5 s.
      const perPixel = 1 / (world.frameRate * resolution());
      // Opened before the first move can write, so the whole drag is undone in one step.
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
    },
  };
}

/**
 * Has to be mounted while there is content, as the first run of its memo has no earlier value to
 * fall back on. The Show around it sees to that.
 */
function ScreenBars(props: { content: () => ScreenContent | null }) {
  const view = useStripView();
  const { world, toPixels, left } = view;
  // What it showed last stays until it is gone.
  const content = createMemo<ScreenContent>((before) => props.content() ?? before!);
  const { picked, setPicked, bars, plays, firstEnd, open, remove, press } = useScreenTimes(view, content);
  const isFilm = () => content().kind === "video";
  // A null source starts no loading, so films and scenes decode nothing here. Twice the tile
  // height, 92 pixels, keeps the picture sharp on dense displays, and one that cannot be decoded
  // becomes null.
  const [photo] = createResource(
    () => (content().kind === "image" ? content().asset : null),
    async (asset) =>
      createImageBitmap(await readAssetFile(asset), { resizeHeight: 2 * STRIP.tileHeight }).catch(() => null),
    { initialValue: null },
  );
  const hint = (index: number, at: number): string => {
    const { kind, name } = content();
    if (kind === "image") return `${name} — double-click to adjust.`;
    const seconds = (time: number | undefined) => `${(time ?? 0).toFixed(1)}s`;
    if (kind === "scene")
      return `${name} — on the screen from ${seconds(at)}. Drag to move, double-click to open.`;
    // These are times within the clip, not on the timeline: a play with in 2 and out 6.5 reads
    // 2.0s–6.5s. A bar without a play of its own index reads 0.0s for both.
    const play = plays()[index];
    return `${name} — plays ${seconds(play?.in)}–${seconds(play?.out)} of the clip. Drag to move, edges to trim, double-click to adjust.`;
  };

  // Index keeps each list item by its place while its bar changes, so the element under a drag is
  // not replaced. The two narrow strips on a film only set the cursor; gripAt decides what a press
  // does, so both must use the same handle width.
  return (
    <FilmStrip
      view={view}
      label="On the screen"
      film={{
        host: content().host,
        asset: isFilm() ? content().asset : null,
        // A resource keeps what it had last, also once a film has taken the picture's place.
        photo: content().kind === "image" ? photo.latest : null,
        plays: plays(),
        marksPlays: !content().trim?.segments,
      }}
      image={content().asset?.id}
      picked={picked()}
      onPick={setPicked}
      onRemove={remove}
      menu={({ later, replace }) => (
        <>
          <ContextMenuItem disabled={!isFilm()} onSelect={() => splitScreenFilm(world)}>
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
          <ContextMenuItem onSelect={replace}>Replace media</ContextMenuItem>
          <ContextMenuItem onSelect={() => later(open)}>
            {content().kind === "scene" ? "Open scene" : "Adjust media"}
          </ContextMenuItem>
          <Show when={isFilm()}>
            <ContextMenuSeparator />
            <ContextMenuItem danger disabled={bars().length < 2} onSelect={() => remove(picked() ?? 0)}>
              Cut out
              <ContextMenuShortcut>{keysLabel("Delete")}</ContextMenuShortcut>
            </ContextMenuItem>
          </Show>
        </>
      )}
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
            <BarName left={left(bar().at)}>{content().name}</BarName>
            <Show when={content().kind === "scene" && content().scene !== null}>
              <span
                class="absolute left-0"
                style={{ top: `${STRIP.nameHeight}px`, height: `${STRIP.tileHeight}px`, width: "82px" }}
              >
                <SceneThumbnail scene={content().scene!} />
              </span>
            </Show>
            <Show when={isFilm()}>
              <i class="absolute inset-y-0 left-0 cursor-ew-resize" style={{ width: `${STRIP.handle}px` }} />
              <i
                class="absolute inset-y-0 cursor-ew-resize"
                style={{
                  width: `${2 * STRIP.handle}px`,
                  left: `${firstEnd(index) - STRIP.handle}px`,
                }}
              />
            </Show>
          </li>
        )}
      </Index>
    </FilmStrip>
  );
}
