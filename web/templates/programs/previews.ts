import { type EditorWorld, notePictureChange, perWorld } from "@engine/world/core";
import type { TemplateParams } from "@engine/world/templates";

interface Preview {
  tried: TemplateParams;
  over: TemplateParams | null;
  shown: TemplateParams;
}

const previews = perWorld(() => new Map<number, Preview>());

/**
 * Shows a template with some other parameters while something is tried out by hand; null ends it. It is no edit:
 * nothing of it is stored, or gets into films.
 */
export function previewTemplate(world: EditorWorld, host: number, tried: TemplateParams | null): void {
  const hosts = previews(world);
  if (tried) hosts.set(host, { tried, over: null, shown: tried });
  else if (!hosts.delete(host)) return;
  notePictureChange();
}

export function withPreview(world: EditorWorld, host: number, params: TemplateParams): TemplateParams {
  const preview = previews(world).get(host);
  if (!preview) return params;
  if (preview.over !== params)
    Object.assign(preview, { over: params, shown: { ...params, ...preview.tried } });
  return preview.shown;
}

/** Whether something is being tried out with a template. */
export const isPreviewed = (world: EditorWorld, host: number): boolean => previews(world).has(host);
