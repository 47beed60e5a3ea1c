/*
 * Lists templates as options from which one can be picked, and reports a press to its owner. It
 * holds no choice itself: the marked row follows from the chosen prop.
 */
import type { ProjectTemplate } from "@contracts/project-templates";
import { For } from "solid-js";
import { CoverPicture } from "./cover-field";

/** The templates whose place a project can take. */
export function ReplaceList(props: {
  templates: readonly ProjectTemplate[];
  /**
   * Compared by slug, not as an object, so the mark stays when the list is read again and holds
   * new objects. Null marks none.
   */
  chosen: ProjectTemplate | null;
  onChoose: (template: ProjectTemplate) => void;
}) {
  // The rows are of type "button" because the list stands inside the dialog's form, where a plain
  // button would submit it.
  return (
    <div role="listbox" aria-label="Template to replace" class="flex max-h-48 flex-col overflow-y-auto">
      <For
        each={props.templates}
        fallback={<p class="text-muted-foreground">No templates to replace yet.</p>}
      >
        {(template) => (
          <button
            type="button"
            role="option"
            aria-selected={template.slug === props.chosen?.slug}
            class="flex items-center gap-3 rounded-md p-1.5 text-left hover:bg-accent aria-selected:bg-accent"
            onClick={() => props.onChoose(template)}
          >
            <CoverPicture class="w-16" address={template.cover} />
            <span class="min-w-0">
              <span class="block truncate text-sm">{template.title}</span>
              <span class="text-muted-foreground">
                Version {template.version}
                {template.status === "draft" && " | Draft"}
              </span>
            </span>
          </button>
        )}
      </For>
    </div>
  );
}
