import {
  expandedSize,
  GENERATION_MODELS,
  type GenerationModel,
  type GenerationRatio,
  type GenerationTool,
  type LightDirection,
  MAX_EXPANDED_PIXELS,
  MAX_UPSCALED_PIXELS,
  nearestRatio,
  type PixelSize,
  type Upscaler,
} from "@contracts/generation";
import { formatDimensions } from "@ground/basics";
import { findGenerationModel, imageModels, takesReferenceImages } from "@service/studio";
import { applyModelToDraft, defaultGenerationDraft, type GenerationDraft } from "../drafts";

/** "edit" changes a picture by words alone. */
export type EditTool = "edit" | GenerationTool;

export const TOOL_MODELS = GENERATION_MODELS.filter((model) => model.tool && !model.retired);
/** Reactive. */
export const editModels = (): readonly GenerationModel[] => imageModels().filter(takesReferenceImages);

/** What a person has chosen in the dialog. */
export interface EditSettings {
  tool: EditTool;
  editModel: string;
  /** Each tool keeps its own words. */
  prompts: Readonly<Partial<Record<EditTool, string>>>;
  upscaleFactor: 2 | 4;
  upscaler: Upscaler;
  lightDirection: LightDirection;
  expandRatio: GenerationRatio;
}

export const FIRST_SETTINGS: EditSettings = {
  tool: "edit",
  editModel: "nano-banana-pro",
  prompts: {},
  upscaleFactor: 2,
  upscaler: "precision",
  lightDirection: "none",
  expandRatio: "16:9",
};

export function activeModel({ tool, editModel }: EditSettings): GenerationModel {
  const wanted =
    tool === "edit"
      ? editModels().find(({ id }) => id === editModel)
      : TOOL_MODELS.find((model) => model.tool === tool);
  // Where no model can, the request is refused with a reason.
  return wanted ?? editModels()[0] ?? findGenerationModel(editModel)!;
}

/** Whether the tool listens to words now, and how many. */
export function promptLimit(settings: EditSettings): number | null {
  const { prompt, tool } = activeModel(settings);
  if (prompt === "required") return 5000;
  return prompt === "optional" && (tool === "expand" || settings.upscaler === "creative") ? 1024 : null;
}

export function editRequest(settings: EditSettings, size: PixelSize | null): GenerationDraft {
  const model = activeModel(settings);
  const { upscaleFactor, upscaler, lightDirection, expandRatio } = settings;
  const prompt = promptLimit(settings) ? (settings.prompts[settings.tool] ?? "") : "";
  const draft = applyModelToDraft({ ...defaultGenerationDraft("image"), prompt }, model.id);
  return {
    ...draft,
    count: 1,
    aspectRatio:
      model.tool === "expand"
        ? expandRatio
        : size
          ? nearestRatio(size, model.aspectRatios)
          : draft.aspectRatio,
    ...(model.upscaleFactors && { upscaleFactor }),
    ...(model.upscalers && { upscaler }),
    ...(model.lightDirections && { lightDirection }),
  };
}

export interface EditResult {
  /** Of the picture that comes out. */
  size: PixelSize;
  text: string;
  /** Why this can't be made. */
  isRefused: boolean;
}

const megapixels = ({ width, height }: PixelSize) => (width * height) / 1e6;
const describeSize = (size: PixelSize) =>
  `${formatDimensions(size.width, size.height)} | ${megapixels(size).toFixed(1)} MP`;

function within(size: PixelSize, mostPixels: number): EditResult {
  const isTooLarge = size.width * size.height > mostPixels;
  return {
    size,
    text: isTooLarge ? `Too large | max ${mostPixels / 1e6} MP` : describeSize(size),
    isRefused: isTooLarge,
  };
}

/** What a tool will make of a picture; null for those whose result has no size of its own. */
export function editResult(settings: EditSettings, { width, height }: PixelSize): EditResult | null {
  switch (settings.tool) {
    case "upscale": {
      const { upscaleFactor } = settings;
      return within({ width: width * upscaleFactor, height: height * upscaleFactor }, MAX_UPSCALED_PIXELS);
    }
    case "relight":
      return within({ width, height }, Number.POSITIVE_INFINITY);
    case "expand": {
      const size = expandedSize({ width, height }, settings.expandRatio);
      // A pixel more is no new room.
      const isSame = size.width - width <= 2 && size.height - height <= 2;
      return isSame
        ? { size, text: "Already this shape", isRefused: true }
        : within(size, MAX_EXPANDED_PIXELS);
    }
    default:
      return null;
  }
}
