/*
 * Shows the cover a template will have and lets the person choose a file or drop that choice. It
 * holds no choice itself: the file comes in through props, and changes go out through onChoose and
 * onClear. A chosen file goes before the current cover, and that before the project's thumbnail.
 */
import { Icon } from "@ui/icons";
import { Button, PreviewFrame } from "@ui/kit";
import { createMemo, type JSX, onCleanup, Show } from "solid-js";
import { COVER_ACCEPT } from "../published/client";

/** A cover, or what stands for one. */
export const CoverPicture = (props: { address: string | null; class?: string }) => (
  <PreviewFrame class={props.class}>
    <Show when={props.address} fallback={<Icon name="project" class="opacity-50" />}>
      {(address) => <img src={address()} alt="" class="size-full object-cover" />}
    </Show>
  </PreviewFrame>
);

/** The picture by which people will know the template. */
export function CoverField(props: {
  file: File | null;
  /** The cover that the template has. */
  current: string | null;
  /**
   * Shown only when there is neither a chosen file nor a current cover.
   */
  thumbnail: Blob | null;
  /** The project's thumbnail is a scene, which is drawn anew. */
  hasScene: boolean;
  onChoose: (file: File | undefined) => void;
  onClear: () => void;
}) {
  let chooser!: HTMLInputElement;
  // Gives an address only for a picture held in memory. With a current cover and no file it is
  // null, and the preview falls back to the cover's own address.
  const local = createMemo(() => {
    const picture = props.file ?? (props.current ? null : props.thumbnail);
    if (!picture) return null;
    const address = URL.createObjectURL(picture);
    // An object URL keeps its blob in memory until it is revoked. The cleanup runs before the memo
    // computes again and when the component goes away.
    onCleanup(() => URL.revokeObjectURL(address));
    return address;
  });
  const clearLabel = () => {
    // The scene is asked about first, here and in the hint, because it stands before a current
    // cover and a thumbnail.
    if (props.hasScene) return "Use the thumbnail scene";
    return props.current ? "Use current cover" : "Use project thumbnail";
  };
  const hint = (): JSX.Element => {
    if (props.hasScene) return "The scene you set as thumbnail, at full size, unless you choose an image.";
    if (props.current) return "The current cover, unless you choose an image.";
    if (props.thumbnail) return "The project thumbnail, unless you choose an image.";
    return "No thumbnail yet — choose an image.";
  };
  return (
    <fieldset aria-label="Cover" class="grid gap-2">
      <span class="text-sm">
        Cover <span class="text-muted-foreground">(16:9 | JPEG, PNG or WebP | up to 2 MB)</span>
      </span>
      <div class="flex items-start gap-3">
        <CoverPicture class="w-40" address={local() ?? props.current} />
        <div class="flex flex-col items-start gap-2">
          <input
            ref={chooser}
            type="file"
            hidden
            accept={COVER_ACCEPT}
            aria-label="Choose a cover image"
            onChange={({ currentTarget }) => {
              // The file has to be read before the value is cleared, since clearing also empties
              // the input's list. With no file chosen this is undefined, and onChoose has to
              // accept that.
              const [file] = currentTarget.files ?? [];
              // The same file can be chosen again.
              currentTarget.value = "";
              props.onChoose(file);
            }}
          />
          <Button variant="secondary" onClick={() => chooser.click()}>
            {props.file ? "Choose another…" : "Choose image…"}
          </Button>
          <Show when={props.file} fallback={<p class="text-muted-foreground">{hint()}</p>}>
            <Button variant="secondary" onClick={() => props.onClear()}>
              {clearLabel()}
            </Button>
          </Show>
        </div>
      </div>
    </fieldset>
  );
}
