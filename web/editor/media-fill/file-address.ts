/*
 * Reads an asset's file and gives it out as an object URL, undefined until the file is there.
 */
import { type AssetRecord, mediaRevision, readAssetFile } from "@document/sources";
import { useDocument } from "@ui/controls";
import { createEffect, createMemo, createSignal, on, onCleanup, untrack } from "solid-js";

/** The file as an address, which is released when it is no longer shown. */
export function useFileAddress(asset: () => AssetRecord) {
  const document = useDocument();
  const [address, setAddress] = createSignal<string>();
  // A string compares by value, so a new record with the same id and revision does not read the
  // file again.
  const source = createMemo(() => {
    const world = document();
    return `${asset().id}:${world ? mediaRevision(world, asset().id) : 0}`;
  });
  createEffect(
    on(source, () => {
      let url: string | undefined;
      let isGone = false;
      readAssetFile(untrack(asset)).then(
        (file) => {
          // A file that arrives too late gets no URL, since nobody would release it.
          if (isGone) return;
          url = URL.createObjectURL(file);
          setAddress(url);
        },
        () => {
          // Nothing is shown then.
        },
      );
      // Runs before each new read and at disposal.
      onCleanup(() => {
        isGone = true;
        setAddress(undefined);
        if (url) URL.revokeObjectURL(url);
      });
    }),
  );
  return address;
}
