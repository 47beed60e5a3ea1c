/*
 * Shows an asset in its crop frame, either for editing or as a plain preview. The measured width
 * and the picture's size, after its turns, give one layout, and the picture, the grain, the frame,
 * the guides and the handles are all placed from it. Gestures go to the crop handling, whose
 * changes leave through `onChange` and come back as a new `crop`. Until there is a width and a
 * picture size there is no layout, and the view stays empty.
 */
import type { AssetRecord } from "@document/sources";
import type { Box } from "@ground/basics";
import type { SlotCrop } from "@picture/paint";
import { PreviewPlaybackBar } from "@ui/controls";
import { cn } from "@ui/kit";
import { createMemo, createSignal, type JSX, onCleanup, onMount, Show } from "solid-js";
import { CropControls, GuideLines } from "./crop-controls";
import { useFileAddress } from "./file-address";
import { type CropLayout, layoutCrop } from "./layout";
import { filmGrainTile, imageMaskStyle } from "./picture-look";
import { coveringStyle, placedStyle } from "./picture-place";
import { type PlaybackTrim, useClip } from "./use-clip";
import { useCropHandling } from "./use-crop-handling";

const GRAIN_TILE = 128;

/**
 * All three measures are parts of the frame: `wFrac` of its width, `hFrac` and `yFrac` of its
 * height.
 */
interface Cutout {
  wFrac: number;
  hFrac: number;
  yFrac: number;
  kind: string;
}

export interface MediaFillViewProps {
  asset: AssetRecord;
  crop: SlotCrop;
  /**
   * The crop is not kept here, so the caller has to pass the changed one back in for the picture
   * to move.
   */
  onChange?: (crop: SlotCrop) => void;
  /** Pixels, when editable. */
  height?: number;
  editable?: boolean;
  /** Quarter turns clockwise. */
  turns?: number;
  /**
   * A missing saturation or opacity counts as 1, a missing grain as 0.
   */
  look?: { flipH?: boolean; flipV?: boolean; saturation?: number; opacity?: number; grain?: number };
  /** Shows the picture as a silhouette in this colour. */
  tint?: string;
  /** The device around the frame; its measures are parts of the frame's width and height. */
  chrome?: { cornerFrac: number; cutout?: Cutout };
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
  // Stays 0 until the observer first reports, and `layoutCrop` gives null for that.
  const [width, setWidth] = createSignal(0);
  const clip = useClip({
    asset: () => props.asset,
    trim: () => props.trim,
    previewSeek: () => props.previewSeek,
  });
  // Set by `ref` when the element is made, which is after the handling below is created; that is
  // why the handling gets a function and not the element.
  let view!: HTMLDivElement;

  const editable = () => props.editable ?? true;
  const height = () => props.height ?? 240;
  // The remainder keeps its sign in JavaScript, so 4 is added to bring the turns into 0 to 3: -1
  // becomes 3, and 5 becomes 1. A size that is not known becomes 0, which means no layout.
  const picture = () => ({
    natural: { w: props.asset.width ?? 0, h: props.asset.height ?? 0 },
    turns: (((props.turns ?? 0) % 4) + 4) % 4,
    flipH: props.look?.flipH,
    flipV: props.look?.flipV,
  });
  // An odd number of quarter turns swaps the sides: 4000 by 3000 lies as 3000 by 4000.
  const turned = () => {
    const { turns, natural } = picture();
    return turns % 2 ? { iw: natural.h, ih: natural.w } : { iw: natural.w, ih: natural.h };
  };
  // A preview takes its height from its width, to agree with the `aspect-ratio` on the element:
  // 300 px wide with a picture of 4000 by 3000 gives 225. An editable view has a fixed height and
  // leaves room around the frame.
  const layout = createMemo(() => {
    const { iw, ih } = turned();
    const shownHeight = editable() ? height() : iw && ih ? (width() * ih) / iw : 0;
    return layoutCrop(width(), shownHeight, iw, ih, props.crop);
  });
  const handling = useCropHandling({
    crop: () => props.crop,
    layout,
    view: () => view,
    // A gesture reports only the fields it changes; the rest come from the crop as it is at that
    // moment, so the caller gets a whole one.
    onChange: (change) => props.onChange?.({ ...props.crop, ...change }),
  });

  onMount(() => {
    // The observer also reports once when it starts, which brings the first width.
    const sizes = new ResizeObserver(() => setWidth(view.clientWidth));
    sizes.observe(view);
    onCleanup(() => sizes.disconnect());
    // A wheel listener that may keep the page from zooming has to say so when it is added.
    const zoom = (event: WheelEvent) => editable() && handling.zoom(event);
    view.addEventListener("wheel", zoom, { passive: false });
    onCleanup(() => view.removeEventListener("wheel", zoom));
  });

