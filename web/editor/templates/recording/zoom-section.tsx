/*
 * Edits the zooms that are selected on the timeline of a recording. A zoom exists twice: as a
 * clip, which gives selection and length, and as an entry in the template's parameters, which
 * holds depth, tilt and focus; the segment id links the two. The first selected clip supplies the
 * values shown, while changes and removal go to all picked clips of the same host. Without a
 * matching entry nothing is shown.
 */
import { getZoomSegmentId, zoomClipsOf } from "@document/clips";
import { deleteLayers } from "@document/commands";
import { hasComponent, parentOf } from "@document/world/core";
import { formatFractionAsPercent, formatSeconds } from "@ground/basics";
import { hasCursorData } from "@templates/families/recording/settings";
import type { ZoomRegion } from "@templates/families/recording/zoom";
import { DEPTH_CHOICES, TILT_OPTIONS, withZooms, zoomsOf } from "@templates/families/recording/zooms";
import { editTemplate, shownTemplate } from "@templates/programs";
import {
  firstOf,
  LabelledRow,
  LabelledSelectRow,
  PanelSection,
  SliderField,
  SwitchRow,
  useDocumentValue,
  useSliderTransaction,
  useWorld,
} from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { createMemo, Show } from "solid-js";

/**
 * Names both the slider's transaction and the edits made in `change`.
 */
const LABEL = "Edit zoom";

/** How a recording is seen during its selected zooms. */
export function ZoomSection(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  // Read once at setup, as are `host` and `id` that come from it. For another clip the section has
  // to be mounted anew.
  const clip = firstOf(props.selection);
  const host = parentOf(world, clip);
  const template = useDocumentValue(() => (host === null ? null : shownTemplate(world, host)));
  const id = getZoomSegmentId(world, clip);
  const zoom = createMemo(() => zoomsOf(template()?.params ?? {}).find((entry) => entry.id === id));
  // Stays within one host, so zooms selected in another recording are left alone. `clip` counts
  // even without the `Selected` component; with no host the list is empty.
  const pickedClips = () =>
    (host === null ? [] : zoomClipsOf(world, host)).filter(
      (eid) => eid === clip || hasComponent(world, eid, world.components.Selected),
    );
  const count = useDocumentValue(() => pickedClips().length);
  // Trim is counted in frames: from 30 to 90 at 30 frames per second gives 2 seconds. A missing
  // end or start counts as 0.
  const seconds = useDocumentValue(() => {
    const { Trim } = world.components;
    return ((Trim.end[clip] ?? 0) - (Trim.start[clip] ?? 0)) / world.frameRate;
  });
  const drag = useSliderTransaction(LABEL);

  // Lays `next` over the picked entries and leaves other zooms as they are. The merge is shallow,
  // so a nested value such as `focus` has to be passed whole.
  const change = (next: Partial<ZoomRegion>) => {
    if (host === null) return;
    const ids = new Set(pickedClips().map((eid) => getZoomSegmentId(world, eid)));
    // Starts from the parameters handed to the callback, not from the `template()` shown, so the
    // edit builds on what is being edited.
    editTemplate(world, host, LABEL, ({ params }) => ({
      params: withZooms(
        params,
        zoomsOf(params).map((entry) => (ids.has(entry.id) ? { ...entry, ...next } : entry)),
      ),
    }));
  };
  const remove = () => {
    // Taken once, so that the label and the deletion go by the same clips.
    const clips = pickedClips();
    deleteLayers(world, clips, clips.length > 1 ? "Remove zooms" : "Remove zoom");
  };
  const isRecorded = () => hasCursorData(template()?.params ?? {});

  return (
    <Show when={zoom()}>
      {(shown) => {
        // A zoom set to "auto" still counts as fixed when the recording has no cursor data. The
        // focus rows then appear, and the stored mode is left untouched.
        const follows = () => isRecorded() && shown().focusMode === "auto";
        // Focus is a fraction of 0 to 1 on each axis, shown as a percentage: 0.25 reads as 25%,
        // and a reset goes to the middle, 0.5. The other axis is copied along because `change`
        // replaces `focus` as a whole.
        const focusRow = (label: string, axis: "cx" | "cy") => (
          <LabelledRow label={label}>
            <SliderField
              label={label}
              value={shown().focus[axis]}
              min={0}
              max={1}
              step={0.01}
              format={formatFractionAsPercent}
              resetTo={0.5}
              onChange={(value) => change({ focus: { ...shown().focus, [axis]: value } })}
              onDragStart={() => drag.begin()}
              onDragEnd={drag.end}
            />
          </LabelledRow>
        );
        return (
          <PanelSection
            title={count() > 1 ? "Zooms" : "Zoom"}
            subtitle={
              <span class="font-normal text-muted-foreground tabular-nums">
                {count() > 1 ? `| ${count()} selected` : formatSeconds(seconds(), 1)}
              </span>
            }
            actions={<TooltipIconButton icon="close-remove-small" label="Remove zoom" onClick={remove} />}
          >
            <LabelledSelectRow
              label="Depth"
              choices={DEPTH_CHOICES}
              value={shown().depth}
              onChange={(depth) => change({ depth })}
            />
            <LabelledSelectRow
              label="Tilt"
              choices={TILT_OPTIONS}
              value={shown().tilt}
              onChange={(tilt) => change({ tilt })}
            />
            <Show when={isRecorded()}>
              <SwitchRow
                label="Follow pointer"
                hint={follows() ? "Follows the recorded pointer." : "Stays on the focus below."}
                checked={follows()}
                onChange={(on) => change({ focusMode: on ? "auto" : "manual" })}
              />
            </Show>
            <Show when={!follows()}>
              {focusRow("Focus X", "cx")}
              {focusRow("Focus Y", "cy")}
            </Show>
          </PanelSection>
        );
      }}
    </Show>
  );
}
