import { studioApiRequest } from "@engine/cloud/studio";
import type { TemplateParams } from "@engine/world/templates";

/** The service that keeps what administrators make of templates. */

/** A preset as it is saved. */
export interface PresetEntry {
  family: string;
  slug: string;
  name: string;
  /** The path of its film, and the seconds that it lasts; "" and 0 without one. */
  thumb: string;
  thumbDur: number;
  poster?: string;
  frame: { width: number; height: number };
  /** The template beside which it is listed. */
  beside?: string;
  /** The oldest form of stored templates that can hold it. */
  minCodegen: number;
  params: TemplateParams;
}

export interface PresetDrafts {
  slug: string;
  /** Milliseconds since 1970, the newest first. */
  versions: readonly number[];
  published: boolean;
  entry: Pick<PresetEntry, "thumb" | "thumbDur" | "poster"> | null;
}

let lastError = "";
/** Why the last call failed; "" after one that didn't. */
export const templateServiceError = (): string => lastError;

/** Asks the service as the person who is signed in. Null when it refuses, or doesn't answer. */
export async function callTemplateService<Answer>(
  path: string,
  request: { method?: string; contentType?: string; body?: BodyInit } = {},
): Promise<Answer | null> {
  try {
    const response = await studioApiRequest(`/template-service${path}`, request);
    lastError = "";
    return (await response.json()) as Answer;
  } catch (error) {
    const { status, detail } = error as { status?: number; detail?: { message?: string; error?: string } };
    const reason = detail?.message ?? detail?.error ?? (error as Error).message;
    lastError = status ? `server answered ${status} ${reason}` : `no response (${reason || "network error"})`;
    return null;
  }
}

const query = (fields: Record<string, string | number>) =>
  new URLSearchParams(Object.entries(fields).map(([name, value]) => [name, String(value)]));

interface Attached {
  /** Of the draft that has it now, if there is one. */
  draftVersion?: number;
  /** Everybody has it. */
  overlayVersion?: number;
}

export const uploadTemplatePoster = (slug: string, picture: Blob) =>
  callTemplateService<Attached & { poster: string }>(`/poster?${query({ slug })}`, {
    ...{ method: "POST", contentType: "image/jpeg", body: picture },
  });

export const uploadTemplateThumb = (slug: string, film: Blob, seconds: number) =>
  callTemplateService<Attached & { thumb: string; thumbDur: number }>(
    `/thumb?${query({ slug, dur: seconds })}`,
    { method: "POST", contentType: "video/webm", body: film },
  );

export const listPresetDrafts = async (slug: string): Promise<PresetDrafts | undefined> =>
  (await callTemplateService<PresetDrafts[]>(`/drafts?${query({ slug })}`))?.find(
    (drafts) => drafts.slug === slug,
  );

export const savePresetDraft = (entry: PresetEntry) =>
  callTemplateService<{ versions: readonly number[]; version: number }>("/drafts", {
    ...{ method: "POST", contentType: "application/json", body: JSON.stringify(entry) },
  });

const post = (path: string) => callTemplateService<{ success: true }>(path, { method: "POST" });
export const removePresetFilm = (slug: string) => post(`/thumb/remove?${query({ slug })}`);
export const publishPreset = (slug: string, version: number) => post(`/publish?${query({ slug, version })}`);
export const retractPreset = (slug: string) => post(`/retract?${query({ slug })}`);

export const deletePresetDraft = (slug: string) =>
  callTemplateService<{ versions: number }>(`/drafts?${query({ slug })}`, { method: "DELETE" });
