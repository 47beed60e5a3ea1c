/*
 * Registers on import the strips below the timeline rows, one for a recording and one for what a
 * device shows. registerStrip passes the same read function to the overlay, its space and its
 * label, so they come and go together. One more overlay draws nothing and only fits the timeline
 * when a film arrives.
 */
import { useLiveValue } from "@document/live";
import type { EditorWorld } from "@document/world/core";
import { onDemand, useEngine } from "@ui/controls";
import { Icon, type IconName } from "@ui/icons";
import { type Component, createEffect, Show } from "solid-js";
import { useTimeline } from "../controller-of";
import { registerTimelineLabel, registerTimelineOverlay } from "../overlays";
import { contentOnTimeline, type ScreenContent } from "./film-on-screen";
import { recordingOnTimeline } from "./recording";
import { STRIP } from "./size";

/**
 * Imported dynamically, so this module can register the strips without loading their code up
 * front.
 */
const RecordingStrip = onDemand(async () => (await import("./recording-strip")).RecordingStrip);
const ScreenVideoStrip = onDemand(async () => (await import("./screen-strip")).ScreenVideoStrip);

/** Shows something below the rows for as long as there is what `read` finds. */
function registerStrip<T extends object>(
  read: (world: EditorWorld) => T | null,
  Strip: Component,
  describe: (content: T) => { icon: IconName; name: string },
): void {
  // Seeded with a direct read, so that the first render already has the content.
  const useContent = () => useLiveValue(read, read(useEngine().world));
  registerTimelineOverlay(
    () => {
      const content = useContent();
      return (
        <Show when={content() !== null}>
          <Strip />
        </Show>
      );
    },
    (world) => (read(world) ? STRIP.space : 0),
  );
  // The child gets an accessor, so new content changes the icon and name while the row itself
  // stays.
  registerTimelineLabel(() => {
    const content = useContent();
    return (
      <Show when={content()}>
        {(shown) => (
          <div class="flex items-center pl-6 text-muted-foreground" style={{ height: `${STRIP.height}px` }}>
            <Icon name={describe(shown()).icon} />
            <span class="truncate">{describe(shown()).name}</span>
          </div>
        )}
      </Show>
    );
  });
}

const ICONS: Record<ScreenContent["kind"], IconName> = {
  video: "video-small",
  image: "image-small",
  scene: "scene-frame-small",
};
registerStrip(recordingOnTimeline, RecordingStrip, ({ asset }) => ({
  icon: "video-small",
  name: asset.name,
}));
registerStrip(contentOnTimeline, ScreenVideoStrip, ({ kind, name }) => ({ icon: ICONS[kind], name }));

/** When a recording's film has just come in, seconds have turned into minutes. */
registerTimelineOverlay(() => {
  const timeline = useTimeline();
  const { world } = useEngine();
  const film = useLiveValue((current) => recordingOnTimeline(current)?.asset.id, undefined);
  const scene = useLiveValue((current) => current.selection.scene, world.selection.scene);
  // The returned value comes back as before on the next run. A new film id fits the timeline only
  // if the scene stayed the same; selecting another scene just sets a new basis. On the first run
  // before is undefined, which equals neither an id nor null, so nothing is fitted.
  createEffect((before: { scene: number | null; film?: string } | undefined) => {
    const now = { scene: scene(), film: film() };
    if (now.scene === before?.scene && now.film && now.film !== before.film) timeline.fit();
    return now;
  });
  return null;
});
