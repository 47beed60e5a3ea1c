/*
 * Joins the parts of the recorder into one component around a single hosted session. The host's
 * question decides which dialog is up: "place" asks where the screenshot or recording should go,
 * "discard" asks for confirmation. The choices made there go to the delivery, which works on the
 * same host. Problems and the takes left behind are rendered throughout and decide for themselves
 * what to show.
 */
import { currentUser } from "@service/session";
import { ConfirmDialog } from "@ui/kit";
import { createMemo, Show } from "solid-js";
import { AddToStudioDialog } from "./add-to-studio-dialog";
import { createDelivery } from "./delivery";
import { createHostedSession } from "./hosted-session";
import { NO_ACCOUNT, TakesLeftBehind } from "./left-behind";
import { OtherPlaces, TakeName } from "./other-places";
import { ShotPreview } from "./previews";
import { RecorderProblems } from "./problems";
import { TakeEditor } from "./take-editor";

/** Records for the desktop application's home tab: opens the bar when asked, and leads each take into a project. */
export default function DesktopRecorderHost() {
  // Without a signed-in user, NO_ACCOUNT stands in as the owner, so takes made signed out have an
  // owner id as well.
  const ownerId = createMemo(() => currentUser()?.id ?? NO_ACCOUNT);
  const host = createHostedSession(ownerId);
  const { session, state, question, ask } = host;
  const delivery = createDelivery(host);

  // A screenshot goes before a recording: while barShot is set, the dialog gets a preview in place
  // of editor, name field and other places.
  const isShot = () => !!state()?.barShot;
  const recorded = () => state()?.document;
  // Finds the entry in takes that belongs to the open document; its projectId becomes the dialog's
  // first suggestion.
  const takeOpen = () => state()?.takes.find(({ id }) => id === recorded()?.source.id);
  // Closing the confirmation leads back to "place", but only while "discard" is still the question
  // and nothing is busy. Otherwise a close that follows the confirmation would bring the first
  // dialog back during the deletion.
  return (
    <>
      <Show when={question() === "place" && (isShot() || recorded())}>
        <AddToStudioDialog
          kind={isShot() ? "screenshot" : "recording"}
          needsRender={!isShot() && !state()?.isRendered}
          isBusy={state()?.busy ?? false}
          begunIn={isShot() ? undefined : takeOpen()?.projectId}
          preview={<Show when={state()?.barShot}>{(shot) => <ShotPreview file={shot().file} />}</Show>}
          editor={<Show when={!isShot() && session()}>{(own) => <TakeEditor session={own()} />}</Show>}
          name={<Show when={!isShot() && session()}>{(own) => <TakeName session={own()} />}</Show>}
          others={<Show when={!isShot() && session()}>{(own) => <OtherPlaces session={own()} />}</Show>}
          onChoose={delivery.choose}
          onClose={delivery.dismiss}
        />
      </Show>
      <ConfirmDialog
        open={question() === "discard"}
        title="Discard this recording?"
        description="It has not been added to a project yet. Discarding deletes it."
        confirmLabel={state()?.busy ? "Discarding…" : "Discard"}
        cancelLabel="Choose a project"
        destructive
        onConfirm={() => void delivery.discard()}
        onClose={() => question() === "discard" && !state()?.busy && ask("place")}
      />
      <RecorderProblems host={host} />
      <TakesLeftBehind ownerId={ownerId()} host={host} />
    </>
  );
}
