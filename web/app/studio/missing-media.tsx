/*
 * Shows which media files are unavailable here or not saved to the account, and lets the person
 * repair them. The sync status and the world's assets yield a list of gaps; an effect turns a
 * changed list into a lasting toast, whose button puts that list into `shown` and so opens the
 * dialog. The rows come from this snapshot, but whether a row still needs work is read live, so a
 * repaired file stays listed with a check mark. The rows share one `busy` id, which disables their
 * buttons and keeps the dialog open while work runs.
 */
import { saveNow, syncStatus } from "@cloud/sync";
import { replaceMediaFile } from "@engine/media/import";
import { useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
  toast,
} from "@ui/kit";
import { createEffect, createSignal, For, onCleanup, Show } from "solid-js";

const NOTICE = "velk-missing-media";

/** What a person reads beside a file that only some of their devices can play. */
const REASONS: Record<string, string> = {
  download_failed: "Saved in your account, but this device could not download it.",
  pending: "It has not finished uploading from the device that added it.",
  sequence: "Image sequences must be opened on the device that has their folder.",
  too_large: "It plays here, but it exceeds the 2 GB upload limit.",
  quota: "It plays here, but your media storage is full.",
  unreadable: "Your account would not store it; usually its type is not accepted.",
};

/** The same on the other devices. */
const REASONS_ELSEWHERE: Record<string, string> = {
  too_large: "Only the device that added it can play it: it exceeds the 2 GB upload limit.",
  quota: "Only the device that added it can play it: your media storage is full.",
  unreadable: "Only the device that added it can play it: your account would not store it.",
};

/**
 * One row of the dialog, taken when the gaps were listed; it does not follow later changes of the
 * asset.
 */
interface MediaGapEntry {
  id: string;
  name: string;
  reason: string;
  /** It plays on this device. */
  isHere: boolean;
}

/**
 * Looks for the wording in three steps. With `quota` and `isHere` false the text for other devices
 * wins; `pending` has none there and falls back to `REASONS`; a code that neither table knows
 * reads as `unreadable`.
 */
const describeReason = ({ reason, isHere }: Pick<MediaGapEntry, "reason" | "isHere">) =>
  (isHere ? undefined : REASONS_ELSEWHERE[reason]) ?? REASONS[reason] ?? REASONS.unreadable;

/** Why files are missing, and what that means here. */
function describeMissing(files: readonly MediaGapEntry[]): { title: string; description: string } {
  const isOne = files.length === 1;
  const count = isOne ? "1 file is" : `${files.length} files are`;
  // `every` also holds for an empty list, so callers must pass at least one file; the effect below
  // returns early when there is none.
  if (files.every(({ isHere }) => isHere)) {
    return {
      title: `${count} not saved to your account`,
      description: isOne
        ? "It plays on this device, but your account would not store it, so other devices will not have it. Review files to see why."
        : "They play on this device, but your account would not store them, so other devices will not have them. Review files to see why.",
    };
  }
  // A specific text needs the same reason on every file. One `pending` beside one
  // `download_failed` keeps the general sentence.
  const areAll = (reason: string) => files.every((file) => file.reason === reason);
  let description = "Your scenes and timing are intact. Review each file to see what happened.";
  if (areAll("download_failed"))
    description = "The media is saved in your account, but this device could not download it.";
  if (areAll("pending")) description = "The media has not finished uploading from the device that added it.";
  return { title: `${count} unavailable on this device`, description };
}

/** Tells which media some device lacks, and lets the person bring it back. */
export function ReconnectMediaDialog() {
  const { world } = useEngine();
  const [shown, setShown] = createSignal<readonly MediaGapEntry[] | null>(null);
  const [busy, setBusy] = createSignal<string | null>(null);

  const missing = (): MediaGapEntry[] => {
    const status = syncStatus();
    if (status.kind !== "saved") return [];
    // An id whose asset is not in the world yields no row, so a row can rely on having a name.
    return [...status.missing].flatMap(([id, reason]) => {
      const asset = world.assets.get(id);
      // That it stays where its folder is was known when it was added.
      return asset && reason !== "sequence" ? [{ id, name: asset.name, reason, isHere: !asset.velkGap }] : [];
    });
  };
  // The row being worked on counts as open even if its gap disappears meanwhile, so its check mark
  // waits until the work has ended.
  const isOpen = (id: string) => busy() === id || missing().some((file) => file.id === id);

  // Key of the list that was last announced. It starts as the key of an empty list, so a first run
  // with nothing missing does nothing.
  let told = "";
  createEffect(() => {
    // `missing()` is empty during a save as well. Without this check each save would dismiss the
    // toast and forget what was told, and the same notice would be raised again afterwards.
    if (syncStatus().kind !== "saved") return;
    const files = missing();
    // Two files might give "a pending,b quota". The same ids and reasons in the same order raise
    // no second toast, while a changed reason does.
    const key = files.map(({ id, reason }) => `${id} ${reason}`).join();
    if (key === told) return;
    told = key;
    if (files.length === 0) return void toast.dismiss(NOTICE);
    const { title, description } = describeMissing(files);
    toast(title, {
      id: NOTICE,
      description,
      duration: Number.POSITIVE_INFINITY,
      action: { label: "Review files", onClick: () => setShown(files) },
    });
  });
  // The toast has no time limit, so it has to be taken down together with this component.
  onCleanup(() => toast.dismiss(NOTICE));

  // Runs one repair at a time. `busy` is cleared even when the work throws, as the dialog could
  // not be closed otherwise; the error still reaches the caller.
  async function bringBack(id: string, work: () => Promise<unknown>) {
    setBusy(id);
    try {
      await work();
    } finally {
      setBusy(null);
    }
  }
  const choose = (id: string) =>
    bringBack(id, async () => {
      const asset = world.assets.get(id);
      // Saves only after a file was really replaced; a falsy result leaves the gap as it was.
      if (asset && (await replaceMediaFile(world, asset))) await saveNow();
    });

  return (
    <Dialog open={shown() !== null} onOpenChange={(open) => !open && !busy() && setShown(null)}>
      <DialogContent showCloseButton={false}>
        <DialogHeader>
          <DialogTitle>Reconnect unavailable media</DialogTitle>
          <DialogDescription>
            Retry files already stored in your account, or choose an original file from this device. Scenes
            and timing stay unchanged.
          </DialogDescription>
        </DialogHeader>
        <ul class="max-h-80 overflow-y-auto">
          <For each={shown()}>
            {({ id, name, reason, isHere }) => (
              <li class="flex items-center gap-2 py-1">
                <span class="min-w-0 flex-1">
                  <span class="block truncate">{name}</span>
                  <span class="block text-muted-foreground">
                    {isOpen(id) ? describeReason({ reason, isHere }) : "Available again."}
                  </span>
                </span>
                <Show when={isOpen(id)} fallback={<Icon name="confirm-check" />}>
                  <Show when={reason === "download_failed"}>
                    <Button
                      variant="secondary"
                      disabled={busy() !== null}
                      onClick={() => void bringBack(id, () => saveNow(id))}
                    >
                      Retry download
                    </Button>
                  </Show>
                  <Button variant="secondary" disabled={busy() !== null} onClick={() => void choose(id)}>
                    Choose file
                  </Button>
                </Show>
              </li>
            )}
          </For>
        </ul>
        <DialogFooter>
          <Button variant="secondary" disabled={busy() !== null} onClick={() => setShown(null)}>
            Close
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
