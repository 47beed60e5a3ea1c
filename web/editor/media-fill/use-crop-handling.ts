/*
 * Turns pointer and wheel events into changes of a crop, which go out through onChange; the crop
 * itself is held by the caller. Pan and handle drags share one follower, which raises the dragging
 * flag and clears it and the guides at the end. Each gesture works out which part of the picture
 * should be seen, in the picture's own pixels, and has that turned into pan values. Nothing
 * happens while there is no layout.
 */
import { clamp } from "@ground/basics";
import { CROP_SCALE_MAX, CROP_SCALE_MIN, type SlotCrop, slotCropRect } from "@picture/paint";
import { usePointerFollower } from "@ui/controls";
import { createSignal } from "solid-js";
import { type Guide, panFromSourceRect, scaleFromHandleDrag, snapCropPosition } from "./crop-drag";
import type { CropLayout } from "./layout";

const SNAP_PX = 6;
const ZOOM_PER_WHEEL = 0.002;

/**
 * A scale that isn't a finite number counts as 1, so it can't spread through the sums below.
 */
const usableScale = ({ scale }: SlotCrop) =>
  Number.isFinite(scale) ? clamp(scale, CROP_SCALE_MIN, CROP_SCALE_MAX) : 1;

/** Moves a picture in its frame by dragging, scales it by its handles, and zooms it by pinching. */
export function useCropHandling(options: {
  crop: () => SlotCrop;
  layout: () => CropLayout | null;
  view: () => HTMLElement;
  onChange: (change: Partial<SlotCrop>) => void;
}) {
  const { layout } = options;
  const [guides, setGuides] = createSignal<{ x: Guide; y: Guide }>({ x: null, y: null });
  const [isDragging, setIsDragging] = createSignal(false);
  const pointer = usePointerFollower();

  const follow = (press: PointerEvent, onMove: (event: PointerEvent) => void) => {
    press.preventDefault();
    press.stopPropagation();
    setIsDragging(true);
    pointer.follow(press, {
      capture: null,
      onMove,
      onEnd() {
        setIsDragging(false);
        setGuides({ x: null, y: null });
      },
    });
  };

  return {
    guides,
    isDragging,
    pan(press: PointerEvent) {
      const start = layout();
      if (!start || press.button !== 0) return;
      follow(press, (event) => {
        const now = layout();
        if (!now) return;
        const { iw, ih, seen, scale } = now;
        // Reckoned from the press, not from the last move, so snapping doesn't build up along the
        // way. Dragging 50 px right at scale 0.5 moves the seen part 100 picture pixels left.
        const x = start.seen.sx - (event.clientX - press.clientX) / scale;
        const y = start.seen.sy - (event.clientY - press.clientY) / scale;
        const snapX = snapCropPosition(x, iw, seen.sw, scale, SNAP_PX);
        const snapY = snapCropPosition(y, ih, seen.sh, scale, SNAP_PX);
        setGuides({ x: snapX.guide, y: snapY.guide });
        options.onChange(panFromSourceRect(iw, ih, seen.sw, seen.sh, snapX.at, snapY.at));
      });
    },
    zoom(event: WheelEvent) {
      const now = layout();
      // Browsers report a trackpad pinch as a wheel event with ctrlKey set. Other wheel events
      // keep their usual effect.
      if (!event.ctrlKey || !now) return;
      event.preventDefault();
      const { iw, ih, seen } = now;
      // The exponential makes equal steps in and out cancel: before clamping, a deltaY of -100
      // multiplies the scale by about 1.22, and 100 by about 0.82.
      const scale = clamp(
        usableScale(options.crop()) * Math.exp(-ZOOM_PER_WHEEL * event.deltaY),
        CROP_SCALE_MIN,
        CROP_SCALE_MAX,
      );
      // Only the size of the new part is used, so the old pan is left out; the place follows from
      // the centre.
      const size = slotCropRect(iw, ih, { ...options.crop(), scale, panX: undefined, panY: undefined });
      if (!size) return;
      // Keeps the centre still: a part 400 wide from 100 that shrinks to 200 starts at 200, with
      // its middle at 300 both times.
      const x = seen.sx + (seen.sw - size.sw) / 2;
      const y = seen.sy + (seen.sh - size.sh) / 2;
      options.onChange({ scale, ...panFromSourceRect(iw, ih, size.sw, size.sh, x, y) });
    },
    /** `sx` and `sy` tell which way the handle points. */
    scaleBy({ sx, sy }: { sx: number; sy: number }, press: PointerEvent) {
      const start = layout();
      if (!start || press.button !== 0) return;
      const { iw, ih, frame, picture } = start;
      const startScale = usableScale(options.crop());
      const pointOf = (event: PointerEvent) => {
        const box = options.view().getBoundingClientRect();
        return { x: event.clientX - box.left, y: event.clientY - box.top };
      };
      const grab = pointOf(press);
      follow(press, (event) => {
        // The result u is a factor on the scale at the press, hence the limits divided by that
        // scale: starting from 2, a u of 1.5 gives 3.
        const scaled = scaleFromHandleDrag({
          photo: picture,
          frame,
          sx,
          sy,
          pointer: pointOf(event),
          grab,
          fromCentre: event.altKey,
          minU: CROP_SCALE_MIN / startScale,
          maxU: CROP_SCALE_MAX / startScale,
          snapPx: SNAP_PX,
        });
        const { u, photo } = scaled;
        // View pixels for one picture pixel. A picture 1600 wide drawn at 800 gives 0.5, so a
        // frame of 300 shows 600 picture pixels.
        const pixel = photo.width / iw;
        setGuides({ x: scaled.guideX, y: scaled.guideY });
        options.onChange({
          scale: startScale * u,
          ...panFromSourceRect(
            iw,
            ih,
            frame.width / pixel,
            frame.height / pixel,
            (frame.x - photo.x) / pixel,
            (frame.y - photo.y) / pixel,
          ),
        });
      });
    },
  };
}
