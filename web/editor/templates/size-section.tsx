import { isScene } from "@engine/edit/kinds";
import { type EditorWorld, hasComponent, runAsyncTransaction, setComponent } from "@engine/world/core";
import { resizeEntity } from "@engine/world/geometry";
import { easeThrough, evaluateEasing } from "@templates/draw/easing";
import { FrameRateSelect, LabelledRow, useWorld } from "@ui/controls";
import { onCleanup } from "solid-js";
import { DEFAULT_FRAME_RATE, setSceneFrameRate } from "../inspector/operations/frame-size";
import { FrameSizeSection } from "../inspector/sections/frame-size";
import type { EditedTemplate } from "./edited-template";

/** How large a template is, and how many of its frames are seen each second. */
export function SizeSection(props: { edited: EditedTemplate }) {
  const world = useWorld();
  const { edited } = props;
  const rate = () => Number(edited.params().previewFps) || DEFAULT_FRAME_RATE;
  return (
    <FrameSizeSection
      selection={new Set([edited.host])}
      hideClipContent
      onChoose={useGlidingSize(world, edited.host)}
    >
      <LabelledRow label="Frame rate" class="items-start" labelClass="leading-7">
        <FrameRateSelect
          value={rate()}
          onCommit={(previewFps) =>
            world.history.transaction("Frame rate", () => {
              edited.set({ previewFps });
              // Its film shows as many.
              if (isScene(world, edited.host)) setSceneFrameRate(world, edited.host, previewFps);
            })
          }
        />
      </LabelledRow>
    </FrameSizeSection>
  );
}

interface Size {
  width: number;
  height: number;
}

const GLIDE_MS = 400;
const GLIDE = easeThrough(0.33, 0, 0, 1);

/** Brings a frame to another size in a moment that one can follow, as one undo step. */
function useGlidingSize(world: EditorWorld, frame: number): (size: Size) => void {
  const { Deleted, KeepAspectRatio, Size } = world.components;
  let wanted: Size | null = null;
  let stop = () => {};
  onCleanup(() => {
    wanted = null;
    stop();
  });

  const set = (width: number, height: number) => {
    if (hasComponent(world, frame, KeepAspectRatio))
      setComponent(world, frame, KeepAspectRatio, { width, height });
    resizeEntity(world, frame, { width, height });
  };
  async function glide(): Promise<void> {
    const target = wanted;
    wanted = null;
    if (!target || hasComponent(world, frame, Deleted)) return;
    // A side of 0 has no shape to come from.
    const width = Math.round(Size.width[frame]) || target.width;
    const height = Math.round(Size.height[frame]) || target.height;
    if (matchMedia("(prefers-reduced-motion: reduce)").matches) return set(target.width, target.height);
    const started = performance.now();
    await new Promise<void>((done) => {
      let request = requestAnimationFrame(function next(now) {
        const time = Math.min(1, Math.max(0, now - started) / GLIDE_MS);
        const share = evaluateEasing(time, GLIDE);
        const between = (from: number, to: number) => Math.round(from + (to - from) * share);
        set(between(width, target.width), between(height, target.height));
        if (time === 1) done();
        else request = requestAnimationFrame(next);
      });
      stop = () => {
        cancelAnimationFrame(request);
        done();
      };
    });
  }
  return (size) => {
    // The size that it has reached is where the next one starts from.
    stop();
    const isAsked = wanted !== null;
    wanted = size;
    if (!isAsked) void runAsyncTransaction(world.history, "Resize frame", glide);
  };
}
