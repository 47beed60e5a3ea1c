import { isDrawnByVelk } from "@service/studio";
import { draftPlace } from "@ui/controls";
import { toast } from "@ui/kit";
import { createMemo, createSignal } from "solid-js";
import { type Attachments, type GenerationDraft, type GenerationReference, sizeOf } from "../drafts";
import {
  activeModel,
  type EditSettings,
  editRequest,
  editResult,
  FIRST_SETTINGS,
  promptLimit,
} from "./request";

/** What the edit tools have to know of the page around them. */
export interface EditSurroundings {
  /** The picture that is changed. */
  subject: GenerationReference | null;
  configured: boolean;
  serverReady: boolean;
  recoveryAvailable: boolean;
  submitting: boolean;
  /** Answers whether the service has the request, or will get it. */
  onSubmit: (draft: GenerationDraft, attachments: Attachments) => Promise<boolean>;
}

/** The chosen tool with its settings, and what it would make of the picture. */
export function createEditSteps(props: EditSurroundings) {
  const kept = draftPlace<EditSettings>("edit-image");
  const [settings, setSettings] = createSignal<EditSettings>({ ...FIRST_SETTINGS, ...kept.read() });
  const set = (change: Partial<EditSettings>) =>
    kept.keep(setSettings((before) => ({ ...before, ...change })));
  const tool = () => settings().tool;
  const model = createMemo(() => activeModel(settings()));
  const size = () => props.subject && sizeOf(props.subject);
  const result = createMemo(() => {
    const measured = size();
    return measured && editResult(settings(), measured);
  });
  const needsSize = () => tool() === "upscale" || tool() === "relight" || tool() === "expand";
  const limit = () => promptLimit(settings());
  const prompt = () => settings().prompts[tool()] ?? "";
  const canApply = () =>
    props.configured &&
    props.serverReady &&
    props.recoveryAvailable &&
    !props.submitting &&
    !!props.subject &&
    (model().prompt !== "required" || !!prompt().trim()) &&
    (!needsSize() || (!!result() && !result()!.isRefused));
  /** Tools are Velk's own work, or a maker's. */
  const isDrawn = () => tool() === "edit" && isDrawnByVelk("image");

  async function apply(): Promise<void> {
    if (!canApply()) return;
    const title = tool() === "edit" ? "Edit" : model().name;
    const isQueued = await props.onSubmit(editRequest(settings(), size() ?? null), {
      images: [props.subject!],
    });
    if (!isQueued) return;
    kept.forget();
    toast.success(`${title} queued`, { description: "It will appear in Creations." });
  }

  return { settings, set, tool, model, size, result, limit, prompt, canApply, isDrawn, apply };
}
export type EditSteps = ReturnType<typeof createEditSteps>;
