// What can be generated, and from what. Pages offer it; the service makes it.

/** Shapes of pictures and films. */
export const GENERATION_RATIOS = ["16:9", "9:16", "1:1", "4:3", "3:4"] as const;
export type GenerationRatio = (typeof GENERATION_RATIOS)[number];

export const UPSCALERS = ["precision", "creative"] as const;
export type Upscaler = (typeof UPSCALERS)[number];

export const LIGHT_DIRECTIONS = ["none", "left", "right", "top", "bottom"] as const;
export type LightDirection = (typeof LIGHT_DIRECTIONS)[number];

export type GenerationTool = "upscale" | "rembg" | "relight" | "expand";

export interface GenerationModel {
  id: string;
  name: string;
  icon: string;
  description: string;
  /** A word or two beside the name. */
  badge?: string;
  mode: "image" | "video";
  /** Changes one picture in a fixed way, instead of making something new. */
  tool?: GenerationTool;
  /** "none" when it isn't sent. */
  prompt: "required" | "optional" | "none";
  /** "images" for any number of pictures to go by, "single" for tools that change one. */
  references?: "images" | "single";
  /** 10 without a word. */
  maxReferences?: number;
  /** Takes a picture whose look the others are to have. */
  styleReference?: boolean;
  startFrame?: boolean;
  endFrame?: boolean;
  /** A film keeps the chosen shape, whatever shape its start frame has. */
  framesKeepAspect?: boolean;
  /** The first one serves where the wanted one isn't offered. */
  aspectRatios: readonly GenerationRatio[];
  resolutions: readonly string[];
  defaultResolution?: string;
  /** Seconds. */
  durations?: readonly number[];
  defaultDuration?: number;
  /** The durations with references, where they are others. */
  referenceDurations?: readonly number[];
  audio?: "none" | "toggle" | "built-in";
  upscaleFactors?: readonly number[];
  upscalers?: readonly Upscaler[];
  lightDirections?: readonly LightDirection[];
  /** No longer offered; its successor takes its place. */
  retired?: boolean;
  successor?: string;
}

const picture = { mode: "image", prompt: "required", aspectRatios: GENERATION_RATIOS } as const;
const tool = {
  mode: "image",
  references: "single",
  aspectRatios: GENERATION_RATIOS,
  resolutions: [],
} as const;
const upTo4K = { resolutions: ["1K", "2K", "4K"], defaultResolution: "1K" } as const;
const upTo2K = { resolutions: ["1K", "2K"], defaultResolution: "1K" } as const;
const film = {
  mode: "video",
  prompt: "required",
  startFrame: true,
  resolutions: ["720p", "1080p"],
  defaultResolution: "720p",
} as const;

