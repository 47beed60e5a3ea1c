import { GENERATION_MODELS, type GenerationModel } from "@contracts/generation";
import { createMemo, createRoot } from "solid-js";
import { knownMakers } from "./makers";

// What the editor, the creations page and programs offer people to generate with.

/** A model as the makers that are set can serve it: what they lack is no longer offered. */
function asMade(model: GenerationModel): GenerationModel {
  const maker = knownMakers()?.[model.mode === "image" ? "pictures" : "films"];
  if (!maker || model.tool) return model;
  const made = { ...model, ...(maker.models?.includes(model.id) === false && { retired: true }) };
  if (model.mode === "image") return made;
  // Their form knows a first frame, and nothing of the sound.
  const { references, maxReferences, referenceDurations, endFrame, ...film } = made;
  return { ...film, audio: "none", description: "A film of what you write, or of its first picture." };
}

const models = createRoot(() => createMemo(() => GENERATION_MODELS.map(asMade)));
const offered = createRoot(() => createMemo(() => models().filter((model) => !model.tool && !model.retired)));

/** Models for pictures and for films; a new request starts with the first. Reactive. */
export const imageModels = (): readonly GenerationModel[] =>
  offered().filter((model) => model.mode === "image");
export const videoModels = (): readonly GenerationModel[] =>
  offered().filter((model) => model.mode === "video");

/** Also of retired models, since older creations name them. Reactive. */
export const findGenerationModel = (id: string): GenerationModel | undefined =>
  models().find((model) => model.id === id);

export const takesReferenceImages = (model: GenerationModel): boolean => model.references === "images";
export const takesStartFrame = (model: GenerationModel): boolean => model.startFrame === true;
export const takesEndFrame = (model: GenerationModel): boolean =>
  takesStartFrame(model) && model.endFrame === true;
export const takesSound = (model: GenerationModel): boolean => !!model.audio && model.audio !== "none";

export const GENERATION_KINDS = [
  { value: "IMAGE", label: "Image", icon: "image" },
  { value: "VIDEO", label: "Video", icon: "film-video-export" },
  { value: "VOICE", label: "Voice", icon: "voice" },
  { value: "AUDIO", label: "Audio", icon: "audio" },
] as const;

export const ASPECT_RATIO_OPTIONS = [
  { value: "16:9", label: "16:9 | Wide", triggerLabel: "16:9", icon: "aspect-ratio-16-9" },
  { value: "9:16", label: "9:16 | Vertical", triggerLabel: "9:16", icon: "aspect-ratio-9-16" },
  { value: "1:1", label: "1:1 | Square", triggerLabel: "1:1", icon: "aspect-ratio-1-1" },
  { value: "4:3", label: "4:3 | Classic", triggerLabel: "4:3", icon: "aspect-ratio-4-3" },
  { value: "3:4", label: "3:4 | Tall", triggerLabel: "3:4", icon: "aspect-ratio-3-4" },
] as const;

/** Pictures that one request may ask for. */
export const MAX_VARIANTS = 4;

export const AUDIO_MODELS = [
  {
    id: "elevenlabs-music",
    name: "ElevenLabs Music",
    icon: "large-elevenlabs",
    description: "Full compositions, stems, and lyrics.",
  },
  {
    id: "elevenlabs-sfx",
    name: "ElevenLabs SFX",
    icon: "large-elevenlabs",
    description: "Sound effects up to 30s, seamless looping.",
  },
] as const;

/** The first one speaks where nobody has chosen. */
export const VOICES = [
  { value: "CwhRBWXzGAHq8TQ4Fs17", label: "Otto", description: "Laid-back, casual, resonant." },
  { value: "EXAVITQu4vr4xnSDxMaL", label: "Marit", description: "Mature, reassuring, confident." },
  { value: "FGY2WhTYpPnrIDTdsKH5", label: "Pilar", description: "Enthusiast, quirky attitude." },
  { value: "IKne3meq5aSn9XLyUdCD", label: "Emil", description: "Deep, confident, energetic." },
  { value: "JBFqnCBsd6RMkjVDRZzb", label: "Henning", description: "Warm, captivating storyteller." },
  { value: "N2lVS1w4EtoT3dr4eOWO", label: "Fitz", description: "Husky trickster." },
] as const;
