/*
 * Turns listing data between its stored shape and the text of the form, and puts the service's
 * refusals into words.
 */
import type { ProjectTemplate } from "@contracts/project-templates";
import { StudioApiError } from "@service/studio";

/**
 * Two to 60 characters: the first is a letter or digit, and 1 to 59 more may include hyphens.
 */
export const SLUG = /^[a-z\d][a-z\d-]{1,59}$/;

/** "Café am Meer" becomes "cafe-am-meer". */
export const templateSlugFromTitle = (title: string): string =>
  title
    .normalize("NFD")
    .toLowerCase()
    .replace(/\p{M}/gu, "")
    .replace(/[^a-z\d]+/g, "-")
    .slice(0, 60)
    .replace(/^-|-$/g, "");

/** What the form begins with. */
export const EMPTY = {
  title: "",
  slug: "",
  isSlugTyped: false,
  description: "",
  category: "general",
  tags: "",
  status: "published" as ProjectTemplate["status"],
};

/**
 * The slug counts as typed, so that a changed title does not rewrite the slug of a template that
 * exists.
 */
export const formOf = (template: ProjectTemplate): typeof EMPTY => ({
  ...template,
  isSlugTyped: true,
  tags: template.tags.join(", "),
});

/**
 * "launch, , reels," gives "launch" and "reels"; empty pieces are dropped.
 */
export const splitTags = (text: string) =>
  text
    .split(",")
    .map((tag) => tag.trim())
    .filter(Boolean);

/** What the service says against a template, in the person's words. */
export function describeRefusal(
  error: unknown,
  isReplacing: boolean,
): { title: string; description?: string } {
  // Errors of another kind leave this empty, match no code and end at the general message.
  const code = error instanceof StudioApiError ? `${error.message} ${error.kind}` : "";
  if (code.includes("project_unsaved")) {
    return { title: "Save this project to the cloud first — wait for the sync, then publish." };
  }
  if (code.includes("slug_taken")) {
    return {
      title: isReplacing
        ? "Only the admin who published that template can replace it."
        : "That slug belongs to another template.",
    };
  }
  if (code.includes("conflict")) {
    return {
      title: "Somebody published this template a moment ago",
      description: "Close this window and look at it before you publish again.",
    };
  }
  if (/not_admin|unauthenticated/.test(code)) return { title: "Only admins can publish templates." };
  return { title: "Publishing failed." };
}
