import { EditMenu } from "@editor/canvas/menu/edit-menu";
import { EngineProvider, useEngine } from "@editor/engine-provider";
import { LayoutProvider } from "@editor/layout";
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
import { Show } from "solid-js";
import { EditorLayout } from "./editor-layout";
import { OpeningProjectScreen } from "./opening-screen";
import { NewProjectRegistrar } from "./project-registrar";
import { ProjectSaver } from "./project-saver";
import { SaveProblemNotice } from "./save-problem-notice";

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
  if (!isScratch) {
    beginOpenTiming(props.projectId);
    void touchProject(props.projectId);
  }
  return (
    <EngineProvider projectId={props.projectId} onOpened={finishOpenTiming}>
      <Show when={!isScratch}>
        <NewProjectRegistrar />
        <ProjectSaver />
        <SaveProblemNotice />
      </Show>
      <LayoutProvider>
        <EditMenu>
          <ExportProvider engine={useEngine()}>
            <EditorLayout />
          </ExportProvider>
        </EditMenu>
      </LayoutProvider>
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
