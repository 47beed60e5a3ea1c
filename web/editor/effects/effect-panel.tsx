import { attachComponent, detachComponent, hasComponent } from "@document/world/core";
import { FillBlendModeMenu } from "@editor/paints";
import {
  FloatingPanel,
  FloatingPanelClose,
  FloatingPanelContent,
  FloatingPanelHeader,
  FloatingPanelSeparator,
  FloatingPanelTitle,
  useDocumentValue,
  useWorld,
} from "@ui/controls";
import { TooltipIconButton } from "@ui/kit";
import { type JSX, Show } from "solid-js";

/** Of what is taller, the panel shows this much and scrolls. */
export const SCROLLED = "max-h-[min(640px,70vh)]";

/** Edits one effect or shader paint beside the section that lists it. */
export function EffectPanel(props: {
  effect: number;
  title: string;
  /** What tooltips call it. */
  noun: "effect" | "shader";
  width: number;
  anchor: () => HTMLElement | undefined;
  onClose: () => void;
  children: JSX.Element;
}) {
  const world = useWorld();
  const { Hidden } = world.components;
  const isHidden = useDocumentValue(() => hasComponent(world, props.effect, Hidden));
  return (
    <FloatingPanel anchorRef={props.anchor} width={props.width}>
      <FloatingPanelHeader>
        <FloatingPanelTitle>{props.title}</FloatingPanelTitle>
        <Show when={props.noun === "shader"}>
          <FillBlendModeMenu fillEid={props.effect} />
        </Show>
        <TooltipIconButton
          icon={isHidden() ? "eye-off" : "eye-on"}
          label={`${isHidden() ? "Show" : "Hide"} ${props.noun}`}
          class="text-muted-foreground hover:text-foreground"
          onClick={() => (isHidden() ? detachComponent : attachComponent)(world, props.effect, Hidden)}
        />
        <FloatingPanelClose onClose={props.onClose} />
      </FloatingPanelHeader>
      <FloatingPanelSeparator />
      <FloatingPanelContent class={SCROLLED}>{props.children}</FloatingPanelContent>
    </FloatingPanel>
  );
}
