/*
 * Adds to the panel of a screen recording what its family's controls lack: notes on the cursor, a
 * way to add zooms, and sections for looks, shadows and camera. The object at the end hangs these
 * parts into the panel by the names of its groups. They share one `EditedTemplate`, whose
 * accessors they call while rendering, so they follow its parameters. Besides showing controls,
 * the shadows part also writes to the document, through an effect.
 */
import { isScene } from "@canvas/edit/kinds";
import { adoptTemplateBackground } from "@document/paints";
import { templates } from "@document/world/templates";
import { hasCursorData } from "@templates/families/recording/settings";
import { isSampleCardPath } from "@templates/slots/sample-cards";
import { LabelledRow, useWorld } from "@ui/controls";
import { Button } from "@ui/kit";
import { createEffect, type JSX, Show } from "solid-js";
import type { EditedTemplate } from "../edited-template";
import type { FamilyPanel } from "../family-panels";
import { addRecordingZoom } from "./add-zoom";
import { RecordingCameraSection } from "./camera-section";
import { RecordingLookPresetsSection } from "./looks-section";
import { RecordingShadowsSection } from "./shadows-section";

const Note = (props: { children: JSX.Element }) => <p class="text-muted-foreground">{props.children}</p>;

function CursorNote(props: { edited: EditedTemplate }) {
  // A sample card doesn't count as a recording. With no template, no images or only sample cards
  // this is falsy, and the note asks for a recording; one other image is enough for the note on
  // missing cursor data.
  const isFilled = () => props.edited.template()?.images.some((image) => image && !isSampleCardPath(image));
  return (
    <Show when={!hasCursorData(props.edited.params())}>
      <Note>
        {isFilled()
          ? "This recording has no cursor data, so its pointer stays as recorded."
          : "Add a recording first."}
      </Note>
    </Show>
  );
}

function ZoomRows(props: { edited: EditedTemplate }) {
  const world = useWorld();
  const { host, params } = props.edited;
  // The parameter may be absent or something other than a list, hence the check. An empty list
  // counts as no zooms, so the explanation of the timeline row stays away until there is one.
  const hasZooms = () => {
    const { zooms } = params();
    return Array.isArray(zooms) && zooms.length > 0;
  };
  return (
    <Show
      when={isScene(world, host)}
      fallback={
        <Note>To add zooms or to cut, a recording needs a frame of its own: drag it out of this one.</Note>
      }
    >
      <LabelledRow label="Zoom">
        <Button variant="secondary" class="flex-1" onClick={() => addRecordingZoom(world, host)}>
          Add zoom
        </Button>
      </LabelledRow>
      <Show when={hasZooms()}>
        <Note>
          The zooms sit on one Zooms row on the timeline. Each box is exactly when its zoom shows: drag it to
          move it, pull its ends to change its length, and select it to set its depth and focus. Boxes that
          touch pan from one zoom to the next.
        </Note>
      </Show>
    </Show>
  );
}

/** A background that is still the template's own becomes a fill, which the panel shows. */
function Shadows(props: { edited: EditedTemplate }) {
  const world = useWorld();
  const { host, params, template } = props.edited;
  // Runs again when the parameters change, which includes changes that come from its own write. It
  // comes to rest once `adoptTemplateBackground` has no patch to give.
  createEffect(() => {
    // Nothing is adopted while history is restoring, since a write then would mix with the state
    // being brought back.
    if (!template() || world.history.restoring) return;
    const patch = adoptTemplateBackground(world, host, params());
    // The patch goes over the whole current parameters, so those that it doesn't name are kept.
    if (patch) void templates.persistTemplateHost(world, host, { ...params(), ...patch });
  });
  return (
    <>
      <RecordingShadowsSection edited={props.edited} />
      <RecordingCameraSection host={host} />
    </>
  );
}

/** What the panel of a screen recording has besides its family's controls. */
export const recordingPanel: FamilyPanel = {
  first: RecordingLookPresetsSection,
  after: { Frame: Shadows },
  within: { Cursor: CursorNote, Zoom: ZoomRows },
  showsBackgroundFirst: true,
  editsFilmOnTimeline: true,
  keepsValues: true,
};
