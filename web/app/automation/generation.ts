/*
 * Tells the command line which models and voices there are, and lets small programs ask for media
 * to be made. The hookup for programs runs as the module loads, so it takes an import and no call.
 * A program's request is turned into the settings of one mode, and requestMedia takes it from
 * there.
 */
import { type GenerationSettings, requestMedia } from "@ai/generation";
import { GENERATION_RATIOS, type GenerationModel, SPEECH_MODEL } from "@contracts/generation";
import { provide } from "@ground/basics";
import { AUDIO_MODELS, imageModels, VOICES, videoModels } from "@service/studio";
import { type ProgramMediaRequest, programMedia } from "@templates/elements";
import * as z from "zod";
import { type Procedure, procedure } from "./procedure";

function settingsOf(request: ProgramMediaRequest): GenerationSettings {
  const { type, prompt, model = SPEECH_MODEL, duration = 0 } = request;
  // Voices and sounds leave before the aspect ratio is checked, as their settings have none. The
  // voice itself must have been set by the sender.
  if (type === "voice") return { mode: "VOICE", prompt, model, voice: request.voice! };
  if (type === "audio") return { mode: "AUDIO", prompt, model };
  // Only a ratio from the list gets through; a missing one is refused as well.
  const aspectRatio = GENERATION_RATIOS.find((ratio) => ratio === request.aspectRatio);
  if (!aspectRatio) throw new Error(`There is no aspect ratio ${request.aspectRatio}.`);
  const shared = { prompt, model, aspectRatio };
  if (type === "image") return { mode: "IMAGE", ...shared, count: 1, imageRefIds: [...request.refIds!] };
  const { audio: generateAudio = false, startFrameId, endFrameId } = request;
  const frames = { startFrameImageId: startFrameId, endFrameImageId: endFrameId };
  return { mode: "VIDEO", ...shared, duration, generateAudio, ...frames };
}

// Small programs may name media that are still to be made.
provide(programMedia, {
  sendGenerationRequest: (world, request) => requestMedia(world, settingsOf(request)),
});

const describeModel = ({ mode: type, id, name, aspectRatios, ...model }: GenerationModel): object => {
  if (type === "image") return { type, id, name };
  // Tests that fail leave false or undefined behind, which the filter drops.
  const features = [
    model.audio === "toggle" && "audio",
    model.audio === "built-in" && "built-in-audio",
    model.endFrame && "end-frame",
  ].filter(Boolean);
  const durations = model.durations?.map((seconds) => `${seconds}s`) ?? [];
  return { type, id, name, durations, aspectRatios, features };
};

/** What can be made, and who can speak. */
export const generationProcedures: Record<string, Procedure> = {
  models: procedure({ type: z.enum(["image", "video", "audio"]).optional() }, ({ type }) => {
    const sounds = AUDIO_MODELS.map(({ id, name }) => ({ type: "audio", id, name }));
    const lists = {
      image: imageModels().map(describeModel),
      video: videoModels().map(describeModel),
      audio: sounds,
    };
    // Without a type the lists come as one: images, then videos, then sounds.
    return type ? lists[type] : Object.values(lists).flat();
  }),
  voices: procedure({}, () =>
    VOICES.map(({ value, label, description }) => ({ id: value, label, description })),
  ),
};
