import { normalizeHexColor } from "@contracts/orvel";
import { ageText, initialsFromName } from "@ground/basics";
import { Icon } from "@ui/icons";
import { Avatar } from "@ui/kit";
import { For, Show } from "solid-js";
import { safeAddress } from "../../boards/pictures";
import type { MediaItem } from "../../client";
import { ownerLabel, PersonLink } from "../../profile/links";
import { useOrvel } from "../../root/context";
import { isBlockedSourceHost } from "../../search/filters";
import { useSearch } from "../../search/state";

const PALETTE = 6;
const MOMENTS = 32;

/** The colours of a picture, each once. */
const mediaPaletteColors = ({ dominantColor, palette = [] }: MediaItem): string[] =>
  [...new Set([dominantColor, ...palette].flatMap((color) => normalizeHexColor(color) ?? []))].slice(
    0,
    PALETTE,
  );

function sourceLinkOf({ sourceUrl }: MediaItem): { address: string; host: string } | null {
  if (!sourceUrl || !URL.canParse(sourceUrl)) return null;
  const { href, protocol, hostname } = new URL(sourceUrl);
  const host = hostname.replace(/^www\./, "");
  return /^https?:$/.test(protocol) && !isBlockedSourceHost(host) ? { address: href, host } : null;
}

/** Searches for what has the colour. */
function ColorStrip(props: { label: string; colors: readonly { hex: string; weight: number }[] }) {
  const search = useSearch();
  return (
    <fieldset aria-label={props.label} class="flex h-9 gap-px max-md:h-11">
      <For each={props.colors}>
        {({ hex, weight }) => (
          <button
            type="button"
            aria-label={`Search by ${hex}`}
            title={`Search ${hex}`}
            class="min-w-0 transition-[margin] first:rounded-l-md last:rounded-r-md hover:-my-1 hover:rounded-sm focus-visible:z-10 motion-reduce:transition-none"
            style={{ "background-color": hex, flex: weight }}
            onClick={(event) => {
              event.stopPropagation();
              search.runSearch("", hex);
            }}
          />
        )}
      </For>
    </fieldset>
  );
}

export function Words(props: { item: MediaItem }) {
  const title = () => props.item.title.trim();
  const description = () => props.item.description?.trim();
  return (
    <Show when={title() || description()}>
      <div>
        <Show when={title()}>
          <h1 class="wrap-anywhere select-text font-medium text-xl tracking-[-0.015em]">{title()}</h1>
        </Show>
        <Show when={description()}>
          <p class="wrap-anywhere mt-1.5 max-w-[44ch] select-text whitespace-pre-line text-muted-foreground leading-[18px]">
            {description()}
          </p>
        </Show>
      </div>
    </Show>
  );
}

export function Uploader(props: { item: MediaItem; ownerId: string }) {
  const { viewer } = useOrvel();
  const viewerId = viewer().id;
  const person = () => ({ id: props.ownerId, username: props.item.ownerUsername });
  const name = () => ownerLabel(props.item, viewerId) ?? "Profile";
  const initials = () =>
    (props.ownerId === viewerId && viewer().initials?.trim()) ||
    initialsFromName(props.item.ownerDisplayName || props.item.ownerUsername || "Profile");
  return (
    <fieldset aria-label="Uploader" class="flex items-center gap-2">
      <PersonLink person={person()} label="Open uploader profile" class="rounded-full">
        <Avatar name={name()} initials={initials()} src={safeAddress(props.item.ownerAvatarUrl)} />
      </PersonLink>
      <PersonLink person={person()} class="min-w-0 leading-4">
        <span class="block truncate font-medium">{name()}</span>
        <span class="block text-muted-foreground text-xs">
          {props.item.createdAt ? ageText(props.item.createdAt) : "Unknown"}
        </span>
      </PersonLink>
    </fieldset>
  );
}

export function Colors(props: { item: MediaItem }) {
  const isFilm = () => props.item.mediaType === "video";
  const colors = () =>
    isFilm()
      ? (props.item.videoColorScript ?? []).slice(0, MOMENTS)
      : mediaPaletteColors(props.item).map((hex) => ({ hex, weight: 1 }));
  return (
    <Show when={colors().length > 0}>
      <div>
        <h2 class="mb-2 text-muted-foreground">Colors</h2>
        <ColorStrip label={isFilm() ? "Video color script" : "Color palette"} colors={colors()} />
      </div>
    </Show>
  );
}

export function Source(props: { item: MediaItem }) {
  return (
    <Show when={sourceLinkOf(props.item)}>
      {(source) => (
        <div>
          <h2 class="mb-1 text-muted-foreground">Source</h2>
          <a
            href={source().address}
            target="_blank"
            rel="noreferrer"
            aria-label={`Open ${source().host}`}
            class="-ml-1 inline-flex h-7 max-w-full items-center max-md:h-11"
          >
            <Icon name="social.website" class="text-muted-foreground" />
            <span class="truncate">{source().host}</span>
            <Icon name="external-link" class="text-muted-foreground" />
          </a>
        </div>
      )}
    </Show>
  );
}
