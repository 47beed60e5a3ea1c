/*
 * Binds the library's file picker to what Orvel accepts: the contract's limits on count and total
 * size, and a check of each file against the kind of media that was asked for.
 */
import {
  acceptsOrvelLibraryFile,
  ORVEL_LIBRARY_MAX_BYTES,
  ORVEL_LIBRARY_MAX_FILES,
  type OrvelLibraryMedia,
} from "@contracts/orvel-desktop";
import { LibraryFilePicker } from "@library/view";

/** The media library, for choosing what Orvel may have. */
export default function OrvelLibraryPickerView(props: {
  media: OrvelLibraryMedia;
  onClose(): void;
  onPick(files: File[]): Promise<void>;
}) {
  return (
    <LibraryFilePicker
      label="Orvel"
      media={props.media}
      max={ORVEL_LIBRARY_MAX_FILES}
      maxTotalBytes={ORVEL_LIBRARY_MAX_BYTES}
      acceptsFile={(file) => acceptsOrvelLibraryFile(file, props.media)}
      onPickBatch={props.onPick}
      onClose={props.onClose}
    />
  );
}
