/*
 * Shows the bar above an open project and lets the name be edited in place. The field holds a
 * draft only from the first input until the blur; otherwise it follows the stored name. Enter and
 * Escape both end in a blur, so saving has one way in, and Escape merely drops the draft first.
 */
import { PresenceFaces } from "@cloud/live";
import { ShareButton } from "@cloud/share";
import { renameProject } from "@document/store";
import { useEngine } from "@ui/controls";
import { Input, toast } from "@ui/kit";
import { createSignal } from "solid-js";
import { StudioMenuBar } from "./menu/studio-menu-bar";
import { ensureProjectRegistered } from "./project-content";
import { useProjectName } from "./project-name";
import { SyncStatusIndicator } from "./sync-badge";

/** The menu, with the way home, and the project's name. */
export function ProjectHeaderBar() {
  const { projectId } = useEngine().world;
  return (
    <header class="flex h-12 shrink-0 items-center px-2">
      <StudioMenuBar />
      <ProjectNameField />
      <SyncStatusIndicator />
      <PresenceFaces />
      <ShareButton projectId={projectId} />
    </header>
  );
}

export function ProjectNameField() {
  const { projectId } = useEngine().world;
  const name = useProjectName(projectId);
  /** What is being written: a name that arrives meanwhile must not get into it. */
  const [draft, setDraft] = createSignal<string | null>(null);
  async function save(field: HTMLInputElement) {
    const next = draft()?.trim();
    // Without a draft the value binding falls back to the old name, so the typed one is written
    // into the field after this and stands there while the rename runs.
    setDraft(null);
    // It may read as before, and then nothing else puts the name back.
    field.value = next || name();
    // With the name Film, a draft of " Film " trims to the same and ends here, as do a blank draft
    // and a blur without one.
    if (!next || next === name()) return;
    try {
      await ensureProjectRegistered(projectId);
      await renameProject(projectId, next);
    } catch {
      field.value = name();
      toast.error("Couldn’t save the project name", { description: "Try again." });
    }
  }
  return (
    <h1 class="flex min-w-16 flex-1">
      <Input
        class="flex-1 text-ellipsis bg-transparent px-1 font-medium text-base hover:bg-input focus:bg-input"
        title={name()}
        data-velk-project-name={projectId}
        aria-label="Project name"
        placeholder="Project name"
        value={draft() ?? name()}
        onInput={(event) => setDraft(event.currentTarget.value)}
        onKeyDown={(event) => {
          event.stopPropagation();
          // An Enter that confirms a word in an input method must not end the edit.
          if (event.isComposing) return;
          if (event.key === "Escape") setDraft(null);
          if (event.key === "Enter" || event.key === "Escape") event.currentTarget.blur();
        }}
        onFocus={(event) => event.currentTarget.select()}
        onBlur={(event) => void save(event.currentTarget)}
      />
    </h1>
  );
}
