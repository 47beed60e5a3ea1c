import { EditMenu } from "@editor/canvas/menu/edit-menu";
import { EngineProvider, useEngine } from "@editor/engine-provider";
import { LayoutProvider } from "@editor/layout";
import { hasDesktopTabs } from "@engine/page";
import { registerEngineServices } from "@engine/render/loop";
import {
  beginOpenTiming,
  finishOpenTiming,
  restoreWorld,
  SCRATCH_PROJECT_ID,
  timeOpenStep,
  touchProject,
} from "@engine/store";
import { ExportProvider } from "@export/controller";
import { Navigate, useSearchParams } from "@solidjs/router";
import { lazy, Show } from "solid-js";
import { isReportOpen } from "../report/report-flag";
import { EditorLayout } from "./editor-layout";
import { OpeningProjectScreen } from "./opening-screen";
import { announceProjectClosed } from "./project-deletion";
import { NewProjectRegistrar } from "./project-registrar";
import { ProjectSaver } from "./project-saver";
import { ProjectTabServices } from "./project-tab-services";
import { RestoreAccess } from "./restore-access";
import { SaveProblemNotice } from "./save-problem-notice";

const ProblemReportDialog = lazy(() => import("../report/problem-report-dialog"));

registerEngineServices({ restoreWorld, timeOpenStep });

/** The page of one open project, named by the address. */
export default function ProjectPageRoot() {
  const [query] = useSearchParams<{ project?: string }>();
  return (
    <Show when={query.project} keyed fallback={<Navigate href="/projects" />}>
      {(projectId) => <OpenProject projectId={projectId} />}
    </Show>
  );
}

function OpenProject(props: { projectId: string }) {
  const isScratch = props.projectId === SCRATCH_PROJECT_ID;
  announceProjectClosed(props.projectId);
  if (!isScratch) {
    beginOpenTiming(props.projectId);
    void touchProject(props.projectId);
  }
  return (
    <EngineProvider projectId={props.projectId} onOpened={finishOpenTiming}>
      <ExportProvider engine={useEngine()}>
        <ProjectSaver />
        <Show when={!isScratch}>
          <NewProjectRegistrar />
          <SaveProblemNotice />
        </Show>
        <Show when={hasDesktopTabs()}>
          <ProjectTabServices />
        </Show>
        <LayoutProvider>
          <EditMenu>
            <EditorLayout />
          </EditMenu>
        </LayoutProvider>
        <RestoreAccess />
        <Show when={isReportOpen()}>
          <ProblemReportDialog />
        </Show>
      </ExportProvider>
      <OpeningCover projectId={props.projectId} />
    </EngineProvider>
  );
}

function OpeningCover(props: { projectId: string }) {
  const engine = useEngine();
  return (
    <Show when={!engine.initialized}>
      <OpeningProjectScreen projectId={props.projectId} />
    </Show>
  );
}
