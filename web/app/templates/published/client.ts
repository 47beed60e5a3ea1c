import {
  listProjectTemplates,
  listTemplatesAndDrafts,
  type ProjectTemplate,
} from "@contracts/project-templates";
import { projectSignal } from "@ground/basics";
import { currentUser } from "@service/session";
import { ask } from "@service/studio";
import { createSignal } from "solid-js";

export const TEMPLATE_CATEGORIES = [
  { value: "general", label: "General" },
  { value: "launch", label: "Launch" },
  { value: "social", label: "Social" },
  { value: "product", label: "Product" },
  { value: "brand", label: "Brand" },
  { value: "titles", label: "Titles" },
] as const;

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
    const { templates } = await (isAdmin
      ? ask(listTemplatesAndDrafts, { query: { drafts: "1" } })
      : ask(listProjectTemplates));
    if (own === asked) setProjectTemplates(templates);
    return true;
  } catch (error) {
    console.info("Project templates can’t be listed just now:", error);
    return false;
  }
}
export const refreshProjectTemplates = (): Promise<boolean> => loadProjectTemplates(asked.startsWith("true"));

/** The template whose dialog is open. */
export const [openTemplateSlug, setOpenTemplateSlug] = createSignal<string | null>(null);
/** The open project, while it is about to be published. */
export const [publishTarget, openTemplatePublish] = projectSignal<string | null>(null);
/** The template whose listing is edited. */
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
