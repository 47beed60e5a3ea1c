import { markAssetsChanged } from "@document/sources";
import { refreshAssetMedia } from "@picture/media/shown";
import { useEngine } from "@ui/controls";
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "@ui/kit";
import { createEffect, createSignal } from "solid-js";

/** A file or folder outside the page's own storage, which the browser may close to the page. */
interface GuardedHandle {
  queryPermission(options: { mode: "read" }): Promise<PermissionState>;
  requestPermission(options: { mode: "read" }): Promise<PermissionState>;
}
const isGuarded = (handle: unknown): handle is GuardedHandle =>
  typeof (handle as Partial<GuardedHandle> | undefined)?.queryPermission === "function";
const READ = { mode: "read" } as const;

/** The browser asks about one file after the other. */
async function ensureFilePermissions(handles: readonly GuardedHandle[]): Promise<void> {
  for (const handle of handles) {
    if ((await handle.queryPermission(READ).catch(() => "prompt")) === "granted") continue;
    await handle.requestPermission(READ).catch(() => {});
  }
}

/** Asks for media files that the browser has closed to the page since they were added. */
export function RestoreAccess() {
  const engine = useEngine();
  const { world } = engine;
  const [closed, setClosed] = createSignal<GuardedHandle[]>([]);
  const [isOpen, setIsOpen] = createSignal(false);
  const [isAsking, setIsAsking] = createSignal(false);

  async function findClosed() {
    const held = [...world.assets.values()].flatMap(({ handle, directoryHandle, type }): unknown[] =>
      type === "SEQUENCE" ? [handle, directoryHandle] : [handle],
    );
    const handles = held.filter(isGuarded);
    const states = await Promise.all(
      handles.map((handle) => handle.queryPermission(READ).catch(() => "granted")),
    );
    setClosed(handles.filter((_, at) => states[at] !== "granted"));
    setIsOpen(closed().length > 0);
  }
  createEffect(() => engine.initialized && void findClosed());

  async function grant() {
    setIsAsking(true);
    await ensureFilePermissions(closed());
    setIsAsking(false);
    close();
  }

  /** Whatever was granted, all media is read again with what may be read now. */
  function close() {
    if (!isOpen()) return;
    setIsOpen(false);
    for (const id of world.assets.keys()) refreshAssetMedia(world, id);
    markAssetsChanged(world);
  }

  return (
    <Dialog open={isOpen()} onOpenChange={(open) => !open && close()}>
      <DialogContent showCloseButton={false}>
        <img
          class="-mx-4 -mt-4 w-[calc(100%+2rem)] max-w-none"
          src="/velk/permission-dialog-header.png"
          alt="Restore access to your media"
          width={448}
          height={152}
        />
        <DialogHeader>
          <DialogTitle>Restore access to your files</DialogTitle>
          <DialogDescription>
            This project references {closed().length} {closed().length === 1 ? "file" : "files"} from your
            filesystem. Grant access to load them. Enable{" "}
            <strong class="font-medium text-foreground">Allow on every visit</strong> in your browser settings
            to avoid this dialog in the future.
          </DialogDescription>
        </DialogHeader>
        <DialogFooter>
          <Button disabled={isAsking()} onClick={grant}>
            Grant access
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
