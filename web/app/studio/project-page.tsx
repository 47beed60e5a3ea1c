/*
 * Opens the project that the address names, or sends the person to the project list when it names
 * none. A real project passes a chain of gates before its editor is mounted: the owner, the
 * earlier writes, the single tab, the team's turn and the account. The scratch project waits only
 * for the earlier writes. OpenProject then mounts the engine with the editor and its services
 * inside, and until the engine is initialized a cover shows either the opening screen or what went
 * wrong.
 */
import { AiLinkConnector } from "@ai/assistant/link";
import { wakeSound } from "@canvas/run";
import { isSceneInView } from "@document/camera";
import {
  beginOpenTiming,
  finishOpenTiming,
  isUnseenProject,
  SCRATCH_PROJECT_ID,
  saveWorldState,
  storageProblemOf,
  touchProject,
  whenLetGo,
} from "@document/store";
import { EditMenu } from "@editor/canvas/menu/edit-menu";
import { EngineProvider } from "@editor/engine-provider";
import { LayoutProvider } from "@editor/layout";
import { ExportProvider } from "@export/controller";
import { hasDesktopTabs } from "@ground/page";
import { Navigate, useSearchParams } from "@solidjs/router";
import { onDemand, useEngine } from "@ui/controls";
import { createSignal, type ParentProps, Show } from "solid-js";
import { LibraryModal } from "../library/library-modal";
import { isReportOpen, setReportOpen } from "../report/report-flag";
import { reportSender } from "../report/report-sender";
import { accountViewOf } from "../root/account-view";
import { FeaturedTemplatePlacer } from "../templates/featured-template-placer";
import { ProjectCloudGate } from "./account-gate";
import { ProjectSyncServices } from "./account-saver";
import { EditorLayout } from "./editor-layout";
import "../root/engine-parts";
import { fetchLaterFiles } from "../later-files";
import { OpeningProjectScreen } from "../root/opening-screen";
import { InOneTab } from "./one-tab";
import { OpenProblem } from "./open-problem";
import { OwnerGate } from "./owner-gate";
import { announceProjectClosed, leaveWhenDeletedElsewhere } from "./project-deletion";
import { NewProjectRegistrar } from "./project-registrar";
import { ProjectSaver } from "./project-saver";
import { ProjectTabServices } from "./project-tab-services";
import { ReconnectMediaDialog } from "./reconnect-media-dialog";
import { RestoreAccess } from "./restore-access";
import { watchSaveProblems } from "./save-problem-notice";
import { TeamEditLock } from "./team-turns";
import { VersionHistoryDialog } from "./versions/version-history";

const ProblemReportDialog = onDemand(async () => (await import("../report/problem-report-dialog")).default);

/** The page of one open project, named by the address. A link to the account needs none. */
export default function ProjectPageRoot() {
  const [query] = useSearchParams<{ project?: string; dashboard?: string }>();
  wakeSound();
  // Only what accountViewOf makes of the query goes into the address; when it yields nothing, the
  // dashboard part is left out and the plain list opens.
  const withoutProject = () => {
    const view = accountViewOf(query.dashboard);
    return view ? `/projects?dashboard=${view}` : "/projects";
  };
  // Keyed, so another project id throws the whole tree away and builds a new one. The components
  // below may therefore read projectId once, as OpenProject does for isScratch.
  return (
    <Show when={query.project} keyed fallback={<Navigate href={withoutProject()} />}>
      {(projectId) => (
        <Show
          when={projectId !== SCRATCH_PROJECT_ID}
          fallback={
            <OnceLetGo projectId={projectId}>
              <OpenProject projectId={projectId} />
            </OnceLetGo>
          }
        >
          <OwnerGate projectId={projectId}>
            <OnceLetGo projectId={projectId}>
              <InOneTab projectId={projectId}>
                <TeamEditLock projectId={projectId}>
                  {(turn) => (
                    <ProjectCloudGate projectId={projectId} turn={turn()}>
                      {(reopen) => <OpenProject projectId={projectId} onNewer={reopen} />}
                    </ProjectCloudGate>
                  )}
                </TeamEditLock>
              </InOneTab>
            </OnceLetGo>
          </OwnerGate>
        </Show>
      )}
    </Show>
  );
}

/**
 * What this page did in the project before may still be on its way to the disk. And the router takes another project away
 * only once this one's page stands: what began at once would be ended with that.
 */
