import type { CaptionStatus, SceneCaptions } from "@canvas/speech";
import { reparentInPlace } from "@document/clips";
import { deleteLayers } from "@document/commands";
import { useLiveValue } from "@document/live";
import {
  detachComponent,
  type EditorWorld,
  hasComponent,
  isLive,
  noneOf,
  queryEntities,
  sceneAround,
  setComponent,
} from "@document/world/core";
import { openFilePicker } from "@ground/desktop";
import { notices } from "@ground/page";
import {
  addAssetLayer,
  createAssetLayer,
  importMediaFiles,
  placeAssetsAsLayers,
} from "@picture/media/import";
import { sceneHasAudio } from "@picture/media/shown";
import { knowServiceStatus } from "@service/session";
import { canTranscribe } from "@service/studio";
import { useEngine } from "@ui/controls";
import { Dialog, DialogContent, DialogTitle, Spinner } from "@ui/kit";
import { createEffect, createSignal } from "solid-js";
import { tellFailure } from "./failure";

const STATUS_TEXTS: Record<CaptionStatus, string> = {
  encoding: "Encoding audio…",
  uploading: "Uploading audio…",
  transcribing: "Transcribing audio…",
};

/** The selected scenes, and those in which something selected is heard: whoever drops a talk has it selected. */
function scenesToCaption(world: EditorWorld): number[] {
  const { Deleted, Scene, Selected } = world.components;
  const scenes = new Set<number>();
  for (const eid of queryEntities(world, [Selected, noneOf(Deleted)])) {
    const scene = hasComponent(world, eid, Scene) ? eid : sceneAround(world, eid);
    if (scene !== null && sceneHasAudio(world, eid)) scenes.add(scene);
  }
  return [...scenes];
}

/** Has the person choose the file in which somebody wrote down what is said in the selected scenes. */
async function addFromFile(world: EditorWorld): Promise<void> {
  const scenes = scenesToCaption(world);
  const files = await openFilePicker(".srt,.vtt", false);
  const assets = await importMediaFiles(world, files, { failure: "Couldn’t add captions" });
  const [words] = assets.filter(({ type }) => type === "TRANSCRIPT");
  if (words) {
    for (const scene of scenes)
      if (isLive(world, scene)) await placeAssetsAsLayers(world, [words], null, scene);
  } else if (assets.length) notices.info("No captions were added", "They come from an SRT or VTT file.");
}

/**
 * Says what is heard in a scene now. Captions made before, which would go on with words that were cut or moved since, get
 * the new words and keep their look.
 */
function showCaptions(world: EditorWorld, scene: number, { asset, span }: SceneCaptions): void {
  const { AssetId, Caption, Computed, Delay, Deleted, Hidden, PlaybackRate, Trim } = world.components;
  const [kept, ...others] = [...queryEntities(world, [Caption, noneOf(Deleted, Hidden)])]
    .filter((eid) => sceneAround(world, eid) === scene && !!world.assets.get(AssetId[eid])?.generationKey)
    .sort((one, other) => Computed.start[one] - Computed.start[other]);
  if (kept === undefined) {
    addAssetLayer(world, createAssetLayer(world, asset, span), scene);
    return;
  }
  reparentInPlace(world, kept, scene);
  detachComponent(world, kept, PlaybackRate);
  setComponent(world, kept, AssetId, asset.id);
  setComponent(world, kept, Delay, 0);
  const [start, end] = [span.start, span.end].map((seconds) => Math.round(seconds * world.frameRate));
  setComponent(world, kept, Trim, { start, end });
  deleteLayers(world, others);
}

/** Captions of what is said in the selected scenes. */
export function useAutoCaptions() {
  const { world } = useEngine();
  const [status, setStatus] = createSignal<CaptionStatus | null>(null);
  const hasTalk = useLiveValue(() => scenesToCaption(world).length > 0, false);
  createEffect(() => hasTalk() && void knowServiceStatus());

  async function generate(scene: number): Promise<void> {
    try {
      const { generateSceneCaptions } = await import("@canvas/speech");
      const captions = await generateSceneCaptions(world, scene, setStatus);
      await world.history.whenFree();
      if (!isLive(world, scene)) return;
      world.history.transaction("Add captions", () => showCaptions(world, scene, captions));
    } catch (error) {
      console.error("Auto-captions failed:", error);
      tellFailure("Couldn’t generate captions", error);
    } finally {
      setStatus(null);
    }
  }
  return {
    /** Whether there is something to write down, and the service has said whether somebody can. */
    isOffered: () => hasTalk() && canTranscribe() !== null,
    /** Without anybody who listens, captions come from files. */
    isAutomatic: () => canTranscribe() === true,
    status,
    async generateAll(): Promise<void> {
      if (canTranscribe()) for (const scene of scenesToCaption(world)) await generate(scene);
      else await addFromFile(world);
    },
  };
}

/** Says how far the captions are. It goes by itself. */
export const CaptionsDialog = (props: { status: CaptionStatus | null }) => (
  <Dialog open={props.status !== null}>
    <DialogContent showCloseButton={false} class="max-w-72">
      <DialogTitle>Auto-Captions</DialogTitle>
      <p role="status" class="flex items-center gap-1">
        <Spinner />
        {props.status && STATUS_TEXTS[props.status]}
      </p>
    </DialogContent>
  </Dialog>
);
