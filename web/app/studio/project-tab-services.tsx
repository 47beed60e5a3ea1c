import { stopPlayback } from "@document/clips";
import { useExport } from "@export/controller";
import { bindTabProjectTitle, desktopTabsState } from "@ground/page";
import { useEngine } from "@ui/controls";
import { createEffect, onCleanup } from "solid-js";
import { receiveMedia } from "../handoff/receive-media";
import { useProjectName } from "./project-name";

/**
 * What an open project does as one tab of several: it names the tab, takes media from other tabs, and rests while another
 * one is shown.
 */
export function ProjectTabServices() {
  const engine = useEngine();
  const { world } = engine;
  const { exporting } = useExport();
  let isClosed = false;
  onCleanup(() => {
    isClosed = true;
  });
  bindTabProjectTitle(useProjectName(world.projectId));
  receiveMedia();

  const isActive = () => desktopTabsState()?.activeId === desktopTabsState()?.ownId;
  function followActivation() {
    // An export goes on in a hidden tab.
    if (isClosed || exporting()) return;
    if (isActive()) {
      if (!engine.running) world.timestamp.now = performance.now();
      engine.start();
      return;
    }
    stopPlayback(world);
    world.keys.clear();
    engine.stop();
    void world.audio.suspend();
  }
  createEffect(() => {
    if (!engine.initialized || !desktopTabsState() || exporting()) return;
    void isActive();
    // A burst of changes settles first.
    queueMicrotask(followActivation);
  });
  return null;
}
