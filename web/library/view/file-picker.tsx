import type { PickedMedia } from "../picker";
import { LibraryView } from "./library-view";

/** Lets a person choose files of the library, or of the computer, for a form. */
export function LibraryFilePicker(props: {
  /** What the files are for. */
  label?: string;
  max?: number;
  /** Bytes of all files together. */
  maxTotalBytes?: number;
  media?: PickedMedia;
  accept?: string;
  acceptsFile?: (file: { name: string; type: string }) => boolean;
  /** One call for each file, or one for all of them. */
  onPick?: (file: File) => void | Promise<void>;
  onPickBatch?: (files: File[], origin: "library" | "computer") => void | Promise<void>;
  onClose: () => void;
}) {
  return (
    <LibraryView
      onClose={props.onClose}
      filePick={props.onPick}
      filePickBatch={props.onPickBatch}
      filePickMedia={props.media}
      filePickAccept={props.accept}
      filePickAccepts={props.acceptsFile}
      filePickLabel={props.label}
      filePickMax={Math.max(1, Math.floor(props.max ?? 1))}
      filePickMaxBytes={props.maxTotalBytes}
    />
  );
}
