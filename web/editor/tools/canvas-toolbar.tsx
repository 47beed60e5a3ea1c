import { forwardWheelToCanvas } from "@document/camera";
import { commandKeys, getCommand, runCommand } from "@document/commands";
import { useLiveValue } from "@document/live";
import { EditorTool } from "@document/world/core";
import { isFeatureOff } from "@ground/settings";
import { useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createEffect, For, Show } from "solid-js";
import { openPromptInput, promptInputOpen, setPromptInputOpen } from "../generation/prompt-input";
import {
  lastShapeTool,
  type RailTool,
  railTool,
  rememberShapeTool,
  SHAPE_TOOLS,
  type ToolOutsideMenus,
  VIEW_TOOLS,
} from "./rail-tools";

const labelOf = ({ command }: RailTool) => getCommand(command).label;
const keysOf = ({ command }: RailTool) => commandKeys(command);

/** Each has a button below. The compiler names one that is missing. */
const { SCENE, PEN, TEXT }: Readonly<Record<ToolOutsideMenus, RailTool>> = {
  SCENE: railTool("SCENE"),
  PEN: railTool("PEN"),
  TEXT: railTool("TEXT"),
};

/** Floats at the bottom of the canvas and tells what the pointer does there. */
export function CanvasToolbar() {
  const { world } = useEngine();
  const tool = useLiveValue<EditorTool>(({ selection }) => selection.tool, world.selection.tool);
  const currentOf = (tools: readonly RailTool[]) => tools.find((known) => known.tool === tool());
  const choose = ({ command }: RailTool) => runCommand(world, command);
  createEffect(() => {
    const shape = currentOf(SHAPE_TOOLS);
    if (shape) rememberShapeTool(shape);
  });

  const ToolButton = (props: { shown: RailTool; pressed: boolean }) => (
    <TooltipIconButton
      icon={props.shown.icon}
      label={labelOf(props.shown)}
      shortcut={keysOf(props.shown)}
      pressed={props.pressed}
      size="icon-square"
      class="text-foreground"
      onClick={() => choose(props.shown)}
    />
  );
  const ToolMenu = (props: { label: string; tools: readonly RailTool[] }) => (
    <DropdownMenu placement="top">
      <DropdownMenuTrigger
        as={TooltipIconButton}
        icon={<Icon name="chevron-down" class="size-4 p-0" />}
        label={props.label}
        size="icon-select"
      />
      {/* With the focus back on the button, Space would open the menu again instead of playing. */}
      <DropdownMenuContent onCloseAutoFocus={() => queueMicrotask(() => world.canvas?.focus())}>
        <For each={props.tools}>
          {(listed) => (
            <DropdownMenuCheckboxItem checked={tool() === listed.tool} onChange={() => choose(listed)}>
              <Icon name={listed.icon} />
              {labelOf(listed)}
              <DropdownMenuShortcut>{keysOf(listed)}</DropdownMenuShortcut>
            </DropdownMenuCheckboxItem>
          )}
        </For>
      </DropdownMenuContent>
    </DropdownMenu>
  );

  return (
    <div
      role="toolbar"
      aria-label="Tools"
      // Who turns the canvas under it doesn't mean the whole page.
      on:wheel={{
        handleEvent: (event: WheelEvent) => forwardWheelToCanvas(event, event.currentTarget as Element),
        passive: false,
      }}
      class="absolute bottom-3 left-1/2 z-20 flex h-10 max-w-[calc(100%-1rem)] -translate-x-1/2 items-center overflow-x-auto rounded-xl [scrollbar-width:none] *:shrink-0 border bg-background px-1.5 shadow-lift"
    >
      <ToolButton shown={currentOf(VIEW_TOOLS) ?? VIEW_TOOLS[0]} pressed={!!currentOf(VIEW_TOOLS)} />
      <ToolMenu label="Select tool" tools={VIEW_TOOLS} />
      <Rule />
      <ToolButton shown={SCENE} pressed={tool() === EditorTool.SCENE} />
      <ToolButton shown={currentOf(SHAPE_TOOLS) ?? lastShapeTool()} pressed={!!currentOf(SHAPE_TOOLS)} />
      <ToolMenu label="Shape tools" tools={SHAPE_TOOLS} />
      <ToolButton shown={PEN} pressed={tool() === EditorTool.PEN || tool() === EditorTool.PATH_EDIT} />
      <ToolButton shown={TEXT} pressed={tool() === EditorTool.TEXT || tool() === EditorTool.TEXT_EDIT} />
      <Show when={!isFeatureOff("genai.toolbar-generate")}>
        <Rule />
        <TooltipIconButton
          icon="ai-generate"
          label="Generate with AI"
          pressed={promptInputOpen()}
          size="icon-square"
          class="text-foreground"
          onClick={() => (promptInputOpen() ? setPromptInputOpen(false) : openPromptInput())}
        />
      </Show>
    </div>
  );
}

const Rule = () => <span class="mx-1.5 h-4 w-px bg-border" />;
