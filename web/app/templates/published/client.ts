import { currentUser } from "@engine/cloud";
import { fetchService } from "@engine/cloud/service";
import { type CloudProject, postStudioJson, readStudioJson, studioApiRequest } from "@engine/cloud/studio";
import { createSignal } from "solid-js";

/** A project that an administrator made a template of. */
export interface ProjectTemplate {
  slug: string;
  title: string;
  description: string;
  category: string;
  tags: readonly string[];
  status: "published" | "draft";
  version: number;
  cover: string | null;
  assetCount: number;
  updatedAt: string;
  /** For administrators only: the project that it was made of, where they have it, else who published it. */
  sourceProjectId?: string;
  publishedBy?: string | null;
  missingKeys?: readonly string[];
}

export type TemplateListing = Pick<ProjectTemplate, "title" | "description" | "category" | "tags" | "status">;

export const TEMPLATE_CATEGORIES = [
  { value: "general", label: "General" },
  { value: "launch", label: "Launch" },
  { value: "social", label: "Social" },
  { value: "product", label: "Product" },
  { value: "brand", label: "Brand" },
  { value: "titles", label: "Titles" },
] as const;

const PATH = "/v1/studio/templates";

export async function listProjectTemplates(withDrafts: boolean): Promise<readonly ProjectTemplate[]> {
  if (withDrafts) {
    return (await readStudioJson<{ templates: ProjectTemplate[] }>(`${PATH}?drafts=1`)).templates;
  }
  const { response } = await fetchService(PATH, {});
  if (!response.ok) throw new Error(`project templates ${response.status}`);
  return ((await response.json()) as { templates: ProjectTemplate[] }).templates;
}

type Answer = Promise<{ template: ProjectTemplate }>;

/** `replace` is the version that this one follows. A request that is sent again makes no second version. */
export const publishProjectTemplate = (
  request: TemplateListing & { projectId: string; slug: string; replace?: number; requestId: string },
): Answer => postStudioJson(PATH, request);

export const updateProjectTemplate = async (slug: string, changes: Partial<TemplateListing>): Answer => {
  const response = await studioApiRequest(`${PATH}/${slug}`, {
    method: "PATCH",
    contentType: "application/json",
    body: JSON.stringify(changes),
  });
  return response.json();
};

export const setProjectTemplateStatus = (slug: string, status: ProjectTemplate["status"]): Answer =>
  updateProjectTemplate(slug, { status });

export const uploadProjectTemplateCover = (slug: string, cover: Blob): Promise<Response> =>
  studioApiRequest(`${PATH}/${slug}/cover`, { method: "PUT", contentType: cover.type, body: cover });

export const deleteProjectTemplate = (slug: string): Promise<Response> =>
  studioApiRequest(`${PATH}/${slug}`, { method: "DELETE" });

export const createProjectFromTemplate = async (slug: string, projectId: string): Promise<CloudProject> =>
  (await postStudioJson<{ project: CloudProject }>(`${PATH}/${slug}/use`, { projectId })).project;

const [projectTemplates, setProjectTemplates] = createSignal<readonly ProjectTemplate[]>([]);

/** All that are published, and for administrators the drafts. */
export { projectTemplates };

/** Whose list was asked for last: of two answers only that one counts. */
let asked = "";

/** Answers whether the list could be read. */
export async function loadProjectTemplates(isAdmin: boolean): Promise<boolean> {
  asked = `${isAdmin} ${currentUser()?.id}`;
  const own = asked;
  try {
    const found = await listProjectTemplates(isAdmin);
    if (own === asked) setProjectTemplates(found);
    return true;
  } catch (error) {
    console.info("Project templates can’t be listed just now:", error);
    return false;
  }
}
export const refreshProjectTemplates = (): Promise<boolean> => loadProjectTemplates(asked.startsWith("true"));

/** The template whose dialog is open. */
export const [openTemplateSlug, setOpenTemplateSlug] = createSignal<string | null>(null);
/** The project that is about to be published, and the template whose listing is edited. */
export const [publishTarget, openTemplatePublish] = createSignal<string | null>(null);
export const [editTarget, editTemplateDetails] = createSignal<string | null>(null);

const COVER_TYPES = ["image/jpeg", "image/png", "image/webp"];
export const COVER_ACCEPT = COVER_TYPES.join(",");
export const MAX_COVER_BYTES = 2 * 2 ** 20;

/** What is wrong with a picture as a cover, or null. */
export async function checkCoverImage(file: File): Promise<string | null> {
  if (!COVER_TYPES.includes(file.type)) return "Choose a JPEG, PNG or WebP image";
  if (file.size > MAX_COVER_BYTES) return "The cover can have 2 MB at most";
  const picture = await createImageBitmap(file).catch(() => null);
  picture?.close();
  return picture ? null : "This image can’t be read";
}
