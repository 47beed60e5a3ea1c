/*
 * Shows the controls of a recording's camera, and nothing when cameraOf finds none. The panel
 * reads a copy that changes only with its content, while a new shape, size or corner is merged
 * into a fresh reading and goes through placeCamera in a transaction. Mirroring and hiding take
 * another way and set components on the camera's layer directly.
 */
import { attachComponent, detachComponent, setComponent } from "@document/world/core";
import { formatFractionAsPercent } from "@ground/basics";
import {
  CAMERA_CORNERS,
  CAMERA_SHAPES,
  CAMERA_SIZE,
  type CameraBubble,
  cameraOf,
  placeCamera,
} from "@templates/programs/camera";
import {
  LabelledRow,
  LabelledSelectRow,
  PanelSection,
  SliderField,
  useDocumentValue,
  useSliderTransaction,
  useWorld,
} from "@ui/controls";
import { cn, TooltipIconButton } from "@ui/kit";
import { Show } from "solid-js";

/** The camera that was filmed along with a recording. */
export function RecordingCameraSection(props: { host: number }) {
  const world = useWorld();
  const { Flip, Hidden } = world.components;
  let last: CameraBubble | null = null;
  // Readings are compared by content, and an equal one gives back the former object. An unchanged
  // camera thus keeps its identity however often the document is read.
  const camera = useDocumentValue(() => {
    const next = cameraOf(world, props.host);
    if (JSON.stringify(next) !== JSON.stringify(last)) last = next;
    return last;
  });
  // Opened and closed by the size slider's drag, with the same label that `place` uses for each
  // step in between.
  const drag = useSliderTransaction("Camera size");
  const place = (label: string, change: Partial<CameraBubble>) => {
    // Read from the world and not from the panel's copy, so that a change builds on the present
    // state: { size: 0.3 } keeps the shape and corner of this very moment. If the camera has gone
    // since, nothing happens.
    const now = cameraOf(world, props.host);
    if (!now) return;
    world.history.transaction(label, () => placeCamera(world, props.host, now.layer, { ...now, ...change }));
  };
  // A mirrored camera has a Flip with x at -1, and 1 shows it as filmed. While the camera is
  // hidden, the mirror button is disabled and the fields are inert, which leaves the eye button to
  // bring it back.
  return (
    <Show when={camera()}>
      {(shown) => (
        <PanelSection
          title="Camera"
          actions={
            <>
              <TooltipIconButton
                icon="flip-horizontal"
                label={shown().mirrored ? "Show as filmed" : "Mirror camera"}
                aria-pressed={shown().mirrored}
                disabled={shown().hidden}
                onClick={() =>
                  setComponent(world, shown().layer, Flip, { x: shown().mirrored ? 1 : -1, y: 1 })
                }
              />
              <TooltipIconButton
                icon={shown().hidden ? "eye-off" : "eye-on"}
                label={shown().hidden ? "Show camera" : "Hide camera"}
                onClick={() =>
                  (shown().hidden ? detachComponent : attachComponent)(world, shown().layer, Hidden)
                }
              />
            </>
          }
        >
          <div
            class={cn("flex flex-col gap-2", shown().hidden && "pointer-events-none opacity-50")}
            inert={shown().hidden}
          >
            <LabelledSelectRow
              label="Shape"
              name="Camera shape"
              choices={CAMERA_SHAPES}
              value={shown().shape}
              onChange={(shape) => place("Camera shape", { shape })}
            />
            <LabelledRow label="Size">
              <SliderField
                label="Camera size"
                value={shown().size}
                min={CAMERA_SIZE.min}
                max={CAMERA_SIZE.max}
                step={0.01}
                format={formatFractionAsPercent}
                resetTo={CAMERA_SIZE.usual}
                onChange={(size) => place("Camera size", { size })}
                onDragStart={() => drag.begin()}
                onDragEnd={drag.end}
              />
            </LabelledRow>
            <LabelledSelectRow
              label="Position"
              name="Camera position"
              choices={CAMERA_CORNERS}
              value={shown().corner}
              onChange={(corner) => place("Camera position", { corner })}
            />
          </div>
        </PanelSection>
      )}
    </Show>
  );
}
