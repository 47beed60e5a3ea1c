import type { CaptionStatus } from "@engine/captions/speech";
import { knowServiceStatus } from "@engine/cloud";
import { canTranscribe } from "@engine/cloud/studio";
import { useLiveValue } from "@engine/live";
import { addAssetLayer, createAssetLayer } from "@engine/media/import/insert";
import { notices } from "@engine/page";
import { sceneHasAudio } from "@engine/render/media";
import { type EditorWorld, isLive, noneOf, queryEntities } from "@engine/world/core";
import { useEngine } from "@ui/controls";
import { Dialog, DialogContent, DialogTitle, Spinner } from "@ui/kit";
import { createEffect, createMemo, createSignal } from "solid-js";

const STATUS_TEXTS: Record<CaptionStatus, string> = {
  encoding: "Encoding audio…",
  uploading: "Uploading audio…",
  transcribing: "Transcribing audio…",
};

const selectedScenes = (world: EditorWorld): readonly number[] => {
  const { Deleted, Scene, Selected } = world.components;
  return queryEntities(world, [Selected, Scene, noneOf(Deleted)]);
};

/** Captions of what is said in the selected scenes. */
export function useAutoCaptions() {
  const { world } = useEngine();
  const [status, setStatus] = createSignal<CaptionStatus | null>(null);
  const selected = useLiveValue(() => selectedScenes(world).join(), "");
  const hasTalk = createMemo(
    () => selected() !== "" && selectedScenes(world).some((one) => sceneHasAudio(world, one)),
  );
  createEffect(() => hasTalk() && void knowServiceStatus());

  async function generate(scene: number): Promise<void> {
    try {
      const { generateSceneCaptions } = await import("@engine/captions/speech");
      const { asset, span } = await generateSceneCaptions(world, scene, setStatus);
      await world.history.whenFree();
      if (!isLive(world, scene)) return;
      world.history.transaction("Add captions", () =>
        addAssetLayer(world, createAssetLayer(world, asset, span), scene),
      );
    } catch (error) {
      console.error("Auto-captions failed:", error);
      notices.error("Couldn’t generate captions", notices.explain(error));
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
      if (!canTranscribe()) {
        notices.info("Captions come from a file", "Drop an SRT or VTT file onto the scene.");
        return;
      }
      for (const scene of selectedScenes(world)) await generate(scene);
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
