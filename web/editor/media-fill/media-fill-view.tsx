import { clamp } from "@engine/basics";
import type { AssetRecord } from "@engine/media/source";
import { CROP_SCALE_MAX, CROP_SCALE_MIN, type SlotCrop, slotCropRect } from "@engine/render/paint";
import { PreviewPlaybackBar, usePointerFollower } from "@ui/controls";
import { cn } from "@ui/kit";
import { createMemo, createSignal, For, type JSX, onCleanup, onMount, Show } from "solid-js";
import { type Box, type Guide, panFromSourceRect, scaleFromHandleDrag, snapCropPosition } from "./crop-drag";
import { useFileAddress } from "./file-address";
import { type CropLayout, layoutCrop } from "./layout";
import { filmGrainTile, imageMaskStyle } from "./picture-look";
import { type PlaybackTrim, useClip } from "./use-clip";

const SNAP_PX = 6;
const HANDLE_PX = 8;
const HANDLE_INSET = 6;
const ZOOM_PER_WHEEL = 0.002;
const GRAIN_TILE = 128;

const HANDLES = [
  { sx: -1, sy: -1, cursor: "nwse-resize", name: "top left" },
  { sx: 1, sy: -1, cursor: "nesw-resize", name: "top right" },
  { sx: -1, sy: 1, cursor: "nesw-resize", name: "bottom left" },
  { sx: 1, sy: 1, cursor: "nwse-resize", name: "bottom right" },
  { sx: 0, sy: -1, cursor: "ns-resize", name: "top" },
  { sx: 0, sy: 1, cursor: "ns-resize", name: "bottom" },
  { sx: -1, sy: 0, cursor: "ew-resize", name: "left" },
  { sx: 1, sy: 0, cursor: "ew-resize", name: "right" },
] as const;

const usableScale = ({ scale }: SlotCrop) =>
  Number.isFinite(scale) ? clamp(scale, CROP_SCALE_MIN, CROP_SCALE_MAX) : 1;

export interface MediaFillViewProps {
  asset: AssetRecord;
  crop: SlotCrop;
  onChange?: (crop: SlotCrop) => void;
  /** Pixels, when editable. */
  height?: number;
  editable?: boolean;
  /** Quarter turns clockwise. */
  turns?: number;
  look?: { flipH?: boolean; flipV?: boolean; saturation?: number; opacity?: number; grain?: number };
  /** Shows the picture as a silhouette in this colour. */
  tint?: string;
  /** The device around the frame; its measures are parts of the frame's width and height. */
  chrome?: {
    cornerFrac: number;
    cutout?: { wFrac: number; hFrac: number; yFrac: number; kind: string };
  };
  /** Shown in the frame where the picture does not reach. */
  gap?: string;
  /** Without rounded corners, and the playback bar in a strip of its own. */
  flush?: boolean;
  trim?: PlaybackTrim;
  /** A new record shows its time. */
  previewSeek?: { seq: number; at: number };
}

/**
 * A picture or a film in its frame. When editable it is moved by dragging, scaled by its handles and zoomed by
 * pinching; what comes of that goes to `onChange`, and the document stays as it is.
 */