  // The picture and its grain both take their place from here, so they cannot drift apart.
  const place = (now: CropLayout) =>
    editable() ? placedStyle(now, picture()) : coveringStyle(width(), now, picture());
  // Values that change nothing are left out, because even a filter without effect gives the
  // element a stacking context of its own.
  const pictureStyle = (now: CropLayout): JSX.CSSProperties => {
    const { saturation = 1, opacity = 1 } = props.look ?? {};
    return {
      ...place(now),
      ...(saturation === 1 ? {} : { filter: `saturate(${saturation})` }),
      ...(opacity < 1 ? { opacity } : {}),
    };
  };
  // The tile grows with the longer side in steps of 1000 picture pixels, and never falls below its
  // own size: 4000 gives 4 times 128, or 512 px, while 300 rounds to 0 and is raised to 1. The
  // settings after `place` win over any of the same name in it.
  const grainStyle = (now: CropLayout): JSX.CSSProperties => {
    const tile = GRAIN_TILE * Math.max(1, Math.round(Math.max(now.iw, now.ih) / 1000));
    return {
      ...place(now),
      background: `url(${filmGrainTile()}) 0 0 / ${tile}px ${tile}px`,
      "image-rendering": "pixelated",
      "mix-blend-mode": "overlay",
      opacity: props.look?.grain,
    };
  };
  // Shared by the ground, the shade and the outline, so that they cover the same box. None of them
  // takes the pointer, so a press reaches the crop surface. The corner is a part of the width
  // alone, which keeps it round in a tall frame.
  const frameStyle = ({ frame }: CropLayout): JSX.CSSProperties => ({
    position: "absolute",
    left: `${frame.x}px`,
    top: `${frame.y}px`,
    width: `${frame.width}px`,
    height: `${frame.height}px`,
    "border-radius": `${(props.chrome?.cornerFrac ?? 0) * frame.width}px`,
    "pointer-events": "none",
  });

  // The layers are listed from back to front. The shade is a huge shadow around the frame, cut off
  // by the view's `overflow-hidden`, so it darkens just what the crop leaves out. The controls
  // come last to be on top for the pointer. `touch-none` keeps the browser from scrolling or
  // zooming when a finger drags here.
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
                  <FillPicture
                    asset={props.asset}
                    url={url()}
                    tint={props.tint}
                    fit={editable() ? "stretch" : "cover"}
                    clip={clip}
                    style={pictureStyle(now())}
                  />
                )}
              </Show>
              <Show when={(props.look?.grain ?? 0) > 0}>
                <div style={grainStyle(now())} />
              </Show>
              <Show when={editable()}>
                <div style={{ ...frameStyle(now()), "box-shadow": "0 0 0 9999px rgba(10, 10, 10, 0.72)" }} />
              </Show>
              <Show when={props.chrome?.cutout}>
                {(cutout) => <ScreenCutout frame={now().frame} cutout={cutout()} />}
              </Show>
              <GuideLines frame={now().frame} guides={handling.guides()} />
              <Show when={editable()}>
                <Show when={!props.chrome}>
                  <div style={{ ...frameStyle(now()), outline: "1px solid rgba(255, 255, 255, 0.8)" }} />
                </Show>
                <CropControls
                  picture={now().picture}
                  view={{ width: width(), height: height() }}
                  handling={handling}
                />
              </Show>
            </>
          )}
        </Show>
      </div>
      <Show when={props.asset.type === "VIDEO"}>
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

/** The film, the picture, or the silhouette of a drawing in one colour: a photo in its place keeps its own. */
function FillPicture(props: {
  asset: AssetRecord;
  url: string;
  tint?: string;
  /**
   * Goes to the mask alone; the image and the film have just `style`.
   */
  fit: "stretch" | "cover";
  clip: ReturnType<typeof useClip>;
  style: JSX.CSSProperties;
}) {
  // A function, so that the image is made when its branch is drawn; as a constant it would be
  // loaded beside a film, too.
  const picture = () => <img src={props.url} alt={props.asset.name} draggable={false} style={props.style} />;
  // The type is asked first, so a film ignores the tint. In the silhouette the mask's style comes
  // after `style` and wins where both set the same property.
  return (
    <Show
      when={props.asset.type === "VIDEO"}
      fallback={
        <Show when={props.asset.mimeType === "image/svg+xml" && props.tint} fallback={picture()}>
          <div
            role="img"
            aria-label={props.asset.name}
            style={{ ...props.style, ...imageMaskStyle(props.url, props.tint, props.fit) }}
          />
        </Show>
      }
    >
      <video
        {...props.clip.handlers}
        src={props.url}
        muted
        loop
        playsinline
        preload="auto"
        style={props.style}
      />
    </Show>
  );
}

/** Where a device's camera covers its screen. */
function ScreenCutout(props: { frame: Box; cutout: Cutout }) {
  // Also sets the lower corners of a cutout that is not an island, at a quarter of it.
  const height = () => props.cutout.hFrac * props.frame.height;
  // The cutout is centred across the frame and hangs `yFrac` below its top. In a frame of 200 by
  // 400, parts of 0.3, 0.05 and 0.02 give 60 by 20 px, 70 px from the left edge and 8 px down.
  return (
    <div
      class="pointer-events-none absolute bg-background"
      style={{
        width: `${props.cutout.wFrac * props.frame.width}px`,
        height: `${height()}px`,
        left: `${props.frame.x + ((1 - props.cutout.wFrac) * props.frame.width) / 2}px`,
        top: `${props.frame.y + props.cutout.yFrac * props.frame.height}px`,
        "border-radius":
          props.cutout.kind === "island" ? "9999px" : `0 0 ${height() / 4}px ${height() / 4}px`,
      }}
    />
  );
}
