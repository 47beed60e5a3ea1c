/*
 * Shows the settings of a slot that plays another scene: a preview, the two times From and Start
 * at, and a button that opens the scene. Everything is derived from the slot list at one position:
 * the image string gives a frame key, the key an entity, and the entity the length that limits
 * From. Edits go out through list.change and come back through the same accessors, so the panel
 * keeps no copy of the trim. The preview has its own sampler, which is polled on a timer and
 * closed when the preview goes.
 */
import { zoomToFitFrame } from "@document/camera";
import { findEntityByKey, referencedFrameKey } from "@document/commands";
import { activateScene, hasComponent, selectOnly } from "@document/world/core";
import type { SlotTrim } from "@document/world/templates";
import { toHundredths } from "@ground/basics";
import { createFrameMirrorSampler } from "@templates/programs/frame-media";
import { velkTrimLeavesFrozen } from "@templates/slots/timing";
import { LabelledRow, NumberField, PanelSection, useDocumentValue, useWorld } from "@ui/controls";
import { Button, TooltipIconButton } from "@ui/kit";
import { createEffect, onCleanup, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import { closeSlotAdjustFor } from "./picked-slots";
import { useSlotList } from "./slot-list";
import { nameOfSlot } from "./slot-row";
import { FieldHelpTip, ResetButton } from "./small-controls";

/**
 * Side of the square preview canvas in pixels. Its square, 230400, goes to the sampler with each
 * seek and each picture.
 */
const PREVIEW_PX = 480;
const REDRAW_MS = 400;

/** Sets when another scene plays in a slot. It stands in place of the template's settings. */
export function SlotScenePanel(props: { host: number; edited: EditedTemplate; at: number }) {
  const world = useWorld();
  const list = useSlotList(props.host, props.edited);
  // A position past the end of the list, as after a removal, gives an empty image here and an
  // empty trim below instead of an error.
  const image = () => list.slots()[props.at]?.image ?? "";
  const trim = () => list.slots()[props.at]?.trim ?? {};
  const key = () => referencedFrameKey(image()) ?? "";
  const scene = useDocumentValue(() => findEntityByKey(world, key()));
  const name = useDocumentValue(() => nameOfSlot(world, image()));
  // Length of the scene in seconds, where 90 frames at 30 a second give 3. A scene with a Trim
  // component is measured by the trim's end, another by its computed duration, and a missing scene
  // counts as 0. The From field stops a tenth of a second earlier, here at 2.9, and its limit
  // doesn't go below 0.
  const sceneSec = useDocumentValue(() => {
    const { Computed, Trim } = world.components;
    const eid = scene();
    if (eid === null) return 0;
    const frames = hasComponent(world, eid, Trim) ? Trim.end[eid] : Computed.duration[eid];
    return Math.max(0, (frames ?? 0) / world.frameRate);
  });

  // Lays one change over the current trim and drops each entry that is 0, since 0 is what the
  // fields show for an absent one. From 2 with Start at 0 is written as from: 2 alone. When
  // nothing is left the trim becomes null, not an empty object.
  const set = (change: Pick<SlotTrim, "from" | "startAt">) => {
    const next = Object.entries({ ...trim(), ...change }).filter(([, seconds]) => seconds !== 0);
    list.change(props.at, { trim: next.length ? Object.fromEntries(next) : null });
  };
  // Shared by From and Start at. The typed step matches toHundredths, which rounds the values on
  // their way in and out.
  const field = {
    unit: "s",
    min: 0,
    step: 0.1,
    typedStep: 0.01,
    autoSelect: true,
    limitEvents: true,
    skipEmpty: true,
    sliderEnabled: true,
  } as const;
  // Looks the scene up at the moment of the press and does nothing if it is gone.
  const openScene = () => {
    const eid = scene();
    if (eid === null) return;
    selectOnly(world, eid);
    activateScene(world, eid);
    zoomToFitFrame(world, eid);
  };
  return (
    <>
      <header class="flex h-10 shrink-0 items-center border-t pr-2 pl-1 font-semibold">
        <TooltipIconButton
          icon="chevron-left"
          label="Back to the template"
          onClick={() => closeSlotAdjustFor(list.key)}
        />
        <span class="min-w-0 flex-1 truncate">Adjust scene</span>
      </header>
      <div class="pr-2 pl-3">
        <ScenePreview frameKey={key()} seconds={trim().from ?? 0} />
      </div>
      <div class="flex flex-col px-3 py-2">
        <span class="truncate" title={name()}>
          {name()}
        </span>
        <span class="text-muted-foreground">
          Card {props.at + 1} of {list.slots().length} | Connected scene
        </span>
      </div>
      <PanelSection
        title="Time"
        actions={
          <ResetButton
            label="Reset time"
            disabled={!trim().from && !trim().startAt}
            onReset={() => set({ from: 0, startAt: 0 })}
          />
        }
      >
        <LabelledRow
          label={
            <span class="flex items-center gap-1">
              From
              <FieldHelpTip text="Which second of the scene’s own timeline the card starts on: the moment you want to show first. 0 = its beginning. From there it plays to the scene’s end and continues from the scene’s beginning." />
            </span>
          }
        >
          <NumberField
            {...field}
            aria-label="From"
            icon="In"
            max={Math.max(0, sceneSec() - 0.1)}
            value={toHundredths(trim().from ?? 0)}
            onNumber={(from) => set({ from: toHundredths(from) })}
          />
        </LabelledRow>
        <LabelledRow
          label={
            <span class="flex items-center gap-1">
              Start at
              <FieldHelpTip text="Holds the card on its first frame until the timeline reaches this second, then plays. 0 = plays as soon as the card shows. A card that arrives later simply starts when it arrives." />
            </span>
          }
        >
          <NumberField
            {...field}
            aria-label="Start at"
            icon="At"
            value={toHundredths(trim().startAt ?? 0)}
            onNumber={(startAt) => set({ startAt: toHundredths(startAt) })}
          />
        </LabelledRow>
        <Show when={velkTrimLeavesFrozen(trim(), list.loopSec())}>
          <p class="text-warning">
            Start ({trim().startAt?.toFixed(1)}s) reaches the animation’s end ({list.loopSec().toFixed(1)}s):
            the scene stays frozen. Lower it to play.
          </p>
        </Show>
        <Button variant="secondary" disabled={scene() === null} onClick={openScene}>
          Open scene
        </Button>
      </PanelSection>
    </>
  );
}

/** A scene at a second of its own, whole. */
function ScenePreview(props: { frameKey: string; seconds: number }) {
  const world = useWorld();
  // Filled by the ref while the component renders. Effects run after that, so the first draw can
  // already use it.
  let canvas!: HTMLCanvasElement;
  // The first draw runs inside the effect, so a change of frameKey or of seconds runs all of this
  // again with a new sampler. Draws from the timer are not tracked.
  createEffect(() => {
    const frame = createFrameMirrorSampler(world, props.frameKey);
    const draw = () => {
      // The seek isn't awaited, so the picture taken next need not be at that second yet. A later
      // tick of the timer draws it once it is there.
      void frame.seek(props.seconds, PREVIEW_PX ** 2);
      const picture = frame.picture(PREVIEW_PX ** 2);
      const context = canvas.getContext("2d");
      context?.clearRect(0, 0, PREVIEW_PX, PREVIEW_PX);
      // The canvas is already cleared here, so without a usable picture the preview stays blank.
      // The size check also keeps the scale below from dividing by zero.
      if (!(picture instanceof OffscreenCanvas) || !picture.width || !picture.height) return;
      // Fits the longer side and centres the shorter one: a picture of 1920 by 1080 gets a scale
      // of 0.25, is drawn at 480 by 270 and starts 105 pixels from the top.
      const scale = PREVIEW_PX / Math.max(picture.width, picture.height);
      const [width, height] = [picture.width * scale, picture.height * scale];
      context?.drawImage(picture, (PREVIEW_PX - width) / 2, (PREVIEW_PX - height) / 2, width, height);
    };
    draw();
    const timer = setInterval(draw, REDRAW_MS);
    // Runs before each repeat of the effect as well as at the end. Without it, old timers would go
    // on drawing their own scene over the new one.
    onCleanup(() => {
      clearInterval(timer);
      frame.close();
    });
  });
  return (
    <canvas
      ref={canvas}
      width={PREVIEW_PX}
      height={PREVIEW_PX}
      class="h-60 w-full rounded-md bg-canvas object-contain"
    />
  );
}
