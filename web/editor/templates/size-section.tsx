/*
 * Shows the size and frame rate controls of one template. The size part works on the frame passed
 * in, while the rate is read from and written to the template's parameters, and copied to the
 * frame when that is a scene.
 */
import { isScene } from "@canvas/edit/kinds";
import type { TemplateParams } from "@document/world/templates";
import { FrameRateSelect, LabelledRow, useWorld } from "@ui/controls";
import { clampPreviewFps, DEFAULT_FRAME_RATE, setSceneFrameRate } from "../inspector/operations/frame-size";
import { useGlidingSize } from "../inspector/operations/gliding-size";
import { FrameSizeSection } from "../inspector/sections/frame-size";
import type { EditedTemplate } from "./edited-template";

/**
 * A missing, zero or non-numeric rate falls back to the default, since Number gives NaN or 0 for
 * these and both are falsy.
 */
const getPreviewFps = ({ previewFps }: TemplateParams): number => Number(previewFps) || DEFAULT_FRAME_RATE;

/** How large a template is, and how many of its frames are seen each second. */
export function SizeSection(props: { edited: EditedTemplate; frame: number }) {
  const world = useWorld();
  const { edited } = props;
  return (
    <FrameSizeSection
      selection={new Set([props.frame])}
      hideClipContent
      onChoose={useGlidingSize(world, props.frame)}
    >
      <LabelledRow label="Frame rate" class="items-start" labelClass="leading-7">
        <FrameRateSelect
          value={getPreviewFps(edited.params())}
          onCommit={(rate) =>
            world.history.transaction("Frame rate", () => {
              // Clamped once, so the template and its scene get the same number within one
              // transaction.
              const previewFps = clampPreviewFps(rate);
              edited.applyTemplateParams({ previewFps });
              // Its film shows as many.
              if (isScene(world, props.frame)) setSceneFrameRate(world, props.frame, previewFps);
            })
          }
        />
      </LabelledRow>
    </FrameSizeSection>
  );
}
