/*
 * Lists the keys of common project commands under a few headings. The groups hold just command
 * names; label and keys are looked up by name when the list is drawn, so both follow the commands
 * themselves. That lookup waits until the engine parts are loaded, and until then the section
 * shows nothing.
 */
import { loadEngineParts } from "@canvas/run";
import { commandKeys, getCommand } from "@document/commands";
import { SettingsSection } from "@ui/controls";
import { Shortcut } from "@ui/kit";
import { createResource, For, Show } from "solid-js";

/** What most people do most often in a project, by the names of its commands. */
const GROUPS: readonly [title: string, ...commands: string[]][] = [
  [
    "Tools",
    "tool-move",
    "tool-hand",
    "tool-scene",
    "tool-text",
    "tool-rectangle",
    "tool-ellipse",
    "tool-pen",
  ],
  ["Edit", "undo", "redo", "copy", "paste", "duplicate", "group", "select-all"],
  ["Timeline", "play", "split", "playhead-to-start", "playhead-to-end", "sequence", "hide", "delete"],
  [
    "View and files",
    "zoom-in",
    "zoom-out",
    "zoom-to-fit",
    "zoom-to-selection",
    "import",
    "export-scene",
    "save",
  ],
];

/** The keys that work in a project, as its menus have them. */
export function ShortcutsSection() {
  // Carries no data, just the fact that loading is over: `isReady()` has no value before that.
  const [isReady] = createResource(async () => {
    await loadEngineParts();
    return true;
  });
  // `Show` holds back its content, so no command is looked up too early. The label is read from
  // the result without a test, so the names in `GROUPS` must be those of existing commands.
  return (
    <Show when={isReady()}>
      <SettingsSection title="Keys in a project" class="phone:hidden">
        <div class="grid gap-x-8 gap-y-5 sm:grid-cols-2">
          <For each={GROUPS}>
            {([title, ...commands]) => (
              <section>
                <h4 class="mb-1.5 font-medium">{title}</h4>
                <dl class="grid grid-cols-[1fr_auto] gap-y-1.5">
                  <For each={commands}>
                    {(name) => (
                      <>
                        <dt class="text-muted-foreground">{getCommand(name).label}</dt>
                        <dd class="text-right">
                          <Shortcut class="text-foreground text-xs">{commandKeys(name)}</Shortcut>
                        </dd>
                      </>
                    )}
                  </For>
                </dl>
              </section>
            )}
          </For>
        </div>
      </SettingsSection>
    </Show>
  );
}
