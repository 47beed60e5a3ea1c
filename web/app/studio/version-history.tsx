import { requestRestore } from "@cloud/sync";
import { listCloudVersions } from "@engine/cloud/studio";
import { type LocalBackup, listLocalBackups, type RestoreRequest } from "@engine/store";
import { useEngine } from "@ui/controls";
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
import { createResource, createSignal, For, type JSX, onCleanup, Show } from "solid-js";
import { formatAgo } from "../dashboard/project-list";

const [isOpen, setIsOpen] = createSignal(false);
export const openVersionHistory = () => void setIsOpen(true);

const BACKUP_TITLES: Record<string, string> = {
  "adopt-cloud": "Before loading the account version",
  merge: "Before updating with the account version",
};

function formatBackupSize(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
}

/** The copies of the open project in the account and on this device, to go back to. */
export function VersionHistoryDialog() {
  const { world } = useEngine();
  const { projectId } = world;
  const [isRestoring, setIsRestoring] = createSignal(false);
  onCleanup(() => setIsOpen(false));
  // Without a first value the whole editor would wait for them.
  const [versions] = createResource(isOpen, () => listCloudVersions(projectId).catch(() => null), {
    initialValue: null,
  });
  const [backups] = createResource(isOpen, () => listLocalBackups(projectId).catch((): LocalBackup[] => []), {
    initialValue: [],
  });

  async function restore(request: RestoreRequest) {
    setIsRestoring(true);
    try {
      await requestRestore(world, request);
    } catch (error) {
      console.warn("[velk/cloud] a version could not be asked for", error);
      toast.error("Couldn’t restore that version", { description: "Try again." });
      setIsRestoring(false);
    }
  }

  const Row = (props: { title: string; detail: string; request?: RestoreRequest }): JSX.Element => (
    <li class="flex items-center gap-2 py-1">
      <span class="min-w-0 flex-1">
        <span class="block truncate">{props.title}</span>
        <span class="block truncate text-muted-foreground first-letter:uppercase">{props.detail}</span>
      </span>
      <Show when={props.request} fallback={<span class="px-2 text-muted-foreground">Current</span>}>
        {(request) => (
          <Button
            variant="secondary"
            disabled={isRestoring()}
            aria-label={`Restore ${props.title}`}
            onClick={() => void restore(request())}
          >
            Restore
          </Button>
        )}
      </Show>
    </li>
  );

  return (
    <Dialog open={isOpen()} onOpenChange={(open) => !isRestoring() && setIsOpen(open)}>
      <DialogContent showCloseButton={false}>
        <DialogHeader>
          <DialogTitle>Version history</DialogTitle>
          <DialogDescription>
            Restoring makes that copy this project’s contents and saves it as a new version, so the one you
            are on now stays in this list.
          </DialogDescription>
        </DialogHeader>
        <div class="max-h-80 overflow-y-auto">
          <h3 class="font-medium">In your account</h3>
          <Show when={!versions.loading} fallback={<p class="text-muted-foreground">Reading…</p>}>
            <ul>
              <For
                each={versions.latest}
                fallback={
                  <li class="text-muted-foreground">
                    {versions.latest
                      ? "No saved versions yet."
                      : "Could not reach your account, so only copies kept on this device are shown."}
                  </li>
                }
              >
                {({ version, created_at, bytes }, at) => (
                  <Row
                    title={`Version ${version}`}
                    detail={`${formatAgo(created_at)} | ${formatBackupSize(bytes)}`}
                    request={at() === 0 ? undefined : { kind: "cloud-version", version }}
                  />
                )}
              </For>
            </ul>
          </Show>
          <Show when={backups.latest.length}>
            <h3 class="mt-4 font-medium">Kept on this device</h3>
            <p class="text-muted-foreground">
              These hold the document only. Media added but never uploaded is not in them.
            </p>
            <ul>
              <For each={backups.latest}>
                {({ id, reason, takenAt, entities }) => (
                  <Row
                    title={BACKUP_TITLES[reason] ?? "Before an earlier restore"}
                    detail={`${formatAgo(takenAt)} | ${entities} ${entities === 1 ? "layer" : "layers"}`}
                    request={{ kind: "local-backup", backupId: id }}
                  />
                )}
              </For>
            </ul>
          </Show>
        </div>
        <DialogFooter>
          <Button variant="secondary" disabled={isRestoring()} onClick={() => setIsOpen(false)}>
            Close
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
