import { timeLeftText } from "@export/offline";
import { exportFormatLabel } from "@export/settings";
import { formatDimensions, formatFrameRate } from "@ground/basics";
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogTitle,
  focusPanel,
  ProgressBar,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, onCleanup, onMount, Show } from "solid-js";
import type { BatchPlace } from "./export-to-target";
import type { ExportProgressState } from "./run-export";

const PREVIEW_HEIGHT = 300;
const PREVIEW_WIDTH = 400;

/** Covers the editor while an export runs. Only its own button ends the export. */
export function ExportProgressDialog(props: {
  open: boolean;
  state: ExportProgressState | null;
  batch: BatchPlace | null;
  onCancel: () => void;
}) {
  const ignore = (event: Event) => event.preventDefault();
  // Between the films of a batch, and while the dialog leaves, the last one stays on view.
  const state = createMemo<ExportProgressState | null>(
    (last) => props.state ?? (last && { ...last, preview: null }),
    null,
  );
  return (
    <Dialog open={props.open} onOpenChange={(open) => !open && props.onCancel()} preventScroll={false}>
      <DialogContent
        showCloseButton={false}
        class="w-100 gap-0 p-0"
        onOpenAutoFocus={focusPanel}
        onEscapeKeyDown={ignore}
        onPointerDownOutside={ignore}
        onInteractOutside={ignore}
      >
        <header class="flex h-14 shrink-0 items-center pr-2 pl-3">
          <div class="min-w-0 flex-1">
            <DialogTitle class="font-semibold text-sm">
              {props.batch
                ? `Exporting ${Math.max(1, props.batch.index)} of ${props.batch.total}`
                : "Exporting"}
            </DialogTitle>
            <DialogDescription class="truncate font-figures text-xs">{describe(state())}</DialogDescription>
          </div>
          <Button
            variant="secondary"
            aria-label="Cancel export"
            class="mr-1"
            disabled={state()?.isCanceled}
            onClick={() => props.onCancel()}
          >
            Cancel
          </Button>
        </header>
        <Preview state={state()} />
        <Progress state={state()} />
      </DialogContent>
    </Dialog>
  );
}

function describe(state: ExportProgressState | null): string {
  if (!state) return "";
  const { sceneName, config, width, height } = state;
  const lines = config.video?.resolution ?? 1080;
  const w = width ?? Math.round((lines * 16) / 9 / 2) * 2;
  return [
    sceneName,
    formatDimensions(w, height ?? lines),
    formatFrameRate(config.video?.fps ?? 30),
    exportFormatLabel(config),
  ].join(" | ");
}

function Progress(props: { state: ExportProgressState | null }) {
  const percent = () => Math.min(100, Math.max(0, props.state?.progress ?? 0));
  const note = () => {
    const { phase, remainingMs, framesDone = 0, isCanceled } = props.state ?? {};
    if (isCanceled) return "Canceling…";
    if (phase === "finalizing") return "Finalizing file…";
    return remainingMs === undefined ? "" : timeLeftText(remainingMs, framesDone);
  };
  return (
    <div class="flex flex-col gap-2 p-3">
      <div class="flex font-figures">
        <span class="flex-1">Encoding {percent()}%</span>
        <span class="text-muted-foreground">{note()}</span>
      </div>
      <ProgressBar label="Progress of the export" value={percent() / 100} />
    </div>
  );
}

function Preview(props: { state: ExportProgressState | null }) {
  const [boxWidth, setBoxWidth] = createSignal(PREVIEW_WIDTH);
  let box!: HTMLDivElement;
  onMount(() => {
    const observer = new ResizeObserver(([entry]) => setBoxWidth(entry!.contentRect.width || PREVIEW_WIDTH));
    observer.observe(box);
    onCleanup(() => observer.disconnect());
  });
  const size = () => {
    const { width = 16, height = 9 } = props.state ?? {};
    const aspect = width / height;
    const shown = Math.min(boxWidth(), PREVIEW_HEIGHT * aspect);
    const side = (length: number) => Math.max(2, Math.round(length));
    return { width: side(shown), height: side(shown / aspect) };
  };
  return (
    <div ref={box} class="flex w-full justify-center bg-canvas">
      <Show when={props.state}>{(state) => <PreviewCanvas state={state()} size={size()} />}</Show>
    </div>
  );
}

function PreviewCanvas(props: { state: ExportProgressState; size: { width: number; height: number } }) {
  let canvas!: HTMLCanvasElement;
  const density = () => Math.min(3, Math.max(1, devicePixelRatio));
  createEffect(() => {
    // Another size clears the canvas.
    void props.size;
    try {
      drawPreview(canvas, props.state.preview);
    } catch {
      // A picture less; the export itself tells of its failures.
    }
  });
  return (
    <canvas
      ref={canvas}
      role="img"
      aria-label="The frame being encoded"
      width={Math.round(props.size.width * density())}
      height={Math.round(props.size.height * density())}
      style={{ width: `${props.size.width}px`, height: `${props.size.height}px` }}
    />
  );
}

/**
 * Halves the picture until it is near its size: shrinking at once would make it grainy. Each step only averages
 * neighbours: asked for more, the browser would keep smaller copies of every picture for a while.
 */
function drawPreview(canvas: HTMLCanvasElement, preview: CanvasImageSource | null): void {
  if (!preview) return;
  let image = preview as CanvasImageSource & { width: number; height: number };
  const halves: OffscreenCanvas[] = [];
  while (image.width / 2 >= canvas.width && image.height / 2 >= canvas.height) {
    const half = new OffscreenCanvas(Math.round(image.width / 2), Math.round(image.height / 2));
    half.getContext("2d")!.drawImage(image, 0, 0, half.width, half.height);
    halves.push(half);
    image = half;
  }
  const context = canvas.getContext("2d")!;
  context.clearRect(0, 0, canvas.width, canvas.height);
  context.drawImage(image, 0, 0, canvas.width, canvas.height);
  // Else they would stay in memory until the browser next cleans up.
  for (const half of halves) half.width = half.height = 0;
}
