import { Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { useUploads } from "./state";

/** In the bar: opens the dialog in which one adds pictures and films. */
export function UploadButton() {
  const { open, sheet } = useUploads();
  return (
    <Button
      variant="ghost"
      aria-haspopup="dialog"
      aria-expanded={sheet.isOpen()}
      class="pl-1.5 text-sm"
      onClick={(event) => open("file", event.currentTarget)}
    >
      <Icon name="upload" />
      Upload
    </Button>
  );
}

/** The same on a phone, among all that can be made there. */
export function UploadMenuButton(props: { class: string }) {
  const { createMenu, setCreateMenu } = useUploads();
  return (
    <button
      type="button"
      aria-label="Create"
      aria-haspopup="dialog"
      aria-expanded={!!createMenu()}
      class={props.class}
      onClick={(event) => setCreateMenu(event.currentTarget)}
    >
      <Icon name="plus-add" class="size-6 p-0" />
    </button>
  );
}
