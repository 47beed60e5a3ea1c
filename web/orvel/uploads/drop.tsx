import { Icon } from "@ui/icons";
import { Portal } from "solid-js/web";

/** How long the veil stays after the last word of the browser. */
export const FILE_DROP_TIMING = { feedbackMs: 160 } as const;

export const hasDraggedFiles = (data: DataTransfer | null | undefined): boolean =>
  !!data?.types.includes("Files");
export const draggedFiles = (data: DataTransfer | null | undefined): File[] =>
  hasDraggedFiles(data) ? [...data!.files] : [];

interface Timers {
  setTimeout(act: () => void, delayMs: number): unknown;
  clearTimeout(timer: unknown): void;
}

/** Takes files that are dragged onto an element, and leaves everything else that is dragged alone. */
export function createFileDropTarget(
  element: HTMLElement | Window,
  {
    enabled,
    onFeedback,
    onDrop,
    timers = {
      setTimeout: (act, delayMs) => setTimeout(act, delayMs),
      clearTimeout: (timer) => clearTimeout(timer as number),
    },
  }: {
    enabled(): boolean;
    onFeedback(isShown: boolean): void;
    onDrop(files: File[]): void;
    timers?: Timers;
  },
) {
  let isShown = false;
  let timer: unknown;
  /** Browsers call a picture of the page that is dragged a file, too. */
  let isOwnDrag = false;
  const show = (next: boolean) => {
    if (next === isShown) return;
    isShown = next;
    onFeedback(next);
  };
  const end = () => {
    timers.clearTimeout(timer);
    show(false);
  };
  const takes = (event: DragEvent) => enabled() && !isOwnDrag && hasDraggedFiles(event.dataTransfer);
  const over = (event: DragEvent) => {
    if (!takes(event)) return;
    event.preventDefault();
    if (event.type === "dragover") event.dataTransfer!.dropEffect = "copy";
    timers.clearTimeout(timer);
    show(true);
    timer = timers.setTimeout(end, FILE_DROP_TIMING.feedbackMs);
  };
  const leave = (event: DragEvent) => {
    // The pointer has left the window.
    if (enabled() && !event.relatedTarget) end();
  };
  const drop = (event: DragEvent) => {
    if (!enabled() || isOwnDrag || event.defaultPrevented) return;
    const files = draggedFiles(event.dataTransfer);
    if (files.length === 0) return;
    event.preventDefault();
    end();
    onDrop(files);
  };
  const start = () => {
    isOwnDrag = true;
  };
  const finish = () => {
    isOwnDrag = false;
  };
  const listeners = Object.entries({
    ...{ dragenter: over, dragover: over, dragleave: leave, drop, dragstart: start, dragend: finish },
    // What is dragged may be gone before the drag ends. Until then the pointer tells nothing.
    pointermove: finish,
  });
  for (const [name, listener] of listeners) element.addEventListener(name, listener as EventListener);
  return {
    active: () => isShown,
    stop(): void {
      for (const [name, listener] of listeners) element.removeEventListener(name, listener as EventListener);
      end();
    },
  };
}

/** Lies over the page while files are dragged over it. */
export function PageFileDropOverlay() {
  return (
    <Portal>
      <div
        aria-hidden="true"
        class="orvel page-file-drop-overlay pointer-events-none fixed inset-0 z-60 grid animate-appear place-items-center bg-black/50 backdrop-blur-sm [animation-duration:180ms]"
      >
        <div class="page-file-drop-target grid size-21 place-items-center rounded-[20px] border border-border bg-background text-foreground shadow-panel">
          <Icon name="upload" class="size-[30px] p-0" />
        </div>
      </div>
    </Portal>
  );
}
