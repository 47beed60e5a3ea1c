import type { AssetRecord } from "@engine/media/source";
import { MediaTile } from "@library/tiles";
import { PreviewPlaybackBar } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, cn, Dialog, DialogContent, DialogTitle } from "@ui/kit";
import { createEffect, Match, on, Show, Switch } from "solid-js";
import { createFilePlayer } from "../file-player";
import { placeActionLabel } from "../place";
import { useMediaPanel } from "./state";

const ARROWS: Record<string, { sign: 1 | -1; by: "row" | "item" }> = {
  ArrowLeft: { sign: -1, by: "item" },
  ArrowRight: { sign: 1, by: "item" },
  ArrowUp: { sign: -1, by: "row" },
  ArrowDown: { sign: 1, by: "row" },
};

/** One file, large, with the way to its neighbours. */
export function MediaSpotlight(props: {
  asset: AssetRecord;
  /** The place in the panel's order, from 1, and the length of that order. */
  index: number;
  count: number;
  onClose: () => void;
  onStep: (by: "row" | "item", sign: 1 | -1) => void;
}) {
  const panel = useMediaPanel();
  let content!: HTMLDivElement;
  // The keys belong to the whole, whatever was pressed in it.
  const keepFocus = () => void (document.activeElement !== content && content.focus({ preventScroll: true }));
  createEffect(
    on(
      () => props.asset.id,
      () => setTimeout(keepFocus),
      { defer: true },
    ),
  );

  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()} preventScroll={false}>
      <DialogContent
        ref={(element: HTMLDivElement) => {
          content = element;
        }}
        tabIndex={-1}
        showCloseButton={false}
        class="h-[min(88vh,920px)] w-[min(92vw,1320px)] max-w-none gap-0 overflow-hidden p-0"
        onOpenAutoFocus={(event) => {
          event.preventDefault();
          content.focus({ preventScroll: true });
        }}
        onPointerUp={() => setTimeout(keepFocus)}
        on:keydown={(event: KeyboardEvent) => {
          event.preventDefault();
          event.stopPropagation();
          const arrow = ARROWS[event.key];
          if (arrow) props.onStep(arrow.by, arrow.sign);
          else if (event.key === " " || event.key === "Escape") props.onClose();
        }}
      >
        <div class="relative flex min-h-0 flex-1 flex-col bg-canvas">
          <Show when={props.asset.id} keyed>
            <SpotlightStage asset={props.asset} />
          </Show>
          <StageButton
            icon="chevron-left"
            label="Previous"
            class="top-1/2 left-3 -translate-y-1/2"
            disabled={props.index <= 1}
            onClick={() => props.onStep("item", -1)}
          />
          <StageButton
            icon="chevron-right"
            label="Next"
            class="top-1/2 right-3 -translate-y-1/2"
            disabled={props.index >= props.count}
            onClick={() => props.onStep("item", 1)}
          />
          <StageButton icon="close-remove" label="Close" class="top-3 right-3" onClick={props.onClose} />
        </div>
        <footer class="flex h-11 shrink-0 items-center gap-2 border-t pr-2 pl-4">
          <DialogTitle class="min-w-0 flex-1 truncate">{props.asset.name}</DialogTitle>
          <Button
            tabIndex={-1}
            onClick={() => {
              panel.place(props.asset);
              props.onClose();
            }}
          >
            {placeActionLabel(panel.world)}
          </Button>
        </footer>
      </DialogContent>
    </Dialog>
  );
}

function StageButton(props: {
  icon: "chevron-left" | "chevron-right" | "close-remove";
  label: string;
  class: string;
  disabled?: boolean;
  onClick: () => void;
}) {
  return (
    <Button
      variant="secondary"
      size="icon-square"
      tabIndex={-1}
      aria-label={props.label}
      disabled={props.disabled}
      class={cn("absolute z-10 disabled:invisible", props.class)}
      onClick={() => props.onClick()}
    >
      <Icon name={props.icon} />
    </Button>
  );
}

function SpotlightStage(props: { asset: AssetRecord }) {
  const panel = useMediaPanel();
  const file = createFilePlayer(panel.world, () => props.asset);
  const playback = { ...file.handlers, autoplay: true, preload: "auto" as const };

  return (
    <>
      {/* Buttons lie beside the picture: people judge its edges here, too. */}
      <div class="relative mx-14 my-4 min-h-0 flex-1">
        <Show when={file.address()}>
          {(src) => (
            <Switch
              fallback={
                <p class="absolute inset-0 grid place-items-center text-muted-foreground">
                  No preview for this file
                </p>
              }
            >
              <Match when={props.asset.type === "VIDEO"}>
                <video
                  {...playback}
                  src={src()}
                  playsinline
                  class="absolute inset-0 size-full object-contain"
                />
              </Match>
              <Match when={props.asset.type === "IMAGE"}>
                <img src={src()} alt={props.asset.name} class="absolute inset-0 size-full object-contain" />
              </Match>
              <Match when={props.asset.type === "AUDIO"}>
                {/* biome-ignore lint/a11y/noStaticElementInteractions: the bar below winds with the keyboard */}
                {/* biome-ignore lint/a11y/useKeyWithClickEvents: the bar below winds with the keyboard */}
                <div
                  class="absolute inset-x-0 top-1/2 h-40 -translate-y-1/2"
                  onClick={(event) => {
                    const band = event.currentTarget.getBoundingClientRect();
                    if (band.width && file.duration())
                      file.seek(((event.clientX - band.left) / band.width) * file.duration());
                  }}
                >
                  <MediaTile asset={props.asset} class="rounded-lg" />
                  <i
                    class="absolute inset-y-0 w-px bg-foreground"
                    style={{ left: `${file.duration() ? (file.time() / file.duration()) * 100 : 0}%` }}
                  />
                </div>
                <audio {...playback} src={src()} />
              </Match>
            </Switch>
          )}
        </Show>
      </div>
      <Show when={props.asset.type === "VIDEO" || props.asset.type === "AUDIO"}>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a press here leaves the focus where it is */}
        <div class="shrink-0 bg-background px-4" onMouseDown={(event) => event.preventDefault()}>
          <PreviewPlaybackBar
            paused={!file.isPlaying()}
            time={file.time()}
            duration={file.duration()}
            onToggle={file.toggle}
            onSeek={file.seek}
          />
        </div>
      </Show>
    </>
  );
}
