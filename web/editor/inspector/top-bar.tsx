/*
 * Shows the zoom of the canvas as a percentage, with a menu to change it, beside the export menu.
 * The percentage follows the camera live. Fixed targets are turned into a factor for the camera,
 * while the other entries run registered commands by name.
 */
import { commandKeys, getCommand, isCommandEnabled, runCommand } from "@document/commands";
import { useLiveValue } from "@document/live";
import { ExportMenu } from "@export/panels";
import { useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuPortal,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuTrigger,
} from "@ui/kit";

/**
 * The percentage shown while the camera yields no finite number.
 */
const UNKNOWN_ZOOM = 72;

/** Above the properties: how near the canvas is seen, and the way to a film. */
export function InspectorTopBar() {
  return (
    <header class="flex h-12 shrink-0 items-center justify-between pr-2 pl-1.5 text-xs">
      <ZoomControl />
      <ExportMenu />
    </header>
  );
}

function ZoomControl() {
  const { camera, world } = useEngine();
  // The length of the pair, so signs don't matter: 0 and -2 give 2, which reads 200%.
  const level = () => Math.hypot(world.camera.a, world.camera.b);
  const percent = () => {
    const shown = Math.round(level() * 100);
    return Number.isFinite(shown) ? shown : UNKNOWN_ZOOM;
  };
  const zoom = useLiveValue(percent, percent());
  const zoomTo = (target: number) => {
    // The camera takes a factor relative to the present zoom: from 0.8 to 200% it is 2 / 0.8 =
    // 2.5. The exact level is used, not the rounded percentage. A level of zero gives infinity,
    // and the request is dropped.
    const factor = target / 100 / level();
    if (Number.isFinite(factor)) camera.zoomBy(factor);
  };
  return (
    <DropdownMenu placement="bottom-start">
      <DropdownMenuTrigger
        as={Button}
        variant="ghost"
        class="gap-0 pr-0.5 pl-1.5 font-figures"
        aria-label={`Zoom ${zoom()}%`}
      >
        {zoom()}%
        <Icon name="chevron-down" class="size-4 p-0 text-muted-foreground" />
      </DropdownMenuTrigger>
      <DropdownMenuPortal>
        <DropdownMenuContent class="w-47">
          <ZoomCommand name="zoom-in" />
          <ZoomCommand name="zoom-out" />
          <DropdownMenuItem onSelect={() => zoomTo(50)}>Zoom to 50%</DropdownMenuItem>
          <ZoomCommand name="zoom-reset" />
          <DropdownMenuItem onSelect={() => zoomTo(200)}>Zoom to 200%</DropdownMenuItem>
          <DropdownMenuSeparator />
          <ZoomCommand name="zoom-to-fit" />
          <ZoomCommand name="zoom-to-selection" />
        </DropdownMenuContent>
      </DropdownMenuPortal>
    </DropdownMenu>
  );
}

/**
 * Label, shortcut and availability all come from the command, so the name must be a registered
 * one.
 */
function ZoomCommand(props: { name: string }) {
  const { world } = useEngine();
  return (
    <DropdownMenuItem
      disabled={!isCommandEnabled(world, props.name)}
      onSelect={() => runCommand(world, props.name)}
    >
      {getCommand(props.name).label}
      <DropdownMenuShortcut>{commandKeys(props.name)}</DropdownMenuShortcut>
    </DropdownMenuItem>
  );
}
