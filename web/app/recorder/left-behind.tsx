/*
 * Looks for takes that never fully reached a project and offers them one at a time, to be added,
 * put off or deleted. The lookup runs at the start, when the owner changes and whenever the host's
 * session ends. Adding and deleting both begin a session for the take's own owner, which hides the
 * offer meanwhile. After adding, the host's question where the take should go carries on.
 */
import { formatMoment } from "@ground/basics";
import { type TakeRecord, takePoster, takesLeftBehind } from "@recorder/takes";
import { Button, ConfirmDialog, toast } from "@ui/kit";
import { createEffect, createMemo, createResource, createSignal, on, Show } from "solid-js";
import { arrivedRecordingParts } from "../handoff/arrived";
import { ChoiceDialog } from "./choice-dialog";
import { comeForward, type HostedSession } from "./hosted-session";
import { addressOf } from "./previews";

/** Whoever records without an account has one place for their takes. */
export const NO_ACCOUNT = "device";

/**
 * A missing camera is checked before completeness, here and in `describe`, so such a take gets
 * that wording even when it is complete.
 */
const titleOf = ({ complete, lacksCamera }: TakeRecord) => {
  if (lacksCamera) return "Camera not added to Studio";
  return complete ? "Recording not added to Studio" : "Recover interrupted recording";
};

function describe(take: TakeRecord): string {
  const when = take.recordedAt ? formatMoment(take.recordedAt) : "earlier";
  if (take.lacksCamera) {
    return `“${take.name}” (${when}) reached Studio without its camera. Both can go there once more.`;
  }
  if (take.complete) {
    return `“${take.name}” (${when}) was recorded but never reached Studio. It can still go there.`;
  }
  // `timeOrigin` is when this page was loaded. For a page loaded at 10:00, a take from 10:05
  // failed while the page was open, so it "could not be finished"; one from 9:50 is put down to
  // Velk having closed.
  const end =
    take.recordedAt > performance.timeOrigin
      ? `“${take.name}” (${when}) could not be finished.`
      : `Velk closed while “${take.name}” was being recorded (${when}).`;
  return `${end} Everything saved up to then can still go to Studio.`;
}

/** Offers recordings that never arrived in a project, one after another, while nothing else is recorded. */
export function TakesLeftBehind(props: { ownerId: string; host: HostedSession }) {
  const { session, begin, end, ask } = props.host;
  const [offers, setOffers] = createSignal<TakeRecord[]>([]);
  const [deleting, setDeleting] = createSignal<TakeRecord | null>(null);
  /** Those that the person wants to hear of another time. */
  const putOff = new Set<string>();
  // A memo, so the lookup runs again when a session comes or goes, not when its state changes.
  const hasSession = createMemo(() => session() !== null);
  createEffect(
    on([() => props.ownerId, hasSession], async ([owner, isRecording]) => {
      // Nothing is looked up during a session; its end runs this again with a fresh list.
      if (isRecording) return;
      // What somebody recorded without an account belongs to this device, and to whoever uses it.
      const takes = await takesLeftBehind([owner, NO_ACCOUNT], arrivedRecordingParts).catch(() => []);
      // The owner may have changed during the wait, and a late answer for the former one is
      // dropped.
      if (owner === props.ownerId) setOffers(takes.filter(({ id }) => !putOff.has(id)));
    }),
  );
  // A running session hides the offer but leaves the list as it is.
  const offer = () => (session() ? undefined : offers()[0]);
  // Compared by id, so a new list with the same take in front doesn't load its poster again.
  const next = createMemo(() => offers()[0], undefined, { equals: (a, b) => a?.id === b?.id });
  /** Made once for each, and gone with it. */
  const [poster] = createResource(next, ({ id, leadMs }) => takePoster(id, leadMs));
  // With three offers it adds " 2 more after this one."; with one, nothing.
  const rest = () => (offers().length > 1 ? ` ${offers().length - 1} more after this one.` : "");
  const dropOffer = (id: string) => setOffers(offers().filter((take) => take.id !== id));
  function notNow() {
    // Puts off all that are waiting, not just the one on show. The set lives as long as this
    // component, so they are offered again when it is next mounted.
    for (const { id } of offers()) putOff.add(id);
    setOffers([]);
  }
  async function recover(take: TakeRecord) {
    // The take's owner can be `NO_ACCOUNT` instead of the person signed in, so the session is
    // begun for the owner that the take names.
    const current = begin(take.ownerId);
    await current.refreshTakes();
    // If it can't be opened, the offer stays in the list and can show again once the session is
    // gone.
    if (!(await current.openTake(take.id))) return;
    dropOffer(take.id);
    // The open question also keeps the host from ending the session as idle.
    ask("place");
    comeForward();
  }
  async function remove(take: TakeRecord) {
    // The session is needed only for the deletion and is ended below, which starts a new lookup.
    const current = begin(take.ownerId);
    await current.refreshTakes();
    const { ok, message } = await current.deleteTake(take.id);
    if (!ok) toast.error(message ?? "The recording could not be deleted.");
    // Dropped after a failure too, so the dialog closes either way; the message has told of it by
    // then.
    dropOffer(take.id);
    setDeleting(null);
    end();
  }
  return (
    <>
      <Show when={!deleting() && offer()}>
        {(take) => (
          <ChoiceDialog
            title={titleOf(take())}
            text={describe(take()) + rest()}
            action={take().complete ? "Add to Studio" : "Recover"}
            onAction={() => void recover(take())}
            onClose={notNow}
            picture={
              // Read before it is ready, it would hold up the dialog.
              <Show when={poster.state !== "ready" || poster()}>
                <div class="aspect-video w-56 self-center overflow-hidden rounded-lg border border-border bg-muted sm:self-start">
                  <Show when={poster.state === "ready" && poster()} keyed>
                    {(picture) => <img src={addressOf(picture)} alt="" class="size-full object-contain" />}
                  </Show>
                </div>
              </Show>
            }
          >
            <Button variant="ghost" class="sm:mr-auto sm:-ml-3" onClick={() => setDeleting(take())}>
              Discard
            </Button>
            <Button variant="secondary" onClick={notNow}>
              Not now
            </Button>
          </ChoiceDialog>
        )}
      </Show>
      <ConfirmDialog
        open={deleting() !== null}
        title="Discard this recording?"
        description="Discarding deletes it from this computer for good."
        confirmLabel="Discard"
        cancelLabel="Keep it"
        destructive
        onConfirm={() => void remove(deleting()!)}
        onClose={() => setDeleting(null)}
      />
    </>
  );
}
