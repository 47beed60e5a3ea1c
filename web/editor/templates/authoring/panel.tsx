/*
 * Shows the buttons with which a template is captured, saved as a draft, published, retracted or
 * deleted. The state and the steps come from usePresetAuthoring; the panel itself holds only
 * whether the question before deleting is open. While a step runs its label stands at the top and
 * the buttons for further steps are disabled. Copying the entry stays possible, as it doesn't go
 * through those steps.
 */
import { formatMoment } from "@ground/basics";
import { PanelSection, useWorld } from "@ui/controls";
import { Button, ConfirmDialog } from "@ui/kit";
import { createSignal, For, Show } from "solid-js";
import { copyPresetEntry } from "./entry";
import { usePresetAuthoring } from "./preset-authoring";

/**
 * The list is newest first, so these are the latest five. Older versions can't be published from
 * here.
 */
const SHOWN_VERSIONS = 5;

/** Makes a template of everybody's out of the one that an administrator has tuned. */
export function PresetAuthoringPanel(props: { host: number }) {
  const world = useWorld();
  // The host goes in as a function, so the slug and all that hangs on it follow when the panel is
  // given another layer.
  const preset = usePresetAuthoring(() => props.host);
  // Taking these out is fine because they are functions that are read later. Taking host out of
  // props would freeze its first value.
  const { running, slug, versions } = preset;
  const [isDeleting, setDeleting] = createSignal(false);
  // What runs is shared by all uses of the hook, so the buttons stay disabled even after another
  // layer is selected.
  const isBusy = () => running() !== null;
  // Disabling only shows that a step is under way; the hook itself refuses a second one.
  const Action = (action: { label: string; onPress: () => void }) => (
    <Button variant="secondary" class="w-full" disabled={isBusy()} onClick={() => action.onPress()}>
      {action.label}
    </Button>
  );
  // Cancel appears only while a film is made, since no other step has an abort controller. The
  // versions and what can be done with them appear once there is at least one. A published preset
  // offers retracting in place of deleting, so it has to be retracted before its draft can go.
  return (
    <PanelSection title="Template catalogue">
      <Show when={running()}>
        <div class="flex items-center text-muted-foreground text-xs">
          <p role="status" class="flex-1 font-figures">
            {running()}…
          </p>
          <Show when={preset.filming()}>
            {(stopping) => (
              <Button variant="ghost" size="small" onClick={() => stopping().abort()}>
                Cancel
              </Button>
            )}
          </Show>
        </div>
      </Show>
      <Button variant="secondary" class="w-full" onClick={() => void copyPresetEntry(world, props.host)}>
        Copy preset entry
      </Button>
      <Action label="Create poster" onPress={preset.createPoster} />
      <Action label={preset.hasFilm() ? "Re-create video" : "Create video"} onPress={preset.createVideo} />
      <Show when={preset.hasFilm()}>
        <Action label="Remove video (use the poster)" onPress={preset.removeVideo} />
      </Show>
      <Action label="Save draft" onPress={preset.saveDraft} />
      <Show when={versions().length}>
        <p class="break-words text-muted-foreground text-xs">
          {slug()}
          {preset.isPublished() && " | published"}
        </p>
        <For each={versions().slice(0, SHOWN_VERSIONS)}>
          {(version, at) => (
            <div class="flex items-center gap-2">
              <span class="min-w-0 flex-1 truncate font-figures text-xs">
                {formatMoment(version)}
                {at() === 0 && " | latest"}
              </span>
              <Button
                variant="secondary"
                size="small"
                disabled={isBusy()}
                onClick={() => void preset.publish(version)}
              >
                Publish
              </Button>
            </div>
          )}
        </For>
        <Show
          when={preset.isPublished()}
          fallback={
            <Button variant="ghost" size="small" disabled={isBusy()} onClick={() => setDeleting(true)}>
              Delete draft
            </Button>
          }
        >
          <Button variant="ghost" size="small" disabled={isBusy()} onClick={() => void preset.retract()}>
            Retract from catalog
          </Button>
        </Show>
      </Show>
      <ConfirmDialog
        open={isDeleting()}
        onClose={() => setDeleting(false)}
        title={`Delete the “${slug()}” draft?`}
        description="Every saved version goes and the tile leaves the Templates panel. The frame on your canvas stays. This can’t be undone."
        confirmLabel="Delete draft"
        cancelLabel="Keep it"
        destructive
        onConfirm={() => {
          // Closes at once instead of waiting for the service; progress then shows in the status
          // line.
          setDeleting(false);
          // Needs no handling of its own, because the step reports its failures in notices.
          void preset.deleteDraft();
        }}
      />
    </PanelSection>
  );
}
