import {
  coversBasicLatin,
  cssFamilyName,
  isBuiltInFont,
  loadCatalogueFaces,
  loadGoogleFontPreview,
} from "@document/fonts";
import { DropdownMenuCheckboxItem } from "@ui/controls";
import { createSignal, type JSX, onCleanup, onMount } from "solid-js";

/** A row that is only scrolled past loads no font. */
const REST_MS = 150;

const catalogPreviews = new Map<string, Promise<string | null>>();

/** One face of a built-in family, under a name of its own so that no text takes it for the whole family. */
function loadCatalogPreviewFace(family: string): Promise<string | null> {
  const known = catalogPreviews.get(family);
  if (known) return known;
  const load = async () => {
    const faces = await loadCatalogueFaces(family);
    const latin = faces.find((face) => face.style === "normal" && coversBasicLatin(face.unicodeRange));
    if (!latin || typeof FontFace === "undefined") return null;
    const name = `${family} Preview`;
    document.fonts.add(await new FontFace(name, latin.src, { weight: latin.weight }).load());
    return name;
  };
  const loading = load().catch(() => null);
  catalogPreviews.set(family, loading);
  return loading;
}

/** The name of a family, written in it once the row has rested on the screen. */
export function FontPickerRow(props: {
  family: string;
  checked: boolean;
  onPointerEnter: (family: string) => void;
  onSelect: (family: string) => void;
  children?: JSX.Element;
}) {
  const [shownIn, setShownIn] = createSignal<string>();
  let label!: HTMLSpanElement;

  const showInOwnFace = async () => {
    const { family } = props;
    const load = isBuiltInFont(family) ? loadCatalogPreviewFace : loadGoogleFontPreview;
    const preview = await load(family).catch(() => null);
    // A family that can't be had is written like the rest of the panel.
    setShownIn(`${cssFamilyName(preview ?? family)}, var(--font-sans)`);
  };

  onMount(() => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const watcher = new IntersectionObserver((entries) => {
      clearTimeout(timer);
      if (!entries.at(-1)?.isIntersecting) return;
      timer = setTimeout(() => {
        watcher.disconnect();
        void showInOwnFace();
      }, REST_MS);
    });
    watcher.observe(label);
    onCleanup(() => {
      clearTimeout(timer);
      watcher.disconnect();
    });
  });

  return (
    <DropdownMenuCheckboxItem
      closeOnSelect
      checked={props.checked}
      textValue={props.family}
      onPointerEnter={() => props.onPointerEnter(props.family)}
      onFocus={() => props.onPointerEnter(props.family)}
      onChange={() => props.onSelect(props.family)}
    >
      <span ref={label} class="truncate" style={{ "font-family": shownIn() }}>
        {props.children ?? props.family}
      </span>
    </DropdownMenuCheckboxItem>
  );
}
