/*
 * Shows a row with an Update button while there is an update for the edited template, and nothing
 * otherwise. One memo holds the result of the check: it decides whether the row appears and which
 * sentences its tooltip gets. A click runs the update and confirms it with a toast.
 */
import { keysLabel } from "@document/commands";
import { checkTemplateUpdate, updateTemplate } from "@templates/programs";
import { useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, Tooltip, TooltipContent, TooltipTrigger, toast } from "@ui/kit";
import { createMemo, Show } from "solid-js";
import type { EditedTemplate } from "./edited-template";

const WHAT =
  "This template was built with an older version of its code. Updating rebuilds it with the current one — your settings, images and layers stay.";
const GAINS = {
  loop: "Its loop length may change.",
  "new-controls": "It also gains controls added since it was built.",
};

/** Offers to bring a template up to date that was made with an older version of its family. */
export function TemplateUpdateNotice(props: { edited: EditedTemplate }) {
  const world = useWorld();
  const { host } = props.edited;
  // Without a template the memo is null, which hides the row and spares the check.
  const update = createMemo(() => (props.edited.template() ? checkTemplateUpdate(world, host) : null));
  // With no update this gives undefined, which the tooltip's filter drops just as it drops false.
  const isGained = (reason: keyof typeof GAINS) => update()?.reasons.includes(reason);
  const runTemplateUpdate = () => {
    // The toast depends on what the update returns: a falsy result shows no message.
    if (updateTemplate(world, host))
      toast.success("Template updated", { description: `Press ${keysLabel("Mod+Z")} to undo.` });
  };
  return (
    <Show when={update()}>
      <div class="flex items-center gap-1 border-t py-2 pr-2 pl-2">
        <Icon name="rerun" class="text-muted-foreground" />
        <span class="min-w-0 flex-1 truncate">A newer version is ready</span>
        <Tooltip>
          <TooltipTrigger as={Button} variant="ghost" class="px-2" onClick={runTemplateUpdate}>
            Update
          </TooltipTrigger>
          <TooltipContent>
            {[WHAT, isGained("loop") && GAINS.loop, isGained("new-controls") && GAINS["new-controls"]]
              .filter(Boolean)
              .join(" ")}
          </TooltipContent>
        </Tooltip>
      </div>
    </Show>
  );
}