function OnceLetGo(props: ParentProps<{ projectId: string }>) {
  const [isFree, setIsFree] = createSignal(false);
  // A then callback runs later even if the promise has already settled, so the children are never
  // mounted within this component's own first run.
  void whenLetGo(props.projectId).then(() => setIsFree(true));
  return (
    <Show
      when={isFree()}
      fallback={
        <Show when={storageProblemOf(props.projectId)}>{(error) => <OpenProblem error={error()} />}</Show>
      }
    >
      {props.children}
    </Show>
  );
}

/** A page that is still being loaded may have taken its canvas away for a moment: what has no size can't be framed. */
function onceShown(canvas: HTMLCanvasElement | null, work: () => void) {
  // Without a canvas the work is dropped, not postponed.
  if (!canvas) return;
  if (canvas.clientWidth > 0) return work();
  // An observer also reports the size it finds at the start, so a width of 0 has to be passed
  // over. Disconnecting before the work keeps it to a single run, however often the canvas is
  // resized later.
  const sizes = new ResizeObserver(() => {
    if (canvas.clientWidth === 0) return;
    sizes.disconnect();
    work();
  });
  sizes.observe(canvas);
}

/**
 * onNewer is given only for a real project, as the cloud gate's way to reopen it. The scratch
 * project does without, since ProjectSyncServices, which calls it, isn't mounted there.
 */
function OpenProject(props: { projectId: string; onNewer?: () => void }) {
  const isScratch = props.projectId === SCRATCH_PROJECT_ID;
  const [failure, setFailure] = createSignal<unknown>();
  announceProjectClosed(props.projectId);
  leaveWhenDeletedElsewhere(props.projectId);
  // The scratch project is neither timed here, nor touched in the list, nor watched for save
  // problems. ProjectSaver below is mounted for it all the same.
  if (!isScratch) {
    beginOpenTiming(props.projectId);
    // Not awaited: a list that can't be written costs a warning, and the project opens
    // nevertheless.
    touchProject(props.projectId).catch((error) =>
      console.warn("[velk] the list of projects can't be written", error),
    );
    watchSaveProblems();
  }
  return (
    <EngineProvider
      projectId={props.projectId}
      onOpened={(engine) => {
        const { world, camera } = engine;
        // An unseen project is framed on its active scene, if it has one. A seen one without a
        // restored canvas size is framed only when its scene is out of view, and one with such a
        // size keeps its view.
        if (isUnseenProject(world)) {
          if (world.selection.scene !== null) onceShown(world.canvas, camera.fitToActiveScene);
          saveWorldState(world);
        } else if (!world.restoredCanvasSize) {
          // The view of another device, whose window may have been larger.
          onceShown(world.canvas, () => {
            // Measured inside the callback, since the width may still have been 0 when the project
            // opened. The canvas can be taken as present because onceShown does nothing without
            // one.
            const { clientWidth: width, clientHeight: height } = world.canvas!;
            if (!isSceneInView(world, { width, height })) camera.fitToActiveScene();
          });
        }
        finishOpenTiming();
        fetchLaterFiles();
      }}
      onFailed={setFailure}
    >
      <ExportProvider engine={useEngine()}>
        <ProjectSaver />
        <Show when={!isScratch}>
          <NewProjectRegistrar />
          <FeaturedTemplatePlacer />
          <ProjectSyncServices onNewer={() => props.onNewer?.()} />
          <VersionHistoryDialog />
          <ReconnectMediaDialog />
        </Show>
        <Show when={hasDesktopTabs()}>
          <ProjectTabServices />
        </Show>
        <LayoutProvider>
          <EditMenu>
            <EditorLayout />
          </EditMenu>
        </LayoutProvider>
        <AiLinkConnector />
        <LibraryModal />
        <RestoreAccess />
        <Show when={isReportOpen()}>
          <ProblemReportDialog sender={reportSender()} onClose={() => setReportOpen(false)} />
        </Show>
      </ExportProvider>
      <OpeningCover projectId={props.projectId} failure={failure()} />
    </EngineProvider>
  );
}

function OpeningCover(props: { projectId: string; failure: unknown }) {
  const engine = useEngine();
  // A failure of the engine goes before a storage problem; while there is neither, the opening
  // screen stays.
  const problem = () => props.failure ?? storageProblemOf(props.projectId);
  return (
    <Show when={!engine.initialized}>
      <Show when={problem()} fallback={<OpeningProjectScreen projectId={props.projectId} />}>
        {(error) => <OpenProblem error={error()} />}
      </Show>
    </Show>
  );
}
