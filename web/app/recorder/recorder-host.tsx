import { MAIN_CHANNELS } from "@contracts/channels";
import { formatMoment } from "@engine/basics";
import { currentUser } from "@engine/cloud";
import { mainBridgeClient } from "@engine/desktop";
import { addLeaveHandler, desktopTabsState, setTabRecordingActive } from "@engine/page";
import { type ProjectChoice, RecorderSession } from "@recorder/session";
import { type TakeRecord, takesLeftBehind } from "@recorder/takes";
import { useNavigate } from "@solidjs/router";
import { Button, ConfirmDialog, toast } from "@ui/kit";
import { batch, createEffect, createMemo, createSignal, on, onCleanup, Show, untrack } from "solid-js";
import { dashboardProjectSource, isOpenForEdits } from "../dashboard/project-list";
import { addImageToProject } from "../handoff/add-image";
import { arrivedRecordingParts } from "../handoff/arrived";
import { openRecordingDestination } from "../handoff/recording-destination";
import { trackEvent } from "../start/analytics";
import { AddToStudioDialog } from "./add-to-studio-dialog";
import { ChoiceDialog } from "./choice-dialog";
import { OtherPlaces, TakeName } from "./other-places";
import { ShotPreview } from "./previews";
import { TakeEditor } from "./take-editor";

const C = MAIN_CHANNELS;
/** Whoever records without an account has one place for their takes. */
const NO_ACCOUNT = "device";

/** Once for each reason: whoever calls it doesn't follow the tabs, which change by it. */
const comeForward = () =>
  void mainBridgeClient
    .call(C.TABS_ACTIVATE, { id: untrack(() => desktopTabsState()?.ownId) })
    .catch(() => {});

/** Which sound or picture is missing, and how to go on without it. */
function missingInputs({ audio }: RecorderSession["state"]) {
  const isMissing = (input: "system" | "microphone" | "camera") => audio?.[input]?.status === "missing";
  const [system, microphone, camera] = [isMissing("system"), isMissing("microphone"), isMissing("camera")];
  const hasSystem = audio?.system.status === "ready";
  const hasMicrophone = audio?.microphone.status === "ready";
  const without = hasSystem
    ? "Record with system audio only"
    : hasMicrophone
      ? "Record with microphone only"
      : "Record without audio";
  return {
    title: system || microphone ? "Some sound is missing" : "The camera is not available",
    text: Object.values(audio ?? {})
      .filter(({ status }) => status === "missing")
      .map(({ message }) => message)
      .join(" "),
    action: camera && !system && !microphone ? "Record without camera" : without,
  };
}

