import { type EditorWorld, notePictureChange, perWorld } from "@document/world/core";
import type { TemplateParams } from "@document/world/templates";

/**
 * Parameters with which a template is shown while something is tried out by hand. They are no edit: nothing of them is
 * stored, or gets into films.
 */
interface LiveParams {
  tried: TemplateParams;
  over: TemplateParams | null;
  shown: TemplateParams;
}

const live = perWorld(() => new Map<number, LiveParams>());

export function setLiveTemplateParams(world: EditorWorld, host: number, tried: TemplateParams): void {
  live(world).set(host, { tried, over: null, shown: tried });
  notePictureChange();
}

export function clearLiveTemplateParams(world: EditorWorld, host: number): void {
  if (live(world).delete(host)) notePictureChange();
}

/** The parameters as they are shown just now. */
export function liveParams(world: EditorWorld, host: number, params: TemplateParams): TemplateParams {
  const own = live(world).get(host);
  if (!own) return params;
  if (own.over !== params) Object.assign(own, { over: params, shown: { ...params, ...own.tried } });
  return own.shown;
}

/** Whether something is being tried out with a template. */
export const hasLiveParams = (world: EditorWorld, host: number): boolean => live(world).has(host);
