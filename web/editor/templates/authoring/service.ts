import type { AnswerTo } from "@contracts/endpoint";
import * as presets from "@contracts/presets";
import type { TemplateParams } from "@document/world/templates";
import { type Asked, ask, type StudioEndpoint } from "@service/studio";

/** The service that keeps what administrators make of templates. */

/** A preset as this version saves it. */
export type PresetEntry = presets.PresetEntry &
  Required<Pick<presets.PresetEntry, "frame" | "minCodegen">> & { params: TemplateParams };

let lastError = "";
/** Why the last call failed; "" after one that didn't. */
export const templateServiceError = (): string => lastError;

/** Asks the service as the person who is signed in. Null when it refuses, or doesn't answer. */
export async function callTemplateService<E extends StudioEndpoint>(
  endpoint: E,
  ...asked: Asked<E>
): Promise<AnswerTo<E> | null> {
  try {
    const answer = await ask(endpoint, ...asked);
    lastError = "";
    return answer;
  } catch (error) {
    const { status, detail } = error as { status?: number; detail?: { message?: string; error?: string } };
    const reason = detail?.message ?? detail?.error ?? (error as Error).message;
    lastError = status ? `server answered ${status} ${reason}` : `no response (${reason || "network error"})`;
    return null;
  }
}

export const uploadTemplatePoster = (slug: string, picture: Blob) =>
  callTemplateService(presets.savePresetPoster, { query: { slug }, body: picture });

export const uploadTemplateThumb = (slug: string, film: Blob, seconds: number) =>
  callTemplateService(presets.savePresetFilm, { query: { slug, dur: seconds }, body: film });

export const listPresetDrafts = async (slug: string): Promise<presets.PresetDrafts | undefined> =>
  (await callTemplateService(presets.listPresetDrafts, { query: { slug } }))?.find(
    (drafts) => drafts.slug === slug,
  );