/** Records for the desktop application's home tab: opens the bar when asked, and leads each take into a project. */
export default function DesktopRecorderHost() {
  const navigate = useNavigate();
  const ownerId = createMemo(() => currentUser()?.id ?? NO_ACCOUNT);
  const [session, setSession] = createSignal<RecorderSession | null>(null);
  const [wantsBar, setWantsBar] = createSignal(false);
  const [choosing, setChoosing] = createSignal(false);
  const [discarding, setDiscarding] = createSignal(false);
  const [offers, setOffers] = createSignal<TakeRecord[]>([]);
  const state = () => session()?.state;

  function end() {
    const ended = untrack(session);
    batch(() => {
      setSession(null);
      setChoosing(false);
      setDiscarding(false);
      setWantsBar(false);
    });
    ended?.dispose();
  }
  function begin(owner = untrack(ownerId)): RecorderSession {
    const present = untrack(session);
    if (present) return present;
    const made = new RecorderSession(owner, {
      async projects(signal) {
        const { projects } = await dashboardProjectSource.projects(currentUser()?.id ?? null, signal);
        return projects.filter(isOpenForEdits).map(({ id, name }) => ({ id, name }));
      },
      openDestination: openRecordingDestination,
      track: (event, properties) => trackEvent("recorder", { event, ...properties }),
    });
    setSession(made);
    return made;
  }
  createEffect(on(ownerId, end, { defer: true }));
  createEffect(() => setTabRecordingActive(session()?.hasActiveWork ?? false));
  onCleanup(() => {
    end();
    setTabRecordingActive(false);
  });

  // ---- Somebody asks for the recorder

  function open() {
    const current = untrack(session);
    if (current && (current.state.error || choosing() || discarding() || current.state.phase === "editing")) {
      comeForward();
      return;
    }
    setWantsBar(true);
    begin();
  }
  const stopHearing = mainBridgeClient.handle(C.RECORDER_OPEN_REQUEST, () => void takeRequest());
  onCleanup(stopHearing);
  async function takeRequest() {
    const answer = await mainBridgeClient.call(C.RECORDER_OPEN_PENDING).catch(() => null);
    if (answer?.pending) open();
  }
  void takeRequest();
  createEffect(() => {
    const current = state();
    if (!wantsBar() || !current?.ready || current.phase !== "idle" || current.barShot) return;
    setWantsBar(false);
    session()?.openBar();
  });
  /** Nothing of it is left to be seen or done. */
  const isOver = () => {
    const current = state();
    if (!current?.ready || wantsBar() || choosing() || discarding()) return false;
    const { phase, barOpen, barShot, error, endedBecause, busy, capturingImage } = current;
    const isAtRest = phase === "idle" && !barOpen && !busy && !capturingImage;
    return isAtRest && !barShot && !error && !endedBecause;
  };
  createEffect(() => isOver() && queueMicrotask(() => isOver() && end()));

  // ---- What was recorded goes into a project

  async function deliver(project: ProjectChoice | null) {
    const current = session();
    if (!current) return;
    setChoosing(false);
    if (await current.renderAndOpenInStudio(project)) end();
  }
  createEffect(() => {
    const take = state()?.barTake;
    // The project would come in front of what is to be read.
    if (!take || state()?.endedBecause) return;
    if (take.target === "new" || take.project) void untrack(() => deliver(take.project));
    else {
      setChoosing(true);
      untrack(session)?.dropBarTake();
      comeForward();
    }
  });

  async function deliverShot(project: ProjectChoice | null) {
    const current = session();
    const shot = current?.state.barShot;
    if (!current || !shot) return;
    setChoosing(false);
    const { file, title } = shot;
    const projectId = project ? { projectId: project.id } : {};
    if (await addImageToProject({ file, title, navigate, ...projectId })) current.dropBarShot();
    else setChoosing(true);
  }
  createEffect(() => {
    const shot = state()?.barShot;
    if (!shot) return;
    if (shot.target === "new" || shot.project) void untrack(() => deliverShot(shot.project));
    else {
      setChoosing(true);
      comeForward();
    }
  });

  async function discardTake() {
    const current = session();
    const id = current?.state.document?.source.id;
    if (!current || !id) return;
    const { ok } = await current.deleteTake(id);
    setDiscarding(false);
    if (ok) end();
    else setChoosing(true);
  }

  // ---- Recordings that never arrived

  /** Those that the person wants to hear of another time. */
  const putOff = new Set<string>();
  const hasSession = createMemo(() => session() !== null);
  createEffect(
    on([ownerId, hasSession], async ([owner, isRecording]) => {
      if (isRecording) return;
      // What somebody recorded without an account belongs to this device, and to whoever uses it.
      const takes = await takesLeftBehind([owner, NO_ACCOUNT], arrivedRecordingParts).catch(() => []);
      if (owner === ownerId()) setOffers(takes.filter(({ id }) => !putOff.has(id)));
    }),
  );
  function notNow() {
    for (const { id } of offers()) putOff.add(id);
    setOffers([]);
  }
  const offer = () => (session() ? undefined : offers()[0]);
  const dropOffer = (id: string) => setOffers(offers().filter((take) => take.id !== id));
  async function recover(take: TakeRecord) {
    const current = begin(take.ownerId);
    await current.refreshTakes();
    if (!(await current.openTake(take.id))) return;
    dropOffer(take.id);
    setChoosing(true);
    comeForward();
  }
  const [deletingOffer, setDeletingOffer] = createSignal<TakeRecord | null>(null);
  async function deleteOffer(take: TakeRecord) {
    const current = begin(take.ownerId);
    await current.refreshTakes();
    const { ok, message } = await current.deleteTake(take.id);
    if (!ok) toast.error(message ?? "The recording could not be deleted.");
    dropOffer(take.id);
    setDeletingOffer(null);
    end();
  }
  const offerTitle = ({ complete, lacksCamera }: TakeRecord) => {
    if (lacksCamera) return "Camera not added to Studio";
    return complete ? "Recording not added to Studio" : "Recover interrupted recording";
  };
  const offerText = (take: TakeRecord) => {
    const when = take.recordedAt ? formatMoment(take.recordedAt) : "earlier";
    const more = offers().length - 1;
    const rest = more > 0 ? ` ${more} more after this one.` : "";
    if (take.lacksCamera) {
      return `“${take.name}” (${when}) reached Studio without its camera. Both can go there once more.${rest}`;
    }
    if (take.complete) {
      return `“${take.name}” (${when}) was recorded but never reached Studio. It can still go there.${rest}`;
    }
    const end =
      take.recordedAt > performance.timeOrigin
        ? `“${take.name}” (${when}) could not be finished.`
        : `Velk closed while “${take.name}” was being recorded (${when}).`;
    return `${end} Everything saved up to then can still go to Studio.${rest}`;
  };

  // ---- Leaving

  const stopGuarding = addLeaveHandler(async (reason) => {
    const current = session();
    if (!current || reason === "navigate") return { ok: true };
    if (reason === "quit") {
      await current.stopForShutdown();
      return { ok: true };
    }
    const { busy, renderFraction } = current.state;
    if (busy && renderFraction !== null) {
      return { ok: false, reason: "A recording is being added to Studio. Wait for it to finish." };
    }
    if (current.hasActiveWork) {
      return { ok: false, reason: "A recording or render is still in progress. Stop it first." };
    }
    if (busy) return { ok: false, reason: "Wait for the take to finish saving, then try again." };
    try {
      await current.flushEdits();
      return { ok: true };
    } catch (error) {
      return { ok: false, reason: (error as Error).message };
    }
  });
  onCleanup(stopGuarding);

  createEffect(() => {
    const current = state();
    if (current?.error || current?.endedBecause || current?.phase === "audio-check") comeForward();
  });

  const isShot = () => !!state()?.barShot;
  const recorded = () => state()?.document;
  const takeOpen = () => state()?.takes.find(({ id }) => id === recorded()?.source.id);
  return (
    <>
      <Show when={choosing() && (isShot() || recorded())}>
        <AddToStudioDialog
          kind={isShot() ? "screenshot" : "recording"}
          needsRender={!isShot() && !state()?.isRendered}
          isBusy={state()?.busy ?? false}
          begunIn={isShot() ? undefined : takeOpen()?.projectId}
          preview={<Show when={state()?.barShot}>{(shot) => <ShotPreview file={shot().file} />}</Show>}
          editor={<Show when={!isShot() && session()}>{(own) => <TakeEditor session={own()} />}</Show>}
          name={<Show when={!isShot() && session()}>{(own) => <TakeName session={own()} />}</Show>}
          others={<Show when={!isShot() && session()}>{(own) => <OtherPlaces session={own()} />}</Show>}
          onChoose={(project) => void (isShot() ? deliverShot(project) : deliver(project))}
          onClose={() => {
            // A file is being made, which ends first.
            if (state()?.busy) return session()?.cancelRender();
            setChoosing(false);
            if (isShot()) session()?.dropBarShot();
            else setDiscarding(true);
          }}
        />
      </Show>
      <ConfirmDialog
        open={discarding()}
        title="Discard this recording?"
        description="It has not been added to a project yet. Discarding deletes it."
        confirmLabel={state()?.busy ? "Discarding…" : "Discard"}
        cancelLabel="Choose a project"
        destructive
        onConfirm={() => void discardTake()}
        onClose={() => {
          if (!discarding() || state()?.busy) return;
          setDiscarding(false);
          setChoosing(true);
        }}
      />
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
      <Show when={!discarding() && !choosing() && state()?.error}>
        {(error) => (
          <ChoiceDialog
            title={recorded() ? "The recording could not be added" : "Something went wrong"}
            text={error()}
            action={recorded() ? "Try again" : "OK"}
            onAction={() => {
              session()?.dismissError();
              if (recorded()) setChoosing(true);
            }}
            onClose={() => {
              session()?.dismissError();
              if (recorded()) setChoosing(true);
            }}
          >
            <Show when={recorded()}>
              <Button
                variant="secondary"
                onClick={() => {
                  session()?.dismissError();
                  setDiscarding(true);
                }}
              >
                Discard
              </Button>
            </Show>
          </ChoiceDialog>
        )}
      </Show>
      <Show when={!deletingOffer() && offer()}>
        {(take) => (
          <ChoiceDialog
            title={offerTitle(take())}
            text={offerText(take())}
            action={take().complete ? "Add to Studio" : "Recover"}
            onAction={() => void recover(take())}
            onClose={notNow}
          >
            <Button variant="ghost" class="sm:mr-auto sm:-ml-3" onClick={() => setDeletingOffer(take())}>
              Discard
            </Button>
            <Button variant="secondary" onClick={notNow}>
              Not now
            </Button>
          </ChoiceDialog>
        )}
      </Show>
      <ConfirmDialog
        open={deletingOffer() !== null}
        title="Discard this recording?"
        description="Discarding deletes it from this computer for good."
        confirmLabel="Discard"
        cancelLabel="Keep it"
        destructive
        onConfirm={() => void deleteOffer(deletingOffer()!)}
        onClose={() => setDeletingOffer(null)}
      />
    </>
  );
}
