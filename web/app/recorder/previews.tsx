import { onCleanup } from "solid-js";

/** The address of a file for as long as the calling component lives. */
export function addressOf(file: Blob): string {
  const url = URL.createObjectURL(file);
  onCleanup(() => URL.revokeObjectURL(url));
  return url;
}

export const ShotPreview = (props: { file: File }) => (
  <img src={addressOf(props.file)} alt="" class="size-full object-contain" />
);
