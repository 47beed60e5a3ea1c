/*
 * Draws two rows of alignment buttons and, for several layers, a menu that spaces them evenly.
 * Nothing here knows the selection: the component passes an action's name with the world, and
 * alignSelection and distributeSelection find the layers themselves. The one thing read back from
 * the document is whether distributing is possible.
 */
import {
  type AlignAction,
  alignSelection,
  canDistribute,
  type DistributeAction,
  distributeSelection,
} from "@canvas/edit/align";
import { PanelSection, SegmentedToggle, useDocumentValue, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { Show } from "solid-js";

/**
 * The values are the very actions that alignSelection takes, and `as const` keeps them as literals
 * so that the toggles below can check them against AlignAction.
 */
const HORIZONTAL = [
  { value: "align-left", label: "Align left", icon: "horizontal-align-left" },
  { value: "align-center-horizontal", label: "Align horizontal centers", icon: "horizontal-align-center" },
  { value: "align-right", label: "Align right", icon: "horizontal-align-right" },
] as const;
const VERTICAL = [
  { value: "align-top", label: "Align top", icon: "vertical-align-top" },
  { value: "align-center-vertical", label: "Align vertical centers", icon: "vertical-align-center" },
  { value: "align-bottom", label: "Align bottom", icon: "vertical-align-bottom" },
] as const;

export function AlignSection(props: { multi: boolean }) {
  const world = useWorld();
  const align = (action: AlignAction) => alignSelection(world, action);
  // The value is null throughout, so no button stays pressed. Aligning is a single act and not a
  // state, and the same button can be pressed again after a layer has moved.
  return (
    <PanelSection title="Alignment">
      <div class="flex gap-2">
        <SegmentedToggle<AlignAction> items={HORIZONTAL} value={() => null} onChange={align} />
        <SegmentedToggle<AlignAction> items={VERTICAL} value={() => null} onChange={align} />
        <Show when={props.multi}>
          <DistributeMenu />
        </Show>
      </div>
    </PanelSection>
  );
}

function DistributeMenu() {
  const world = useWorld();
  // canDistribute is handed over uncalled, so the answer is worked out again as the document
  // changes and the menu follows.
  const enabled = useDocumentValue(canDistribute);
  // A plain function that returns an item, called while the menu's content is built. `enabled()`
  // is read inside the JSX, which keeps it live; reading it into a constant first would freeze it.
  const item = (
    action: DistributeAction,
    label: string,
    icon: `distribute-center-${"horizontal" | "vertical"}`,
  ) => (
    <DropdownMenuItem disabled={!enabled()} onSelect={() => distributeSelection(world, action)}>
      <Icon name={icon} />
      {label}
    </DropdownMenuItem>
  );
  // The same condition locks the trigger and the items, so an item can't be chosen if distributing
  // becomes impossible while the menu is open.
  return (
    <DropdownMenu placement="bottom-end">
      <DropdownMenuTrigger
        as={TooltipIconButton}
        icon="distribute-center-vertical"
        label="More options"
        disabled={!enabled()}
      />
      <DropdownMenuContent>
        {item("distribute-vertical", "Distribute vertical spacing", "distribute-center-vertical")}
        {item("distribute-horizontal", "Distribute horizontal spacing", "distribute-center-horizontal")}
      </DropdownMenuContent>
    </DropdownMenu>
  );
}
