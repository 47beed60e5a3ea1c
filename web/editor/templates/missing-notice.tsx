/*
 * Shows a panel section for those selected templates that count as missing, and offers to replace
 * or delete them. What is missing is worked out anew for the count, the replacement and the
 * deletion, so a press acts on the state at that moment. A mount counts when it or one of its
 * ancestors is selected, which lets a selected layer reach the templates inside it.
 */
import { deleteLayers } from "@document/commands";
import { ancestorsOf, type EditorWorld, selectEntitiesOnly } from "@document/world/core";
import { isTemplateMissing, listTemplateMounts } from "@templates/programs";
import { PanelSection, useDocumentValue, useWorld } from "@ui/controls";
import { Button } from "@ui/kit";
import { Show } from "solid-js";
import { openSidePanelTab } from "../side-panel-tabs";

/** The templates among and within some layers that can't be shown. */
const missingIn = (world: EditorWorld, selection: ReadonlySet<number>) =>
  listTemplateMounts(world).filter(
    (mount) =>
      isTemplateMissing(world, mount) &&
      [mount, ...ancestorsOf(world, mount)].some((eid) => selection.has(eid)),
  );

/** Offers what can be done about selected templates that couldn't be loaded. */
export function TemplatesMissingNotice(props: { selection: ReadonlySet<number> }) {
  const world = useWorld();
  // A count of 0 is falsy, so the section below disappears without a check of its own.
  const count = useDocumentValue(() => missingIn(world, props.selection).length);
  const select = () => selectEntitiesOnly(world, missingIn(world, props.selection));
  const them = () => (count() === 1 ? "it" : "them");
  return (
    <Show when={count()}>
      <PanelSection title={count() === 1 ? "Template missing" : `${count()} templates missing`}>
        <p class="text-muted-foreground text-pretty">
          {count() === 1 ? "This template" : "These templates"} couldn’t be loaded and can’t be restored.
          Replace {them()} with a template, or delete {them()}.
        </p>
        <div class="grid grid-cols-2 gap-2">
          <Button
            variant="secondary"
            onClick={() => {
              // The selection is narrowed before the tab opens: placeOrReplace changes templates
              // only while nothing but templates is selected.
              select();
              openSidePanelTab("templates");
            }}
          >
            Replace
          </Button>
          <Button variant="ghost" onClick={() => deleteLayers(world, missingIn(world, props.selection))}>
            Delete
          </Button>
        </div>
      </PanelSection>
    </Show>
  );
}
