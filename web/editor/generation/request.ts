/*
 * Holds the settings that the composer edits and joins them with the pictures that go along. The
 * signal keeps what was chosen, and selected layers add their pictures, read live from the world;
 * references() and frame() give both together. Some changes are plain patches, others rebuild the
 * settings for another mode or model. At sending, complete() reads the joined view and leaves out
 * pictures that the model doesn't take.
 */
import {
  defaultGenerationSettings,
  type GenerationMode,
  type GenerationSettings,
  REFUSED,
} from "@ai/generation";
import { useLiveValue } from "@document/live";
import type { EditorWorld } from "@document/world/core";
import { knowServiceStatus } from "@service/session";
import {
  findGenerationModel,
  imageModels,
  isDrawnByVelk,
  takesEndFrame,
  takesReferenceImages,
  takesStartFrame,
  videoModels,
} from "@service/studio";
import { createEffect, createSignal, on } from "solid-js";
import { rememberPrompt, unsentPrompt } from "./history";
import { type Patch, withModel } from "./mode-settings";
import { promptInputConfig } from "./prompt-input";
import { deselectPicture, framesOf, pickPictures, referencesOf, withPictures } from "./references";

export type PromptRequest = ReturnType<typeof createPromptRequest>;
export type FrameField = "startFrameImageId" | "endFrameImageId";

/** What somebody was writing stays: as it is where nothing else is asked for, else among the recent prompts. */
function withWords(asked: GenerationSettings, written: string): GenerationSettings {
  if (!asked.prompt) return { ...asked, prompt: written };
  // With "a cat" asked for and "a dog" written, the field shows "a cat" and "a dog" goes to the
  // recent prompts.
  if (written.trim() && written !== asked.prompt) rememberPrompt(written);
  return asked;
}

/** What the composer asks for: words, settings, and the pictures that go along. */
export function createPromptRequest(world: EditorWorld) {
  // These values serve only at the start; a config given later comes through the effect below.
  const [settings, setSettings] = createSignal<GenerationSettings>(
    withWords(promptInputConfig() ?? defaultGenerationSettings("IMAGE"), unsentPrompt()),
  );
  // "Reuse" and "Make video" also stand beside the open composer.
  createEffect(
    on(promptInputConfig, (config) => config && setSettings((now) => withWords(config, now.prompt)), {
      defer: true,
    }),
  );
  const set = (patch: Patch) => setSettings((now) => ({ ...now, ...patch }) as GenerationSettings);

  const model = () => findGenerationModel(settings().model);
  void knowServiceStatus();
  // Whoever makes things here may not have the model of an earlier time.
  createEffect(() => {
    const { mode } = settings();
    // With no model to offer, first is undefined and the old one stays. The effect writes the
    // settings it reads, and comes to rest once the model isn't retired.
    const [first] = mode === "IMAGE" ? imageModels() : mode === "VIDEO" ? videoModels() : [];
    if (first && model()?.retired) setSettings((now) => withModel(now, first.id));
  });
  // Makes an accessor that holds only in the given mode and with a known model, so an unknown id
  // takes no pictures.
  const does = (mode: GenerationMode, takes: typeof takesStartFrame) => () => {
    const chosen = model();
    return settings().mode === mode && chosen !== undefined && takes(chosen);
  };
  const takesReferences = does("IMAGE", takesReferenceImages);
  const takesFrames = does("VIDEO", takesStartFrame);
  const takesEnd = does("VIDEO", takesEndFrame);

  // Joined to text because the same ids then give an equal value, which a new array never would.
  const pictures = useLiveValue(() => {
    const now = settings();
    return now.mode === "IMAGE" ? referencesOf(world, now.imageRefIds).join() : "";
  }, "");
  const references = () => pictures().split(",").filter(Boolean);
  const frames = useLiveValue(() => {
    const now = settings();
    const { start = "", end = "" } = now.mode === "VIDEO" ? framesOf(world, now) : {};
    return `${start},${end}`;
  }, ",");
  // "a," gives a as the start and undefined as the end.
  const frame = (field: FrameField) =>
    frames().split(",")[field === "startFrameImageId" ? 0 : 1] || undefined;

  return {
    settings,
    set,
    // Only the words are carried over; the rest begins with the new mode's defaults.
    setMode: (mode: GenerationMode) => setSettings((now) => defaultGenerationSettings(mode, now.prompt)),
    setModel: (id: string) => setSettings((now) => withModel(now, id)),
    /** Why nothing can be made; undefined where it can. */
    refusal: () => REFUSED[settings().mode],
    isDrawn() {
      const { mode } = settings();
      return (mode === "IMAGE" || mode === "VIDEO") && isDrawnByVelk(mode === "IMAGE" ? "image" : "video");
    },
    takesReferences,
    takesFrames,
    takesEnd,
    references,
    frame,

    addPictures: (ids: readonly string[]) => setSettings((now) => withPictures(now, ids)),
    removeReference(id: string) {
      const now = settings();
      // A chosen picture leaves the settings, while one from the selection goes by deselecting its
      // layers. One that is both stays as a selected picture after the first removal.
      if (now.mode === "IMAGE" && now.imageRefIds?.includes(id)) {
        set({ imageRefIds: now.imageRefIds.filter((one) => one !== id) });
      } else deselectPicture(world, id);
    },
    async chooseFrame(field: FrameField) {
      const [id] = await pickPictures(world, false);
      // A closed dialog gives no id, and the present frame stays.
      if (id) set({ [field]: id });
    },
    removeFrame(field: FrameField, id: string) {
      const now = settings();
      // Once the chosen frame is gone, a selected picture may fill its place, as framesOf falls
      // back to the selection.
      if (now.mode === "VIDEO" && now[field]) set({ [field]: undefined });
      else deselectPicture(world, id);
    },
    swapFrames() {
      const now = settings();
      if (now.mode !== "VIDEO") return;
      set({ startFrameImageId: now.endFrameImageId, endFrameImageId: now.startFrameImageId });
    },
    /** The settings as they are sent, with the pictures that the model takes. */
    complete(prompt: string): GenerationSettings {
      // A copy, so that the assignments below don't change the settings on screen.
      const request: GenerationSettings = { ...settings(), prompt };
      if (request.mode === "IMAGE") request.imageRefIds = takesReferences() ? references() : [];
      if (request.mode === "VIDEO") {
        // Takes the frame as shown, selected pictures included, and not just what the settings
        // hold.
        request.startFrameImageId = takesFrames() ? frame("startFrameImageId") : undefined;
        request.endFrameImageId = takesEnd() ? frame("endFrameImageId") : undefined;
      }
      return request;
    },
  };
}
