import { normalizeHexColor } from "@contracts/orvel";
import { initialsFromName, relativeTimeText } from "@engine/basics";
import { Icon } from "@ui/icons";
import { Avatar, Button, toast } from "@ui/kit";
import { createEffect, createSignal, For, type JSX, on, onCleanup, Show } from "solid-js";
import { useOrvel } from "../../app/context";
import { NoticeToast } from "../../app/notice-toast";
import { safeAddress } from "../../boards/pictures";
import { isMemberId } from "../../boards/record";
import { createBoardRemoval } from "../../boards/removal";
import { useBoards } from "../../boards/state";
import type { MediaItem } from "../../client";
import { ownerLabel, PersonLink } from "../../profile/links";
import { isStore } from "../../search/filters";
import { useSearch } from "../../search/state";
import { useReactions } from "../reactions/state";
import { LikeControl, LikeErrorRow } from "./likes";
import { MediaActionMenu } from "./menu";
import { createSaverList, formatCompactCount } from "./people";
import { SaverStack } from "./savers";
import { createShareLink } from "./share";

const SHOWN_MS = 2800;
const ITS_PEOPLE = "Only people on its boards see it.";
const PALETTE = 6;
const MOMENTS = 32;

/** The colours of a picture, each once. */
const paletteOf = ({ dominantColor, palette = [] }: MediaItem): string[] =>
  [...new Set([dominantColor, ...palette].flatMap((color) => normalizeHexColor(color) ?? []))].slice(
    0,
    PALETTE,
  );

function sourceOf({ sourceUrl }: MediaItem): { address: string; host: string } | null {
  if (!sourceUrl || !URL.canParse(sourceUrl)) return null;
  const { href, protocol, hostname } = new URL(sourceUrl);
  const host = hostname.replace(/^www\./, "");
  return /^https?:$/.test(protocol) && !isStore(host) ? { address: href, host } : null;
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
              search.run("", hex);
            }}
          />
        )}
      </For>
    </fieldset>
  );
}

