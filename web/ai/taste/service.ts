import type {
  TasteCitation,
  TasteFacet,
  TasteGuides,
  TasteItem,
  TasteKind,
  TasteStatus,
} from "@contracts/taste";
import { currentUser } from "@engine/cloud";
import { postStudioJson, readStudioJson, studioApiRequest } from "@engine/cloud/studio/studio-api";

/** Fields of one item; an item that isn't there yet needs all that it is made of. */
export type TasteFields = Partial<TasteItem> &
  Pick<TasteItem, "id"> & {
    /** The tags are all of this kind; those of other kinds stay as they are. */
    facet?: TasteFacet;
  };

const post = <Reply = unknown>(path: string, record: object) =>
  postStudioJson<Reply>(`/v1/taste/${path}`, record);
const read = <Reply>(path: string) => readStudioJson<Reply>(`/v1/taste/${path}`);

// What everybody who is signed in may ask for.

export const listTasteKinds = () => read<TasteKind[]>("kinds");

export interface TasteSearch {
  discipline?: string | undefined;
  role?: string | undefined;
  style?: string | undefined;
  /** The name of a folder. */
  kind?: string | undefined;
  count: number;
  page: number;
}

export function searchTasteForAi(search: TasteSearch): Promise<{ refs: TasteItem[]; total: number }> {
  const given = Object.entries(search).filter(([, value]) => value !== undefined);
  return read(`search?${new URLSearchParams(given.map(([name, value]) => [name, String(value)]))}`);
}

export const postTasteLog = (citation: TasteCitation) => post("log", citation);

export const readTasteGuides = (signal?: AbortSignal): Promise<TasteGuides> =>
  readStudioJson("/v1/taste/guides", signal && { signal });

/** Whoever waits for a guide goes on with the application's own. */
const GUIDE_MS = 5000;

/** The guide on a topic that administrators have written, and what they want looked for; null without any. */
export async function getTasteGuide(topic: string): Promise<{ guide: string | null; checks: string } | null> {
  if (!currentUser()) return null;
  try {
    const { topics, checks } = await readTasteGuides(AbortSignal.timeout(GUIDE_MS));
    const written = topics[topic];
    return { guide: written ? `# ${written.title}\n\n${written.body}` : null, checks };
  } catch {
    return null;
  }
}

/** What administrators do. The service refuses everybody else. */
export const tasteService = {
  list: () => read<TasteItem[]>("items"),
  save: (items: readonly TasteFields[]) => post<{ errors: string[] }>("items", items),
  setStatus: (ids: readonly string[], status: TasteStatus) => post("status", { ids, status }),
  remove: (ids: readonly string[]) => post("remove", { ids }),
  log: () => read<{ context: TasteCitation; created_at: string }[]>("log"),
  async upload(id: string, part: "media" | "thumb", file: Blob): Promise<{ url: string; key: string }> {
    const request = { method: "POST", contentType: file.type, body: file };
    return (await studioApiRequest(`/v1/taste/upload?id=${id}&part=${part}`, request)).json();
  },
  /** `version` is the one that was changed: a newer one isn't replaced. */
  async saveGuides(guides: Pick<TasteGuides, "topics" | "checks" | "version">): Promise<number> {
    const body = JSON.stringify(guides);
    const request = { method: "PUT", contentType: "application/json", body };
    return (await (await studioApiRequest("/v1/taste/guides", request)).json()).version;
  },
};
