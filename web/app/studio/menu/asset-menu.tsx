/*
 * Menu entries that hand the open world to the media chores: download all, remove duplicates,
 * remove unused.
 */
import { useEngine } from "@ui/controls";
import { DropdownMenuItem, DropdownMenuSeparator } from "@ui/kit";

/**
 * Imported when an entry is chosen, so the menu opens without loading that code. Later calls get
 * the same module.
 */
const maintenance = () => import("../media-maintenance");

export function StudioAssetMenu() {
  const { world } = useEngine();
  return (
    <>
      <DropdownMenuItem onSelect={async () => (await maintenance()).downloadProjectMedia(world)}>
        Download all assets…
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={async () => (await maintenance()).removeDuplicateMedia(world)}>
        Remove duplicated media…
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={async () => (await maintenance()).removeUnusedMedia(world)}>
        Remove unused media…
      </DropdownMenuItem>
    </>
  );
}