/** The first picture model and the first film model are those of a new request in the editor. */
export const GENERATION_MODELS: readonly GenerationModel[] = [
  {
    ...picture,
    id: "flux-2-turbo",
    name: "FLUX.2 [DEV] Turbo",
    icon: "large-bfl",
    description: "Cheapest and quickest — built for drafts.",
    badge: "Fast",
    references: "images",
    resolutions: [],
  },
  {
    ...picture,
    ...upTo4K,
    id: "gpt-image-2.5-flare",
    name: "GPT Image 2.5 Flare",
    icon: "large-openai",
    description: "Richer light and texture; any shape up to 4K.",
    references: "images",
  },
  {
    ...picture,
    ...upTo4K,
    id: "gpt-image-2.5-sunburst",
    name: "GPT Image 2.5 Sunburst",
    icon: "large-openai",
    description: "Slower, more deliberate than Flare; same price.",
    references: "images",
  },
  {
    ...picture,
    ...upTo2K,
    id: "nano-banana-2",
    name: "Nano Banana 2",
    icon: "large-google",
    description: "Quick edits that follow the instruction.",
    references: "images",
    styleReference: true,
  },
  {
    ...picture,
    ...upTo4K,
    id: "nano-banana-pro",
    name: "Nano Banana Pro",
    icon: "large-google",
    description: "Dependable all-rounder; text stays legible.",
    references: "images",
    styleReference: true,
  },
  {
    ...picture,
    ...upTo4K,
    id: "seedream-4.5",
    name: "Seedream 4.5",
    icon: "large-bytedance",
    description: "Edits several images at once, up to 4K.",
    references: "images",
  },
  {
    ...picture,
    ...upTo2K,
    id: "seedream-5-pro",
    name: "Seedream 5.0 Pro",
    icon: "large-bytedance",
    description: "Works through long prompts; precise at 2K.",
    references: "images",
  },
  {
    ...picture,
    ...upTo2K,
    id: "grok-image-pro",
    name: "Grok Imagine Pro",
    icon: "large-grok",
    description: "Different eye to the rest; sharp at 2K.",
    references: "images",
    maxReferences: 3,
  },
  {
    ...picture,
    ...upTo2K,
    id: "ideogram-v4",
    name: "Ideogram 4.0",
    icon: "large-ideogram",
    description: "Posters, logos and typography that reads.",
  },
  {
    ...film,
    id: "kling-3-pro",
    name: "Kling 3.0 Pro",
    icon: "film-video-export",
    description: "From one picture to the next, with or without sound.",
    endFrame: true,
    aspectRatios: ["16:9", "9:16", "1:1"],
    durations: [3, 5, 6, 8, 10, 15],
    defaultDuration: 5,
    audio: "toggle",
  },
  {
    ...film,
    id: "velk-reel",
    name: "Velk Reel",
    icon: "video",
    description: "Up to four pictures in one film, always with sound.",
    references: "images",
    maxReferences: 4,
    framesKeepAspect: true,
    aspectRatios: GENERATION_RATIOS,
    durations: [4, 6, 8, 12, 20, 30],
    defaultDuration: 6,
    referenceDurations: [8, 12],
    audio: "built-in",
  },
  {
    ...tool,
    id: "topaz-upscale",
    name: "Upscale",
    icon: "arrow-scale",
    description: "More pixels, with detail to match.",
    tool: "upscale",
    prompt: "optional",
    upscaleFactors: [2, 4],
    upscalers: UPSCALERS,
  },
  {
    ...tool,
    id: "rembg",
    name: "Remove background",
    icon: "remove-background",
    description: "Cuts the subject out of a plain background.",
    tool: "rembg",
    prompt: "none",
  },
  {
    ...tool,
    id: "relight",
    name: "Relight",
    icon: "relight",
    description: "Moves the light and keeps the subject.",
    tool: "relight",
    prompt: "required",
    lightDirections: LIGHT_DIRECTIONS,
  },
  {
    ...tool,
    id: "expand",
    name: "Expand",
    icon: "expand-canvas",
    description: "Adds room around the picture and continues the scene.",
    tool: "expand",
    prompt: "optional",
  },
];

/** The model that speaks texts. */
export const SPEECH_MODEL = "elevenlabs-v3";

/** References of all kinds that one request may have. */
export const MAX_REFERENCES = 10;
/** Of all pictures that a tool gives back. */
export const MAX_UPSCALED_PIXELS = 64e6;
export const MAX_EXPANDED_PIXELS = 32e6;

export interface PixelSize {
  width: number;
  height: number;
}

export const ratioNumber = (ratio: GenerationRatio): number => {
  const [width, height] = ratio.split(":").map(Number);
  return width! / height!;
};

/** About a million pixels each. */
const PICTURE_SIZES: Readonly<Record<GenerationRatio, readonly [number, number]>> = {
  "16:9": [1344, 756],
  "9:16": [756, 1344],
  "1:1": [1024, 1024],
  "4:3": [1152, 864],
  "3:4": [864, 1152],
};

/** How many pixels a picture or film gets. Pictures without a resolution are made in the smallest. */
export function generatedSize(ratio: GenerationRatio, resolution?: string | null): PixelSize {
  const lines = /^(\d+)p$/.exec(resolution ?? "")?.[1];
  if (lines) {
    const short = Number(lines);
    const long = 2 * Math.round((short * Math.max(ratioNumber(ratio), 1 / ratioNumber(ratio))) / 2);
    return ratioNumber(ratio) >= 1 ? { width: long, height: short } : { width: short, height: long };
  }
  const [width, height] = PICTURE_SIZES[ratio];
  const scale = Number(/^(\d)K$/.exec(resolution ?? "")?.[1] ?? 1);
  return { width: width * scale, height: height * scale };
}

/** The smallest canvas of a shape that holds a picture. */
export function expandedSize({ width, height }: PixelSize, ratio: GenerationRatio): PixelSize {
  const wanted = ratioNumber(ratio);
  return width / height < wanted
    ? { width: Math.round(height * wanted), height }
    : { width, height: Math.round(width / wanted) };
}

/** The shape that a picture's comes nearest to, measured as people see it: twice as wide is as far as half as wide. */
export function nearestRatio(
  { width, height }: PixelSize,
  offered: readonly GenerationRatio[] = GENERATION_RATIOS,
): GenerationRatio {
  const distance = (ratio: GenerationRatio) => Math.abs(Math.log(width / height / ratioNumber(ratio)));
  return offered.reduce((best, ratio) => (distance(ratio) < distance(best) ? ratio : best));
}
