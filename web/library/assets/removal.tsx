import { mediaUseLabel, scanMediaInUse } from "@canvas/edit/media-uses";
import { type AssetRecord, recordingCompanions } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { removeMediaAssets } from "@picture/media/import";
import { ConfirmDialog, tellFailure, toast } from "@ui/kit";
import { createSignal, For, onCleanup, Show } from "solid-js";

export interface RemovalSummary {
  names: string[];
  /** Where those in use are shown. */
  where: string[];
  /** The folder that is deleted with the files in it. */
  folder?: string;
}

/** A recording goes with the film of its camera. */
function withCompanions(
  world: EditorWorld,
  assets: readonly Pick<AssetRecord, "id" | "name">[],
): Pick<AssetRecord, "id" | "name">[] {
  const companions = recordingCompanions(world.assets.values());
  const all = assets.flatMap((asset) => [asset, companions.get(asset.id) ?? []].flat());
  return all.filter(({ id }, at) => all.findIndex((other) => other.id === id) === at);
}

/** For each file in use one line that says where. */
async function describeMediaUses(
  world: EditorWorld,
  files: readonly Pick<AssetRecord, "id" | "name">[],
): Promise<string[]> {
  const inUse = await scanMediaInUse(world);
  return files.flatMap(({ id, name }) => {
    const uses = (inUse.get(id) ?? []).filter(({ deleted }) => !deleted);
    if (uses.length === 0) return [];
    const captions = [...new Set(uses.map((use) => mediaUseLabel(use, name)))];
    if (files.length > 1) return `${name} — ${captions.join(", ")}`;
    return captions.length === 1
      ? `Used in ${captions[0]}`
      : `Used in ${captions.length} places: ${captions.join(", ")}`;
  });
}

/** What would be lost with the files; null, after telling why, when that can't be found out. */
export async function summarizeRemoval(
  world: EditorWorld,
  assets: readonly Pick<AssetRecord, "id" | "name">[],
): Promise<RemovalSummary | null> {
  try {
    const where = await describeMediaUses(world, withCompanions(world, assets));
    return { names: assets.map(({ name }) => name), where };
  } catch (error) {
    tellFailure("Couldn’t check what is using this media")(error);
    return null;
  }
}

/** Takes media out of the project, as one undo step, once the person has agreed. */
export async function removeMediaFromProject(
  world: EditorWorld,
  assets: readonly AssetRecord[],
): Promise<void> {
  if (assets.length === 0) return;
  const summary = await summarizeRemoval(world, assets);
  if (!summary || !(await askRemoveFromProject(summary))) return;
  try {
    await removeMediaAssets(world, ...withCompanions(world, assets).map(({ id }) => id));
    const many = assets.length > 1;
    toast.success(
      many ? `Removed ${assets.length} media files from this project` : "Removed from this project",
    );
  } catch (error) {
    tellFailure("Couldn’t finish removing from this project")(error);
  }
}

const [request, setRequest] = createSignal<{ summary: RemovalSummary; answer(agreed: boolean): void } | null>(
  null,
);

/** Asks in the dialog that the media panel shows. */
export function askRemoveFromProject(summary: RemovalSummary): Promise<boolean> {
  request()?.answer(false);
  // Whoever has left meanwhile would be asked the next time.
  if (hosts().length === 0) return Promise.resolve(false);
  return new Promise((answer) => setRequest({ summary, answer }));
}

function titleOf({ names, folder }: RemovalSummary): string {
  const files = names.length === 1 ? `“${names[0]}”` : `${names.length} media files`;
  return folder === undefined
    ? `Remove ${files} from this project?`
    : `Delete the folder “${folder}” with ${files}?`;
}

/** The media panel and the library over it both show the dialog: only the upper one does so at a time. */
const [hosts, setHosts] = createSignal<readonly symbol[]>([]);

export function RemoveFromProjectConfirmDialog() {
  const host = Symbol();
  setHosts((before) => [...before, host]);
  onCleanup(() => setHosts((before) => before.filter((other) => other !== host)));
  const close = (agreed: boolean) => {
    const pending = request();
    setRequest(null);
    pending?.answer(agreed);
  };
  onCleanup(() => close(false));
  const summary = () => (hosts().at(-1) === host ? request()?.summary : undefined);
  return (
    <Show when={summary()}>
      {(asked) => (
        <ConfirmDialog
          open
          onClose={() => close(false)}
          title={<span class="wrap-anywhere">{titleOf(asked())}</span>}
          description={
            asked().where.length
              ? "Layers that show nothing else are deleted too. Undo brings everything back."
              : asked().names.length > 1
                ? "No layer uses them. Undo brings them back."
                : "No layer uses it. Undo brings it back."
          }
          confirmLabel={asked().folder === undefined ? "Remove" : "Delete"}
          destructive
          onConfirm={() => close(true)}
        >
          <Show when={asked().where.length}>
            <ul class="wrap-anywhere flex max-h-40 flex-col gap-1 overflow-y-auto text-xs">
              <For each={asked().where}>{(line) => <li>{line}</li>}</For>
            </ul>
          </Show>
        </ConfirmDialog>
      )}
    </Show>
  );
}
