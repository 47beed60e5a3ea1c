import { isOfTeamNow, restoreGeneratedFile, saveNow, syncStatus } from "@cloud/sync";
import { readAssetFile } from "@document/sources";
import type { EditorWorld } from "@document/world/core";
import { replaceMediaFile } from "@picture/media/import";
import { toast, userFacingErrorMessage } from "@ui/kit";
import { createEffect, createMemo, createSignal, onCleanup } from "solid-js";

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
  quota: "Only the device that added it can play it: that account’s media storage is full.",
  unreadable: "Only the device that added it can play it: your account would not store it.",
};

export interface MediaGapEntry {
  id: string;
  name: string;
  reason: string;
  /** It plays on this device. */
  isHere: boolean;
  /** No device has it any more, as far as anybody knows. */
  isLost?: boolean;
  isGenerated: boolean;
}

const LOST =
  "Its file is gone from this device, and it was never saved to your account. Only the original file can reconnect it.";

export function describeReason({ reason, isHere, isLost, isGenerated }: MediaGapEntry): string {
  const known = (isHere ? undefined : REASONS_ELSEWHERE[reason]) ?? REASONS[reason] ?? REASONS.unreadable!;
  const text = isLost ? LOST : known;
  return isGenerated ? `Created with AI in Studio | ${text}` : text;
}

/** Ways to bring a file back, by what their buttons say meanwhile. */
export type Work = "Choosing…" | "Downloading…" | "Restoring…";

const OTHER_WAY = "Try again or choose a local copy.";

/** Why files are missing, and what that means here. */
function describeMissing(files: readonly MediaGapEntry[]): { title: string; description: string } {
  const isOne = files.length === 1;
  const count = isOne ? "1 file is" : `${files.length} files are`;
  if (files.every(({ isHere }) => isHere)) {
    return {
      title: `${count} not saved to your account`,
      description: isOne
        ? "It plays on this device, but your account would not store it, so other devices will not have it. Review files to see why."
        : "They play on this device, but your account would not store them, so other devices will not have them. Review files to see why.",
    };
  }
  const areAll = (reason: string) => files.every((file) => file.reason === reason);
  let description = "Your scenes and timing are intact. Review each file to see what happened.";
  if (areAll("download_failed"))
    description = "The media is saved in your account, but this device could not download it.";
  if (areAll("sequence")) description = REASONS.sequence!;
  if (areAll("pending")) description = "The media has not finished uploading from the device that added it.";
  return { title: `${count} unavailable on this device`, description };
}

/** Somebody in the team is still bringing these, and may have left the project meanwhile. */
function describeUpload(files: readonly MediaGapEntry[]): { title: string; description: string } | null {
  if (!isOfTeamNow() || !files.every(({ reason }) => reason === "pending")) return null;
  const isOne = files.length === 1;
  return {
    title: isOne ? "1 file is still being uploaded" : `${files.length} files are still being uploaded`,
    description: `${isOne ? "It" : "They"}’ll show here when that finishes. Nothing to do on your side.`,
  };
}

/** Stands until the files are back, or the person has looked through them. */
function MediaUnavailableNotice(files: readonly MediaGapEntry[], onReview: () => void): void {
  const upload = describeUpload(files);
  const { title, description } = upload ?? describeMissing(files);
  toast(title, {
    id: NOTICE,
    description,
    duration: Number.POSITIVE_INFINITY,
    action: upload
      ? { label: "OK", onClick: () => toast.dismiss(NOTICE) }
      : { label: "Review files", onClick: onReview },
  });
}

/** Tells which media some device lacks, and brings it back. */
export function createMissingMedia(world: EditorWorld) {
  const [shown, setShown] = createSignal<readonly MediaGapEntry[] | null>(null);
  const [busy, setBusy] = createSignal<{ id: string; work: Work } | null>(null);
  const closing = new AbortController();

  const missing = createMemo<readonly MediaGapEntry[]>((before) => {
    const status = syncStatus();
    // While it saves, nothing new is known.
    if (status.kind !== "saved") return before;
    const files = [...status.missing].flatMap(([id, reason]) => {
      const asset = world.assets.get(id);
      // That it stays where its folder is was known there when it was added.
      if (!asset || (reason === "sequence" && (asset.directoryHandle || !asset.velkGap))) return [];
      const { name, velkGap, generationId } = asset;
      return [{ id, name, reason, isHere: !velkGap, isGenerated: !!generationId }];
    });
    return files.sort((a, b) => a.name.localeCompare(b.name, undefined, { numeric: true }));
  }, []);
  const isMissing = (id: string) => missing().some((file) => file.id === id);
  const isOpen = (id: string) => busy()?.id === id || isMissing(id);

  /** A file that this device had may be gone from it, and where the account hasn't got it either, from everywhere. */
  async function lookFor(file: MediaGapEntry): Promise<MediaGapEntry> {
    const asset = file.isHere && world.assets.get(file.id);
    const isThere = !asset || (await readAssetFile(asset).catch(() => null))?.size;
    return isThere ? file : { ...file, isHere: false, isLost: file.reason !== "download_failed" };
  }

  let told = "";
  async function tell(found: readonly MediaGapEntry[], key: string) {
    const files = await Promise.all(found.map(lookFor));
    if (key !== told || closing.signal.aborted) return;
    MediaUnavailableNotice(files, () => setShown(files));
  }
  createEffect(() => {
    // Whoever looks through them needs no notice in front of them.
    if (syncStatus().kind !== "saved" || shown()) return;
    const files = missing();
    const key = files.map(({ id, reason }) => `${id} ${reason}`).join();
    if (key === told) return;
    told = key;
    if (files.length === 0) toast.dismiss(NOTICE);
    else void tell(files, key);
  });
  onCleanup(() => {
    toast.dismiss(NOTICE);
    closing.abort();
  });

  async function bringBack(id: string, work: Work, perform: () => Promise<unknown>) {
    setBusy({ id, work });
    try {
      await perform();
    } finally {
      setBusy(null);
    }
    const files = shown() ?? [];
    if (files.length === 0 || closing.signal.aborted) return;
    if (files.some((file) => isMissing(file.id))) {
      // It may play here now, and still have no place in the account.
      const now = files.map((file) => lookFor(missing().find((one) => one.id === file.id) ?? file));
      return void setShown(await Promise.all(now));
    }
    setShown(null);
    toast.success(files.length === 1 ? "Media available again" : `${files.length} files available again`, {
      description: "The media is reconnected and its place in the project is unchanged.",
    });
  }
  const choose = (id: string) =>
    bringBack(id, "Choosing…", async () => {
      const asset = world.assets.get(id);
      if (asset && (await replaceMediaFile(world, asset))) await saveNow(id);
    });
  const download = (id: string) =>
    bringBack(id, "Downloading…", async () => {
      await saveNow(id);
      if (isMissing(id)) toast.error("Couldn’t download this media file", { description: OTHER_WAY });
    });
  const restore = (id: string) =>
    bringBack(id, "Restoring…", async () => {
      try {
        await restoreGeneratedFile(world, id, new Set([id]), closing.signal);
        await saveNow(id);
      } catch (error) {
        if (closing.signal.aborted) return;
        const description = userFacingErrorMessage(error, OTHER_WAY);
        toast.error("Couldn’t restore the generated media", { description });
      }
    });

  return {
    /** Those that the person looks through. */
    shown,
    close: () => !busy() && setShown(null),
    busy,
    /** Whether it is yet to be brought back. */
    isOpen,
    choose,
    download,
    restore,
  };
}
