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
} from "@ui/kit";
import { For, Show } from "solid-js";
import { createMissingMedia, describeReason, type Work } from "./missing-media";

/** Tells which media some device lacks, and lets the person bring it back. */
export function ReconnectMediaDialog() {
  const { shown, close, busy, isOpen, choose, download, restore } = createMissingMedia(useEngine().world);

  /** Does one thing with one file at a time. */
  const WorkButton = (props: { id: string; label: string; work: Work; perform: (id: string) => unknown }) => (
    <Button variant="secondary" disabled={busy() !== null} onClick={() => void props.perform(props.id)}>
      {busy()?.id === props.id && busy()?.work === props.work ? props.work : props.label}
    </Button>
  );

  return (
    <Dialog open={shown() !== null} onOpenChange={(open) => !open && close()}>
      <DialogContent showCloseButton={false}>
        <DialogHeader>
          <DialogTitle>Reconnect unavailable media</DialogTitle>
          <DialogDescription>
            Retry files already stored in your account, restore AI media from Studio, or choose an original
            file from this device. Scenes and timing stay unchanged.
          </DialogDescription>
        </DialogHeader>
        {/* A long list ends in half a row, so that one sees that it goes on. */}
        <ul class="max-h-75 overflow-y-auto">
          <For each={shown()}>
            {(file) => (
              <li class="flex items-center gap-2 py-1">
                <span class="min-w-0 flex-1">
                  <span class="block truncate" title={file.name}>
                    {file.name}
                  </span>
                  <span class="block text-muted-foreground">
                    {isOpen(file.id) ? describeReason(file) : "Available again."}
                  </span>
                </span>
                <Show when={isOpen(file.id)} fallback={<Icon name="confirm-check" />}>
                  <Show when={file.reason === "download_failed"}>
                    <WorkButton id={file.id} label="Retry download" work="Downloading…" perform={download} />
                  </Show>
                  <Show when={file.isGenerated && !file.isHere}>
                    <WorkButton
                      id={file.id}
                      label="Restore from Studio"
                      work="Restoring…"
                      perform={restore}
                    />
                  </Show>
                  {/* An image sequence is a folder, which is imported again. */}
                  <Show when={file.reason !== "sequence"}>
                    <WorkButton id={file.id} label="Choose file" work="Choosing…" perform={choose} />
                  </Show>
                </Show>
              </li>
            )}
          </For>
        </ul>
        <DialogFooter>
          <Button variant="secondary" disabled={busy() !== null} onClick={close}>
            Close
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  );
}
