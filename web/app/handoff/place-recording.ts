/*
 * Takes a recorded film, and the camera film that may come with it, into the open project and lays
 * it out there. The films are imported first and marked with a shared id and the take they belong
 * to; only then does the placing begin, in steps that share one `own` object over the history.
 * With a look the film goes into a template frame, is dressed and gets its camera bubble; without
 * one it goes into the target scene. The check of the destination runs after the import and again
 * once the history is free, and stops the work by throwing.
 */
import { scanMediaInUse } from "@canvas/edit/media-uses";
import { settleEdits } from "@canvas/gestures";
import type { EditorEngine } from "@canvas/run";
import type { AssetRecord } from "@document/sources";
import { createOwnSteps, type EditorWorld } from "@document/world/core";
import { applyRecordingLook, presetForNewRecordings } from "@editor/templates/recording/looks";
import { DESTINATION_CHANGED, type HandedOffCamera, type HandedOffRecording } from "@ground/page";
import {
  importMediaAsset,
  removeMediaAssets,
  updateAssetRecords,
  whileImporting,
} from "@picture/media/import";
import { FAMILIES } from "@templates/families/index";
import { mountTemplatePreset } from "@templates/programs";
import { addCameraBubbleLayer } from "@templates/programs/camera";
import { loadFamily } from "@templates/programs/settings";
import { getTemplateDrawingSurface } from "@templates/programs/surfaces";
import { placeInTargetScene, refuseInReadOnly } from "./place-image";

const SCREEN_RECORDING_FAMILY = "screenrec01";
const NOT_ADDED = "Could not add the recording to the project";

async function importRecordingCamera(
  world: EditorWorld,
  camera: HandedOffCamera,
  title: string,
): Promise<AssetRecord | null> {
  // Null comes back both when the import throws and when the file turns out to be no video. The
  // caller then goes on with the screen alone.
  try {
    const asset = await importMediaAsset(world, camera.file, { name: `${title} camera` });
    if (asset.type === "VIDEO") return asset;
  } catch {
    // Said below.
  }
  console.warn("[velk] The recording's camera could not be added; placing the recording without it.");
  return null;
}

/** Gives a new recording the look that the person chose for all of them. */
async function dressRecording(world: EditorWorld, frame: number): Promise<void> {
  const look = presetForNewRecordings();
  if (!look) return;
  // The frame stands already by now, so a failure here is only logged and the camera can still be
  // added after it.
  try {
    await applyRecordingLook(world, frame, look);
  } catch (error) {
    console.warn("[velk] a recording is shown without the look for new ones", error);
  }
}

/**
 * Puts a recording into the project, in one undo step unless somebody works on meanwhile: with a look as a screen recording in a frame of its own, whose
 * frame, pointer and zooms can still be changed; else as a plain film. Answers whether its camera is missing. Whoever
 * calls saves the project afterwards, and again when that fails: the recording must not be placed twice.
 */
export const placeHandedOffRecording = (
  { camera: view, world }: EditorEngine,
  { id: take, file, title, look, camera }: HandedOffRecording,
  isStillValid: () => boolean = () => true,
): Promise<{ cameraLeftOut: boolean }> =>
  whileImporting(async () => {
    const checkDestination = () => {
      if (!isStillValid()) throw new Error(DESTINATION_CHANGED);
    };
    refuseInReadOnly();
    // Looked up before the import, so that these are the films of an earlier attempt at the same
    // take.
    const earlier = [...world.assets.values()].filter(({ velkRecording }) => velkRecording?.take === take);
    const asset = await importMediaAsset(world, file, { name: title });
    checkDestination();
    if (asset.type !== "VIDEO") throw new Error(NOT_ADDED);
    // Without a look there is no frame to hold a camera, so its film isn't imported and the answer
    // reports it as left out.
    const person = look && camera ? await importRecordingCamera(world, camera, title) : null;
    // One id ties the screen and the camera of this placing together; `take` is what a later
    // attempt finds them by.
    const id = crypto.randomUUID();
    await updateAssetRecords(world, [
      { id: asset.id, velkRecording: { id, part: "screen", take } },
      ...(person ? [{ id: person.id, velkRecording: { id, part: "camera" as const, take } }] : []),
    ]);
    settleEdits(world);
    await world.history.whenFree();
    checkDestination();

    const own = createOwnSteps(world.history);
    // The application ended when only the films had come.
    const inUse = earlier.length ? await scanMediaInUse(world) : new Map();
    // Films of an earlier attempt go only if nothing in the project uses them. The two ids are
    // spared in case the import answered with an asset that was there before.
    const leftOver = earlier.filter(({ id }) => id !== asset.id && id !== person?.id && !inUse.has(id));
    if (leftOver.length)
      await own.during("Remove media", () => removeMediaAssets(world, ...leftOver.map(({ id }) => id)));
    if (look) {
      const family = FAMILIES.get(SCREEN_RECORDING_FAMILY)!;
      const [preset] = (await loadFamily(family)).presets;
      // Where both name a value, the one from the look wins.
      const params = { ...preset!.params, ...look.params };
      const options = { images: [asset.id], size: look.frame };
      const frame = await own.during("Place template", () =>
        mountTemplatePreset(world, family, { ...preset!, name: title, params }, options),
      );
      await own.during("Apply preset", () => dressRecording(world, frame));
      if (person && camera) {
        const surface = getTemplateDrawingSurface(world, frame);
        const start = surface === null ? 0 : (world.components.Delay[surface] ?? 0);
        // Milliseconds become frames here: with a start of 10, a delay of 500 ms and 30 frames a
        // second, the bubble begins at 10 + 0.5 × 30 = 25.
        const delay = start + (camera.delayMs / 1000) * world.frameRate;
        await own.during("Add recording camera", async () => {
          await world.history.whenFree();
          world.history.transaction("Add recording camera", () =>
            addCameraBubbleLayer(world, frame, person.id, { delay, corner: camera.corner }),
          );
        });
      }
      view.fitToActiveScene();
    } else {
      await own.during("Place asset", async () => placeInTargetScene(world, asset));
      view.fitToActiveScene();
    }
    return { cameraLeftOut: camera !== null && person === null };
  });
