import type { EditorWorld } from "@document/world/core";
import { timeLeftText } from "@export/offline";
import { onDesktopExportCancel, updateDesktopExportStatus } from "@export/status";
import { copyAsPng, exportCurrentFrame } from "@export/stills";
import { askBeforeClosing, hasDesktopTabs } from "@ground/page";
import { useBeforeLeave } from "@solidjs/router";
import { toast } from "@ui/kit";
import { createContext, createEffect, onCleanup, onMount, type ParentProps, useContext } from "solid-js";
import { exportConfigFor } from "./config";
import { ExportProgressDialog } from "./progress-dialog";
import { type ExportEngine, exportProgress } from "./run-export";
import { createSceneExporter, type SceneExporter } from "./scene-exporter";

export interface ExportControls extends Pick<SceneExporter, "exportScene" | "exportScenes" | "exporting"> {
  world: EditorWorld;
  /** Exports the selected scene by its own settings, or says that there is none. */
  exportSelectedScene(): Promise<void>;
  exportCurrentFrame(): Promise<void>;
}

const ExportContext = createContext<ExportControls>();

/** Exporting, for everything inside the provider. */
export function useExport(): ExportControls {
  const controls = useContext(ExportContext);
  if (!controls) throw new Error("useExport must be used within ExportProvider");
  return controls;
}

/** Exports the open project's scenes when the person asks, and shows how far they are. */
export function ExportProvider(props: ParentProps<{ engine: ExportEngine }>) {
  // Another project brings another provider.
  const { engine } = props;
  const { world } = engine;
  const exporter = createSceneExporter(engine);
  const { exporting, cancel } = exporter;

  const controls: ExportControls = {
    ...exporter,
    world,
    async exportSelectedScene() {
      const { scene } = world.selection;
      if (scene === null) toast.info("Open a scene to export");
      else await exporter.exportScene(scene, exportConfigFor(world, scene));
    },
    async exportCurrentFrame() {
      if (exporting()) return;
      await exportCurrentFrame(world);
    },
  };

  createEffect(() => {
    const state = exportProgress();
    if (!state) return;
    const { progress, phase, remainingMs, framesDone } = state;
    const timeLeft = remainingMs === undefined ? "" : timeLeftText(remainingMs, framesDone);
    updateDesktopExportStatus(progress, phase, timeLeft);
  });
  onCleanup(onDesktopExportCancel(cancel));

  askBeforeClosing(exporting);
  useBeforeLeave((leaving) => {
    // A tab of the desktop application asks before it leaves a page, and tells the same.
    if (!exporting() || hasDesktopTabs()) return;
    leaving.preventDefault();
    toast.info("An export is running", {
      description: "Wait for it to finish, or cancel it before you leave.",
    });
  });
  // Whoever leaves all the same takes the project along.
  onCleanup(cancel);

  const commands: Record<string, () => Promise<unknown>> = {
    "engine:export-scene": controls.exportSelectedScene,
    "engine:export-frame": controls.exportCurrentFrame,
    "engine:copy-png": async () => {
      if (!exporting()) await copyAsPng(world);
    },
  };
  onMount(() => {
    for (const [name, run] of Object.entries(commands)) {
      const answer = () => void run();
      addEventListener(name, answer);
      onCleanup(() => removeEventListener(name, answer));
    }
  });

  return (
    <ExportContext.Provider value={controls}>
      {props.children}
      <ExportProgressDialog
        open={exporting()}
        state={exportProgress()}
        batch={exporter.batch()}
        onCancel={cancel}
      />
    </ExportContext.Provider>
  );
}
