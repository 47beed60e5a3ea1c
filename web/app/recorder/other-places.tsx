/*
 * Lets the open recording be renamed, saved as a file on the device or uploaded to the library,
 * without putting it into a project. Both ways out run through one helper, which turns the outcome
 * of the session's work into a toast. The session's state steers the display: busy dims the
 * buttons, and renderFraction shows a percentage while it isn't null. Uploading is offered only
 * while there is a current user.
 */
import { uploadToLibrary } from "@library/account";
import type { RecorderSession } from "@recorder/session";
import { currentUser } from "@service/session";
import { Button, Input, tellFailure, toast } from "@ui/kit";
import { Show } from "solid-js";

export const TakeName = (props: { session: RecorderSession }) => {
  // The document is asserted to exist, so this may be rendered only while a recording is open.
  const source = () => props.session.state.document!.source;
  return (
    <Input
      aria-label="Name"
      value={source().name}
      maxLength={120}
      onChange={({ currentTarget }) => {
        // Not awaited: the field is then set to whatever name the session holds right after this
        // call.
        void props.session.renameTake(source().id, currentTarget.value);
        // An empty name changes nothing.
        currentTarget.value = source().name;
      }}
    />
  );
};

/** Where a recording can go besides into a project. It stays here meanwhile. */
export function OtherPlaces(props: { session: RecorderSession }) {
  const state = () => props.session.state;
  async function send(work: () => Promise<boolean>, done: string, complaint: string) {
    try {
      // Work that resolves to false ends without a toast; only a rejection brings up the
      // complaint.
      if (await work()) toast.success(done);
    } catch (error) {
      tellFailure(complaint)(error);
    }
  }
  const saveRecordingFile = () =>
    send(() => props.session.exportToDevice(), "Recording saved", "The export failed.");
  const uploadRecording = () =>
    send(
      () => props.session.saveToLibrary((film, signal) => uploadToLibrary(film, { name: film.name, signal })),
      "Recording added to your library",
      "The recording could not be added to your library.",
    );
  // renderFraction is a share of one, so 0.256 reads as 26%.
  return (
    <div class="mr-auto flex items-center gap-2">
      {/* The one that was pressed keeps the keys, so that none is disabled: nothing begins meanwhile. */}
      <Button
        variant="ghost"
        class="-ml-3 aria-disabled:opacity-50"
        aria-disabled={state().busy}
        onClick={() => void saveRecordingFile()}
      >
        Save as file…
      </Button>
      <Show when={currentUser()}>
        <Button
          variant="ghost"
          class="aria-disabled:opacity-50"
          aria-disabled={state().busy}
          onClick={() => void uploadRecording()}
        >
          Add to library
        </Button>
      </Show>
      <Show when={state().renderFraction !== null}>
        <span class="text-muted-foreground text-sm tabular-nums" role="status">
          Preparing… {Math.round(100 * (state().renderFraction ?? 0))}%
        </span>
      </Show>
    </div>
  );
}
