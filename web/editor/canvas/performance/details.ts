import { collectMemoryReports, formatMemoryReport } from "@document/live";
import {
  type SampledProfile,
  summarizeProfileHotspots,
  velkPerfEnable,
  velkPerfFormat,
  velkPerfHot,
  velkPerfLongTask,
  velkPerfSnapshot,
} from "@document/loop";

const REFRESH_MS = 250;
const PROFILE_MS = 2000;

/** The browser's own sampling profiler, where the page may use it. */
declare class Profiler {
  constructor(options: { sampleInterval: number; maxBufferSize: number });
  stop(): Promise<SampledProfile>;
}

/** Reports to the statistics what held the page up. Not every browser tells. */
function watchLongTasks(): () => void {
  try {
    const observer = new PerformanceObserver((list) => {
      for (const { startTime, duration } of list.getEntries())
        velkPerfLongTask(duration, startTime + duration);
    });
    observer.observe({ type: "longtask", buffered: false });
    return () => observer.disconnect();
  } catch {
    return () => {};
  }
}

/**
 * Takes one profile after the other, until told to stop; the last one still ends by itself. Only a page that is being
 * developed has names to show, and is allowed to.
 */
function profileFunctions(): () => void {
  let isOver = false;
  let timer = 0;
  async function profile() {
    if (isOver || !import.meta.env.DEV || typeof Profiler === "undefined") return;
    try {
      const profiler = new Profiler({ sampleInterval: 5, maxBufferSize: 1000 });
      await new Promise((resolve) => {
        timer = window.setTimeout(resolve, PROFILE_MS);
      });
      velkPerfHot(summarizeProfileHotspots(await profiler.stop()));
    } catch {
      // The server of the pages may not allow it.
      return;
    }
    void profile();
  }
  void profile();
  return () => {
    isOver = true;
    clearTimeout(timer);
  };
}

/** Fills an element with the statistics of the frames. They are kept only until the returned function is called. */
export function showDetails(text: HTMLElement): () => void {
  velkPerfEnable(true);
  const ends = [watchLongTasks(), profileFunctions()];
  const refresh = () => {
    const lines = [...velkPerfFormat(velkPerfSnapshot()), ...formatMemoryReport(collectMemoryReports())];
    text.textContent = lines.join("\n");
  };
  refresh();
  const timer = setInterval(refresh, REFRESH_MS);
  return () => {
    clearInterval(timer);
    for (const end of ends) end();
    velkPerfEnable(false);
  };
}
