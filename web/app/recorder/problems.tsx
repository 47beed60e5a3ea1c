/*
 * Puts the recorder's troubles into dialogs, each tied to one part of the session's state: inputs
 * missing in the audio-check phase, a reason in endedBecause, or an error. An effect calls
 * comeForward as soon as one of them appears. A dialog stays as long as its state does, so the
 * buttons only call the session, and after an error with a recording behind it they also ask the
 * host's next question.
 */
import type { RecorderSession } from "@recorder/session";
import { Button } from "@ui/kit";
import { createEffect, Show } from "solid-js";
import { ChoiceDialog } from "./choice-dialog";
import { comeForward, type HostedSession } from "./hosted-session";

/** Which sound or picture is missing, and how to go on without it. */
function missingInputs({ audio }: RecorderSession["state"]) {
  // No audio state at all, or no entry for an input, counts as not missing.
  const isMissing = (input: "system" | "microphone" | "camera") => audio?.[input]?.status === "missing";
  const [system, microphone, camera] = [isMissing("system"), isMissing("microphone"), isMissing("camera")];
  const hasSystem = audio?.system.status === "ready";
  const hasMicrophone = audio?.microphone.status === "ready";
  // With only the camera missing, both sounds can be ready; this label is then passed over for the
  // one that names the camera.
  const without = hasSystem
    ? "Record with system audio only"
    : hasMicrophone
      ? "Record with microphone only"
      : "Record without audio";
  // Missing sound decides the title even if the camera is missing too. With microphone and camera
  // gone and system audio ready, the title is "Some sound is missing", the action "Record with
  // system audio only", and the text joins both messages.
  return {
    title: system || microphone ? "Some sound is missing" : "The camera is not available",
    text: Object.values(audio ?? {})
      .filter(({ status }) => status === "missing")
      .map(({ message }) => message)
      .join(" "),
    action: camera && !system && !microphone ? "Record without camera" : without,
  };
}

/** What went wrong with a recording, before it, while it ran or after it. */
export function RecorderProblems(props: { host: HostedSession }) {
  const { session, state, question, ask } = props.host;
  // Reads the state reactively, so it runs again when one of these values changes.
  createEffect(() => {
    const current = state();
    if (current?.error || current?.endedBecause || current?.phase === "audio-check") comeForward();
  });
  const recorded = () => state()?.document;
  /** Goes back to what was recorded, if there is something. */
  function dismissError(next: "place" | "discard" = "place") {
    // The error goes first: its dialog is hidden only while a question is open, and would
    // otherwise return once that question is closed.
    session()?.dismissError();
    if (recorded()) ask(next);
  }
  // Closing isn't neutral here. It discards the session in the first dialog, and in the error
  // dialog it does the same as the main action.
  return (
    <>
      <Show when={state()?.phase === "audio-check" && missingInputs(session()!.state)}>
        {(missing) => (
          <ChoiceDialog
            title={missing().title}
            text={missing().text}
            action={missing().action}
            onAction={() => session()?.continueWithoutMissingAudio()}
            onClose={() => void session()?.discard()}
          >
            <Button variant="secondary" onClick={() => void session()?.discard()}>
              Back to the bar
            </Button>
          </ChoiceDialog>
        )}
      </Show>
      <Show when={state()?.endedBecause}>
        {(reason) => (
          <ChoiceDialog
            title="The recording has stopped"
            text={`${reason()} Everything up to then is kept.`}
            action="OK"
            onAction={() => session()?.dismissEnd()}
            onClose={() => session()?.dismissEnd()}
          />
        )}
      </Show>
      <Show when={!question() && state()?.error}>
        {(error) => (
          <ChoiceDialog
            title={recorded() ? "The recording could not be added" : "Something went wrong"}
            text={error()}
            action={recorded() ? "Try again" : "OK"}
            onAction={() => dismissError()}
            onClose={() => dismissError()}
          >
            <Show when={recorded()}>
              <Button variant="secondary" onClick={() => dismissError("discard")}>
                Discard
              </Button>
            </Show>
          </ChoiceDialog>
        )}
      </Show>
    </>
  );
}
