/*
 * Shows the menu entry only while the signed-in person is an administrator. Choosing it publishes
 * nothing yet: it hands the project id to openTemplatePublish, the setter behind publishTarget.
 */
import { useAuth } from "@ui/controls";
import { DropdownMenuItem } from "@ui/kit";
import { Show } from "solid-js";
import { openTemplatePublish } from "../published/client";

/** For administrators alone. */
export function PublishTemplateMenuItem(props: { projectId: string; disabled: boolean }) {
  const auth = useAuth();
  return (
    <Show when={auth.isAdmin()}>
      <DropdownMenuItem disabled={props.disabled} onSelect={() => openTemplatePublish(props.projectId)}>
        Publish as project template…
      </DropdownMenuItem>
    </Show>
  );
}
