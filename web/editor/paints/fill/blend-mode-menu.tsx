/*
 * Lets the user try out and pick a blend mode for a fill and those that follow it. Focusing an
 * item hands all the fills to one preview object; picking it ends the preview and then writes the
 * mode to each fill in one history transaction. Closing the menu ends the preview as well, so
 * leaving without a choice writes no mode from here.
 */
import { BlendMode, setComponent } from "@document/world/core";
import { BLEND_CHOICES, createBlendPreview } from "@editor/layers";
import { useDocumentValue, useWorld } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { For, Show } from "solid-js";

/** How one fill blends with what lies below it. Pointing at a mode shows it on the canvas. */
export function FillBlendModeMenu(props: {
  fillEid: number;
  /** Fills of other layers that follow this one. */
  alsoFills?: readonly number[];
}) {
  const world = useWorld();
  const preview = createBlendPreview(world);
  // Asked for fillEid alone: when the fills differ, the tick and the trigger's icon show the mode
  // of this one.
  const chosen = useDocumentValue(() => preview.modeOf(props.fillEid));

  const fills = () => [props.fillEid, ...(props.alsoFills ?? [])];
  const choose = (blendMode: BlendMode) => {
    // An item is focused before it is picked, so a preview may still be running; it ends before
    // the modes are compared and written.
    preview.end();
    // No transaction opens when every fill already has the mode. If one has it and another
    // doesn't, both are written.
    if (fills().every((fill) => preview.modeOf(fill) === blendMode)) return;
    world.history.transaction("Blend mode", () => {
      for (const fill of fills()) setComponent(world, fill, world.components.Appearance, { blendMode });
    });
  };
  return (
    <DropdownMenu placement="bottom-end" onOpenChange={(open) => !open && preview.end()}>
      <DropdownMenuTrigger
        as={TooltipIconButton}
        icon={chosen() === BlendMode.SOURCE_OVER ? "blending-mode-default" : "blending-mode-set"}
        label="Blend mode"
      />
      <DropdownMenuContent class="overscroll-contain">
        <For each={BLEND_CHOICES}>
          {({ mode, label, startsFamily }) => (
            <>
              <Show when={startsFamily}>
                <DropdownMenuSeparator />
              </Show>
              <DropdownMenuItem
                class="pl-0.5"
                onFocus={() => preview.show(fills(), mode)}
                onSelect={() => choose(mode)}
              >
                <CheckSlot checked={mode === chosen()} />
                {label}
              </DropdownMenuItem>
            </>
          )}
        </For>
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** The mark of the chosen item; the others keep its place free. */
export const CheckSlot = (props: { checked: boolean }) => (
  <Show when={props.checked} fallback={<span class="size-6 shrink-0" />}>
    <Icon name="confirm-check" class="text-muted-foreground group-data-[highlighted]/item:text-inherit" />
  </Show>
);