export function MediaFillView(props: MediaFillViewProps) {
  const address = useFileAddress(() => props.asset);
  const [width, setWidth] = createSignal(0);
  const [guides, setGuides] = createSignal<{ x: Guide; y: Guide }>({ x: null, y: null });
  const [isDragging, setIsDragging] = createSignal(false);
  const pointer = usePointerFollower();
  const clip = useClip({
    asset: () => props.asset,
    trim: () => props.trim,
    previewSeek: () => props.previewSeek,
  });
  let view!: HTMLDivElement;

  const editable = () => props.editable ?? true;
  const isVideo = () => props.asset.type === "VIDEO";
  const turns = () => (((props.turns ?? 0) % 4) + 4) % 4;
  const natural = () => ({ w: props.asset.width ?? 0, h: props.asset.height ?? 0 });
  const turned = () => {
    const { w, h } = natural();
    return turns() % 2 ? { iw: h, ih: w } : { iw: w, ih: h };
  };
  const height = () => props.height ?? 240;
  const layout = createMemo(() => {
    const { iw, ih } = turned();
    const shownHeight = editable() ? height() : iw && ih ? (width() * ih) / iw : 0;
    return layoutCrop(width(), shownHeight, iw, ih, props.crop);
  });

  onMount(() => {
    const sizes = new ResizeObserver(() => setWidth(view.clientWidth));
    sizes.observe(view);
    onCleanup(() => sizes.disconnect());
    // A wheel listener that may keep the page from zooming has to say so when it is added.
    const listener = (event: WheelEvent) => zoom(event);
    view.addEventListener("wheel", listener, { passive: false });
    onCleanup(() => view.removeEventListener("wheel", listener));
  });

  const report = (change: Partial<SlotCrop>) => props.onChange?.({ ...props.crop, ...change });
  const endDrag = () => {
    setIsDragging(false);
    setGuides({ x: null, y: null });
  };

  const pan = (press: PointerEvent) => {
    const start = layout();
    if (!start || press.button !== 0) return;
    setIsDragging(true);
    const move = (event: PointerEvent) => {
      const now = layout();
      if (!now) return;
      const { iw, ih, seen, scale } = now;
      const x = start.seen.sx - (event.clientX - press.clientX) / scale;
      const y = start.seen.sy - (event.clientY - press.clientY) / scale;
      const snapX = snapCropPosition(x, iw, seen.sw, scale, SNAP_PX);
      const snapY = snapCropPosition(y, ih, seen.sh, scale, SNAP_PX);
      setGuides({ x: snapX.guide, y: snapY.guide });
      report(panFromSourceRect(iw, ih, seen.sw, seen.sh, snapX.at, snapY.at));
    };
    press.preventDefault();
    press.stopPropagation();
    pointer.follow(press, { capture: null, onMove: move, onEnd: endDrag });
  };

  const zoom = (event: WheelEvent) => {
    const now = layout();
    if (!editable() || !event.ctrlKey || !now) return;
    event.preventDefault();
    const { iw, ih, seen } = now;
    const scale = clamp(
      usableScale(props.crop) * Math.exp(-ZOOM_PER_WHEEL * event.deltaY),
      CROP_SCALE_MIN,
      CROP_SCALE_MAX,
    );
    const size = slotCropRect(iw, ih, { ...props.crop, scale, panX: undefined, panY: undefined });
    if (!size) return;
    const x = seen.sx + (seen.sw - size.sw) / 2;
    const y = seen.sy + (seen.sh - size.sh) / 2;
    report({ scale, ...panFromSourceRect(iw, ih, size.sw, size.sh, x, y) });
  };

  const scaleBy = (handle: (typeof HANDLES)[number], press: PointerEvent) => {
    const start = layout();
    if (!start || press.button !== 0) return;
    setIsDragging(true);
    const { iw, ih, frame, picture } = start;
    const startScale = usableScale(props.crop);
    const pointOf = (event: PointerEvent) => {
      const box = view.getBoundingClientRect();
      return { x: event.clientX - box.left, y: event.clientY - box.top };
    };
    const grab = pointOf(press);
    const move = (event: PointerEvent) => {
      const scaled = scaleFromHandleDrag({
        photo: picture,
        frame,
        sx: handle.sx,
        sy: handle.sy,
        pointer: pointOf(event),
        grab,
        fromCentre: event.altKey,
        minU: CROP_SCALE_MIN / startScale,
        maxU: CROP_SCALE_MAX / startScale,
        snapPx: SNAP_PX,
      });
      const { u, photo } = scaled;
      const pixel = photo.w / iw;
      setGuides({ x: scaled.guideX, y: scaled.guideY });
      report({
        scale: startScale * u,
        ...panFromSourceRect(
          iw,
          ih,
          frame.w / pixel,
          frame.h / pixel,
          (frame.x - photo.x) / pixel,
          (frame.y - photo.y) / pixel,
        ),
      });
    };
    press.preventDefault();
    press.stopPropagation();
    pointer.follow(press, { capture: null, onMove: move, onEnd: endDrag });
  };

  /** Puts a box of the picture's own size where the picture stands, mirrored and turned. */
  const placement = ({ picture, scale, iw, ih }: CropLayout): JSX.CSSProperties => {
    const { w, h } = natural();
    const mirror = [
      props.look?.flipH && `translate(${iw}px, 0) scale(-1, 1)`,
      props.look?.flipV && `translate(0, ${ih}px) scale(1, -1)`,
    ];
    const turn = [
      "",
      `translate(${h}px, 0) rotate(90deg)`,
      `translate(${w}px, ${h}px) rotate(180deg)`,
      `translate(0, ${w}px) rotate(270deg)`,
    ][turns()];
    const steps = [`translate(${picture.x}px, ${picture.y}px) scale(${scale})`, ...mirror, turn];
    return {
      position: "absolute",
      top: 0,
      left: 0,
      width: `${w}px`,
      height: `${h}px`,
      "max-width": "none",
      "transform-origin": "0 0",
      transform: steps.filter(Boolean).join(" "),
      "will-change": "transform",
      "pointer-events": "none",
    };
  };
  /** Fills the view with the whole picture. */
  const covering = ({ iw, ih }: CropLayout): JSX.CSSProperties => {
    const sides = [width(), (width() * ih) / iw];
    const [w, h] = turns() % 2 ? sides.toReversed() : sides;
    const flip = `scale(${props.look?.flipH ? -1 : 1}, ${props.look?.flipV ? -1 : 1})`;
    return {
      position: "absolute",
      left: "50%",
      top: "50%",
      width: `${w}px`,
      height: `${h}px`,
      "max-width": "none",
      "object-fit": "cover",
      transform: `translate(-50%, -50%) ${flip} rotate(${turns() * 90}deg)`,
    };
  };
  const pictureStyle = (now: CropLayout): JSX.CSSProperties => {
    const { saturation = 1, opacity = 1 } = props.look ?? {};
    return {
      ...(editable() ? placement(now) : covering(now)),
      ...(saturation === 1 ? {} : { filter: `saturate(${saturation})` }),
      ...(opacity < 1 ? { opacity } : {}),
    };
  };
  const grainStyle = (now: CropLayout): JSX.CSSProperties => {
    const tile = GRAIN_TILE * Math.max(1, Math.round(Math.max(now.iw, now.ih) / 1000));
    return {
      ...(editable() ? placement(now) : covering(now)),
      background: `url(${filmGrainTile()}) 0 0 / ${tile}px ${tile}px`,
      "image-rendering": "pixelated",
      "mix-blend-mode": "overlay",
      opacity: props.look?.grain,
    };
  };
  const frameStyle = ({ frame }: CropLayout): JSX.CSSProperties => ({
    position: "absolute",
    left: `${frame.x}px`,
    top: `${frame.y}px`,
    width: `${frame.w}px`,
    height: `${frame.h}px`,
    "border-radius": `${(props.chrome?.cornerFrac ?? 0) * frame.w}px`,
    "pointer-events": "none",
  });

  return (
    <div class={cn("flex flex-col", !props.flush && "overflow-hidden rounded-md")}>
      <div
        ref={view}
        data-slot="media-fill-view"
        class={cn(
          "relative w-full touch-none overflow-hidden bg-canvas",
          // Middle grey shows a white logo and a black one alike.
          props.asset.mimeType === "image/svg+xml" && "bg-border-input",
        )}
        style={
          editable()
            ? { height: `${height()}px` }
            : { "aspect-ratio": turned().iw && turned().ih ? `${turned().iw} / ${turned().ih}` : "16 / 9" }
        }
      >
        <Show when={layout()}>
          {(now) => (
            <>
              <Show when={props.chrome || props.gap}>
                <div style={{ ...frameStyle(now()), background: props.gap ?? "#000000" }} />
              </Show>
              <Show when={address()}>
                {(url) => (
                  <Show
                    when={isVideo()}
                    fallback={
                      <Show
                        when={props.tint}
                        fallback={
                          <img
                            src={url()}
                            alt={props.asset.name}
                            draggable={false}
                            style={pictureStyle(now())}
                          />
                        }
                      >
                        <div
                          role="img"
                          aria-label={props.asset.name}
                          style={{
                            ...pictureStyle(now()),
                            ...imageMaskStyle(url(), props.tint, editable() ? "stretch" : "cover"),
                          }}
                        />
                      </Show>
                    }
                  >
                    <video
                      {...clip.handlers}
                      src={url()}
                      muted
                      loop
                      playsinline
                      preload="auto"
                      style={pictureStyle(now())}
                    />
                  </Show>
                )}
              </Show>
              <Show when={(props.look?.grain ?? 0) > 0}>
                <div style={grainStyle(now())} />
              </Show>
              <Show when={editable()}>
                <div style={{ ...frameStyle(now()), "box-shadow": "0 0 0 9999px rgba(10, 10, 10, 0.72)" }} />
              </Show>
              <Show when={props.chrome?.cutout}>
                {(cutout) => {
                  const side = () => cutout().hFrac * now().frame.h;
                  return (
                    <div
                      class="pointer-events-none absolute bg-background"
                      style={{
                        width: `${cutout().wFrac * now().frame.w}px`,
                        height: `${side()}px`,
                        left: `${now().frame.x + ((1 - cutout().wFrac) * now().frame.w) / 2}px`,
                        top: `${now().frame.y + cutout().yFrac * now().frame.h}px`,
                        "border-radius":
                          cutout().kind === "island" ? "9999px" : `0 0 ${side() / 4}px ${side() / 4}px`,
                      }}
                    />
                  );
                }}
              </Show>
              <GuideLines frame={now().frame} guides={guides()} />
              <Show when={editable()}>
                <Show when={!props.chrome}>
                  <div style={{ ...frameStyle(now()), outline: "1px solid rgba(255, 255, 255, 0.8)" }} />
                </Show>
                <div
                  class="pointer-events-none absolute outline-1 outline-ring"
                  style={{
                    left: `${now().picture.x}px`,
                    top: `${now().picture.y}px`,
                    width: `${now().picture.w}px`,
                    height: `${now().picture.h}px`,
                    "outline-style": "solid",
                    opacity: isDragging() ? 1 : 0.6,
                  }}
                />
                <div
                  data-slot="crop-surface"
                  class={cn("absolute inset-0", isDragging() ? "cursor-grabbing" : "cursor-grab")}
                  onPointerDown={pan}
                />
                <For each={HANDLES}>
                  {(handle) => {
                    const at = (start: number, size: number, side: number, room: number) =>
                      clamp(start + (size * (side + 1)) / 2, HANDLE_INSET, room - HANDLE_INSET) -
                      HANDLE_PX / 2;
                    return (
                      <div
                        data-crop-handle={handle.name}
                        class="absolute size-2 rounded-[1px] border border-ring bg-white"
                        style={{
                          cursor: handle.cursor,
                          left: `${at(now().picture.x, now().picture.w, handle.sx, width())}px`,
                          top: `${at(now().picture.y, now().picture.h, handle.sy, height())}px`,
                        }}
                        onPointerDown={(press) => scaleBy(handle, press)}
                      />
                    );
                  }}
                </For>
              </Show>
            </>
          )}
        </Show>
      </div>
      <Show when={isVideo()}>
        <div class={props.flush ? "flex h-16 flex-col justify-center border-t px-3" : "px-1"}>
          <PreviewPlaybackBar
            paused={clip.paused()}
            time={clip.time()}
            duration={clip.duration()}
            onToggle={clip.toggle}
            onSeek={clip.seek}
          />
        </div>
      </Show>
    </div>
  );
}

const PLACE = { start: 0, center: 0.5, end: 1 } as const;

function GuideLines(props: { frame: Box; guides: { x: Guide; y: Guide } }) {
  /** The last line lies inside the frame. */
  const at = (start: number, size: number, guide: "start" | "center" | "end") =>
    `${start + size * PLACE[guide] - (guide === "end" ? 1 : 0)}px`;
  return (
    <>
      <Show when={props.guides.x}>
        {(guide) => (
          <i
            class="pointer-events-none absolute w-px bg-border-scrubber"
            style={{
              left: at(props.frame.x, props.frame.w, guide()),
              top: `${props.frame.y}px`,
              height: `${props.frame.h}px`,
            }}
          />
        )}
      </Show>
      <Show when={props.guides.y}>
        {(guide) => (
          <i
            class="pointer-events-none absolute h-px bg-border-scrubber"
            style={{
              top: at(props.frame.y, props.frame.h, guide()),
              left: `${props.frame.x}px`,
              width: `${props.frame.w}px`,
            }}
          />
        )}
      </Show>
    </>
  );
}
