import { createEngine, type EditorEngine } from "@canvas/run";
import { registerLiveEngine, unregisterLiveEngine } from "@canvas/run/live-engine";
import { clearProjectReady, markProjectReady } from "@document/loop";
import { timeOpenStep } from "@document/store";
import { clearProjectCaches } from "@ground/basics";
import { EngineContext } from "@ui/controls";
import { onCleanup, onMount, type ParentProps } from "solid-js";

/** The element that the engine draws on; whoever renders the provider places it inside. */
export const ENGINE_CANVAS_ID = "engine-canvas";

/** Two frames let the page paint first; a hidden page has none. */
const painted = () =>
  new Promise<void>((resolve) => {
    requestAnimationFrame(() => requestAnimationFrame(() => resolve()));
    setTimeout(resolve, 50);
  });

interface EngineProviderProps {
  projectId: string;
  /** Runs once the project is on screen. */
  onOpened?: (engine: EditorEngine) => void;
  /** Runs when the project can't be opened. */
  onFailed?: (error: unknown) => void;
  /** Runs before the engine goes, for a last picture of the canvas. */
  onClosing?: (engine: EditorEngine) => void;
}

/** Opens a project: its engine lives as long as this component. `engine.initialized` tells when it is there. */
export function EngineProvider(props: ParentProps<EngineProviderProps>) {
  // Another project means another page.
  const projectId = props.projectId;
  clearProjectCaches();
  const engine = createEngine(projectId);
  const sizes = new ResizeObserver(() => engine.resize());
  let closed = false;

  async function open(): Promise<void> {
    // Whoever goes back at once leaves the page before it stands in the window.
    while (!document.getElementById(ENGINE_CANVAS_ID)) {
      await painted();
      if (closed) return;
    }
    const canvas = document.getElementById(ENGINE_CANVAS_ID) as HTMLCanvasElement;
    if (canvas.parentElement) sizes.observe(canvas.parentElement);
    await painted();
    if (closed) return;
    try {
      await timeOpenStep("engine boot", () => engine.init(canvas));
    } catch (error) {
      console.error(`[velk/open] project ${projectId} failed to open`, error);
      props.onFailed?.(error);
      throw error;
    }
    if (closed) return;
    registerLiveEngine(engine);
    markProjectReady(projectId);
    props.onOpened?.(engine);
  }

  onMount(() => void open());
  onCleanup(() => {
    closed = true;
    clearProjectReady(projectId);
    unregisterLiveEngine(engine);
    if (engine.initialized) props.onClosing?.(engine);
    sizes.disconnect();
    engine.dispose();
    clearProjectCaches();
  });
  return <EngineContext.Provider value={engine}>{props.children}</EngineContext.Provider>;
}