/** All that is told of an open picture, and what can be done with it. */
export function MediaInfoPanel(props: {
  item: MediaItem;
  viewCount: number;
  /** The picture is shown at full size over everything. */
  isFullSize: boolean;
  children?: JSX.Element;
}) {
  const { client, viewer, place, geometry, collection } = useOrvel();
  // The panel belongs to one picture; another one gets a panel of its own.
  const { id } = props.item;
  const viewerId = viewer().id;
  const { likes, reports, owner } = useReactions();
  const boards = useBoards();
  const entry = likes.acquire(props.item);
  onCleanup(entry.release);
  const savers = createSaverList(client, id, viewerId, props.item.savedCount ?? 0, boards.saves.revision);
  const removal = createBoardRemoval(
    client,
    boards.saves,
    () => {
      const { searchParams } = place.url();
      const boardId = searchParams.get("boardId") ?? searchParams.get("board");
      return isMemberId(boardId) ? { itemId: id, boardId } : null;
    },
    boards.creator.locked,
    () => toast("Removed from the board.", { duration: 6000 }),
  );
  const [isMenuOpen, setMenuOpen] = createSignal(false);
  const [isSaversOpen, setSaversOpen] = createSignal(false);
  const [hasShared, setShared] = createSignal(false);
  const [isToastShown, setToastShown] = createSignal(false);
  // A picture of one's own goes with its boards, onto everybody's wall and off it.
  const life = new AbortController();
  onCleanup(() => life.abort());
  createEffect(
    on(
      boards.saves.revision,
      () => {
        if (props.item.ownerId !== viewerId) return;
        client.image(id, life.signal).then(
          ({ isPrivate = false }) => collection.update(id, { isPrivate }),
          () => {},
        );
      },
      { defer: true },
    ),
  );
  const link = createShareLink(client, id);
  const shareMessage = () =>
    hasShared() && props.item.isPrivate ? `${link.message()} ${ITS_PEOPLE}` : link.message();
  let likeButton: HTMLButtonElement | undefined;
  let timer: ReturnType<typeof setTimeout> | undefined;
  onCleanup(() => clearTimeout(timer));

  async function share(): Promise<void> {
    setShared(false);
    setToastShown(false);
    if (!(await link.share())) return;
    setShared(true);
    setToastShown(true);
    clearTimeout(timer);
    timer = setTimeout(() => setToastShown(false), SHOWN_MS);
  }

  const isPicking = () => boards.picked()?.item.id === id;
  const isElsewhere = () =>
    !!boards.picked() || props.isFullSize || !!reports.state()?.open || !!owner.state()?.open;
  const closeOwn = () => {
    setMenuOpen(false);
    setSaversOpen(false);
  };
  createEffect(on(isElsewhere, (isElsewhere) => isElsewhere && closeOwn()));

  const title = () => props.item.title.trim();
  const description = () => props.item.description?.trim();
  const isFilm = () => props.item.mediaType === "video";
  const colors = () =>
    isFilm()
      ? (props.item.videoColorScript ?? []).slice(0, MOMENTS)
      : paletteOf(props.item).map((hex) => ({ hex, weight: 1 }));
  const ownerName = () => ownerLabel(props.item, viewerId) ?? "Profile";
  const ownerInitials = () =>
    (props.item.ownerId === viewerId && viewer().initials?.trim()) ||
    initialsFromName(props.item.ownerDisplayName || props.item.ownerUsername || "Profile");
  const isSaved = () => boards.savedStates.value(id, props.item.viewerSaved);
  return (
    <aside
      id="viewer-info-sidebar"
      aria-label="Media information"
      class="flex min-w-0 flex-1 flex-col gap-5 px-2 pb-4 text-sm max-md:px-4"
    >
      <fieldset aria-label="Media stats" class="-ml-1 flex h-7 items-center gap-2 text-muted-foreground">
        <span class="flex items-center" title="Board adds">
          <Icon name="bookmark" title="Board adds" />
          {formatCompactCount(savers.savedCount())}
        </span>
        <span class="flex items-center" title="Viewer opens">
          <Icon name="eye-on" title="Viewer opens" />
          {formatCompactCount(props.viewCount)}
        </span>
        <MediaActionMenu
          item={props.item}
          removal={removal}
          isOpen={isMenuOpen()}
          onOpen={(isOpen) => {
            setMenuOpen(isOpen);
            if (!isOpen) return;
            setSaversOpen(false);
            boards.closePicker();
          }}
          isSharing={link.pending()}
          hasShared={hasShared()}
          onShare={() => void share()}
        />
      </fieldset>
      <Show when={props.item.isPrivate}>
        <p class="flex items-center gap-1 text-muted-foreground">
          <Icon name="lock-closed-small" class="-mx-1 shrink-0" />
          Private. {ITS_PEOPLE}
        </p>
      </Show>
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
      <Show when={props.item.ownerId}>
        {(ownerId) => {
          const person = () => ({ id: ownerId(), username: props.item.ownerUsername });
          return (
            <fieldset aria-label="Uploader" class="flex items-center gap-2">
              <PersonLink person={person()} label="Open uploader profile" class="rounded-full">
                <Avatar
                  name={ownerName()}
                  initials={ownerInitials()}
                  src={safeAddress(props.item.ownerAvatarUrl)}
                />
              </PersonLink>
              <PersonLink person={person()} class="min-w-0 leading-4">
                <span class="block truncate font-medium">{ownerName()}</span>
                <span class="block text-muted-foreground text-xs">
                  {props.item.createdAt ? relativeTimeText(props.item.createdAt) : "Unknown"}
                </span>
              </PersonLink>
            </fieldset>
          );
        }}
      </Show>
      <Show when={colors().length > 0}>
        <div>
          <h2 class="mb-2 text-muted-foreground">Colors</h2>
          <ColorStrip label={isFilm() ? "Video color script" : "Color palette"} colors={colors()} />
        </div>
      </Show>
      <Show when={sourceOf(props.item)}>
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
      <footer class="mt-auto flex flex-col gap-2">
        <div class="flex flex-wrap items-center gap-2">
          <LikeControl
            mediaId={id}
            entry={entry}
            buttonRef={(button) => (likeButton = button)}
            blocked={isMenuOpen() || isSaversOpen() || isElsewhere()}
            onOpen={() => {
              closeOwn();
              boards.closePicker();
            }}
          />
          <SaverStack
            list={savers}
            isOpen={isSaversOpen()}
            onOpen={(isOpen) => {
              setSaversOpen(isOpen);
              if (!isOpen) return;
              setMenuOpen(false);
              boards.closePicker();
            }}
          />
          <span class="ml-auto" />
          {props.children}
          <Button
            class="text-sm max-md:h-11 max-md:px-4"
            variant={isSaved() ? "secondary" : "default"}
            aria-haspopup="dialog"
            aria-expanded={isPicking()}
            onClick={(event) => {
              closeOwn();
              boards.pick(props.item, event.currentTarget);
            }}
          >
            {isSaved() ? "Saved" : "Save to board"}
          </Button>
        </div>
        <LikeErrorRow entry={entry} likeButton={() => likeButton} />
        <Show when={removal.state().error}>
          <div role="alert" class="flex flex-wrap items-center gap-2 text-destructive-text text-xs">
            {removal.state().error}
            <Show when={removal.state().uncertain}>
              <Button
                variant="secondary"
                class="max-md:h-11"
                disabled={removal.state().pending}
                onClick={() => void removal.refresh()}
              >
                Retry loading boards
              </Button>
            </Show>
          </div>
        </Show>
        <Show when={link.message() && !hasShared()}>
          <p role="status" class="text-xs">
            {link.message()}
          </p>
        </Show>
      </footer>
      <Show when={isToastShown()}>
        <NoticeToast
          kind="success"
          message={shareMessage()}
          thumbnail={<img src={geometry.layerSource(props.item)} alt="" />}
          onDismiss={() => setToastShown(false)}
        />
      </Show>
    </aside>
  );
}
