/*
 * Draws the layer over a picture that is being cropped: its outline, a surface that takes drags,
 * eight handles and the lines it snaps to. Nothing is worked out or stored here about the crop
 * itself. Presses go to the handling that is passed in, and new boxes and guides come back as
 * props. Boxes are in pixels of the view.
 */
import { type Box, clamp } from "@ground/basics";
import { cn } from "@ui/kit";
import { For, Show } from "solid-js";
import type { Guide } from "./crop-drag";
import type { useCropHandling } from "./use-crop-handling";

/**
 * Must equal the `size-2` class of the handles, which is 8 px at the usual root size; half of it
 * centres a handle on its point.
 */
const HANDLE_PX = 8;
const HANDLE_INSET = 6;

/**
 * `sx` and `sy` point outward from the middle of the picture, and 0 means that the handle does not
 * pull along that axis. They both place the handle and tell `scaleBy` what is pulled.
 */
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

/** What a person takes hold of: the picture anywhere, and its edges and corners. */
export function CropControls(props: {
  picture: Box;
  view: { width: number; height: number };
  handling: ReturnType<typeof useCropHandling>;
}) {
  const { isDragging, pan, scaleBy } = props.handling;
  // Maps side -1, 0 or 1 to the start, middle or end of the picture, then keeps the handle within
  // the view, so that a picture larger than the view can still be scaled. With start -100, size
  // 500 and room 300, the end at 400 is held at 294 and the handle begins at 290px.
  const at = (start: number, size: number, side: number, room: number) =>
    `${clamp(start + (size * (side + 1)) / 2, HANDLE_INSET, room - HANDLE_INSET) - HANDLE_PX / 2}px`;
  // The order matters: the surface covers the whole view, so the handles must come after it to get
  // their own presses. The outline lets presses through.
  return (
    <>
      <div
        class="pointer-events-none absolute outline-1 outline-ring"
        style={{
          left: `${props.picture.x}px`,
          top: `${props.picture.y}px`,
          width: `${props.picture.width}px`,
          height: `${props.picture.height}px`,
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
        {(handle) => (
          <div
            data-crop-handle={handle.name}
            class="absolute size-2 rounded-[1px] border border-ring bg-white"
            style={{
              cursor: handle.cursor,
              left: at(props.picture.x, props.picture.width, handle.sx, props.view.width),
              top: at(props.picture.y, props.picture.height, handle.sy, props.view.height),
            }}
            onPointerDown={(press) => scaleBy(handle, press)}
          />
        )}
      </For>
    </>
  );
}

const PLACE = { start: 0, center: 0.5, end: 1 } as const;

/** Show what the picture has snapped to. */
export function GuideLines(props: { frame: Box; guides: { x: Guide; y: Guide } }) {
  /** The last line lies inside the frame. */
  const at = (start: number, size: number, guide: "start" | "center" | "end") =>
    `${start + size * PLACE[guide] - (guide === "end" ? 1 : 0)}px`;
  // A guide on x is an upright line as high as the frame, one on y a level line as wide. For a
  // frame at 52 with a width of 196, the three places are 52, 150 and 247.
  return (
    <>
      <Show when={props.guides.x}>
        {(guide) => (
          <i
            class="pointer-events-none absolute w-px bg-border-scrubber"
            style={{
              left: at(props.frame.x, props.frame.width, guide()),
              top: `${props.frame.y}px`,
              height: `${props.frame.height}px`,
            }}
          />
        )}
      </Show>
      <Show when={props.guides.y}>
        {(guide) => (
          <i
            class="pointer-events-none absolute h-px bg-border-scrubber"
            style={{
              top: at(props.frame.y, props.frame.height, guide()),
              left: `${props.frame.x}px`,
              width: `${props.frame.width}px`,
            }}
          />
        )}
      </Show>
    </>
  );
}
