import { Button, EmptyState, Notice } from "@ui/kit";
import {
  createEffect,
  createMemo,
  createSignal,
  type JSX,
  Match,
  on,
  onCleanup,
  Show,
  Switch,
} from "solid-js";
import { useOrvel } from "../app/context";
import { createListScroll } from "../app/list-scroll";
import { OrvelTile } from "../app/tile";
import { EmptyBoard } from "../boards/empty-board";
import { BoardLibraryHeader, LibraryScopeToggle } from "../boards/phone-library";
import { useBoardSettings } from "../boards/settings/state";
import { BoardSidebarList } from "../boards/sidebar";
import { useBoards } from "../boards/state";
import type { MediaItem } from "../client";
import { ChatDockActions, OrganiseChatDock, useChatTab } from "../organise/dock";
import { PHONE_WIDTH } from "../wall/masonry";
import { type EndlessList, PictureWall } from "../wall/wall";
import { ProfileHeader } from "./header";
import { PendingProfile } from "./pending";
import { useProfile } from "./state";
import { LibraryTimeline } from "./timeline";

const PADDING = 32;

/** Somebody's profile: who they are, their boards, and the pictures of the chosen one. */
export function ProfileView() {
  const { viewport, viewer } = useOrvel();
  const { loader, follow } = useProfile();
  const state = loader.state;
  return (
    <Show
      when={state().data}
      fallback={
        <Show when={state().error} fallback={<PendingProfile />}>
          <main aria-label="Profile" class="grid h-[calc(100%-var(--app-header-height))] place-items-center">
            <EmptyState
              page
              title="Profile unavailable"
              action={
                <Button variant="secondary" onClick={() => void loader.load()}>
                  Try again
                </Button>
              }
            >
              {state().error}
            </EmptyState>
          </main>
        </Show>
      }
    >
      {(data) => (
        <ProfilePage
          own={data().profile.id === viewer().id}
          isPhone={viewport().width <= PHONE_WIDTH}
          header={() => (
            <ProfileHeader value={data()} pending={state().pending} follow={follow} viewer={viewer().id} />
          )}
        />
      )}
    </Show>
  );
}

function ProfilePage(props: { own: boolean; isPhone: boolean; header(): JSX.Element }) {
  const root = useOrvel();
  const { geometry, viewer, place, collection } = root;
  const profile = useProfile();
  const { loader, library, panel, order, chosen } = profile;
  const boards = useBoards();
  const { options } = useBoardSettings();
  const isUploads = createMemo(() => loader.route()?.tab === "uploads");

  const list = createListScroll(
    () => false,
    () => tellScroll(),
  );
  const tellScroll = root.scrollIn({ top: list.top, scrollTo: list.restore });
  list.restore(Number(place.state().pageTop) || 0);
  createMemo(on([chosen, isUploads], () => list.restore(0), { defer: true }));
  /** What stands above the pictures. */
  const [above, setAbove] = createSignal(0);
  const measure = (head: HTMLElement) => {
    const observer = new ResizeObserver(() => setAbove(head.offsetHeight));
    observer.observe(head);
    onCleanup(() => observer.disconnect());
  };

  /** What the person has changed since shows on every list. */
  const itemOf = (find: (id: string) => MediaItem | undefined) => (id: string) => {
    const item = find(id);
    return item && collection.reconcile([item])[0];
  };
  const libraryList: EndlessList = { ...library, retry: library.load };
  const boardList: EndlessList = {
    state: panel.page,
    slots: panel.slots,
    ensure: panel.ensure,
    load: (isMore) => panel.load(isMore),
    retry: () => void panel.load(panel.page().items.length > 0 && !!panel.page().nextCursor),
  };
  const Wall = (wall: {
    loader: EndlessList;
    item(id: string): MediaItem | undefined;
    empty: JSX.Element;
  }) => (
    <PictureWall
      loader={wall.loader}
      item={itemOf(wall.item)}
      isGone={collection.isDeleted}
      geometry={geometry}
      list={list}
      above={above()}
      isHidden={false}
      loadingLabel="Loading board media"
      retryLabel="Try again"
      empty={wall.empty}
      onArrive={() => list.focusTile(root.takeOpened())}
      renderTile={(item, position, tile) => <OrvelTile item={item()} position={position} state={tile} />}
    />
  );

  const choice = {
    get boards() {
      return loader.state().data?.boards ?? [];
    },
    get own() {
      return props.own;
    },
    get viewer() {
      return viewer().id;
    },
    get covers() {
      return boards.covers();
    },
    get active() {
      return isUploads() ? "" : chosen();
    },
    get allSaves() {
      return profile.summary();
    },
    onSelect: profile.choose,
    onOptions: options.show,
    get activeOptions() {
      return options.state()?.board.id;
    },
    get onCreate() {
      return props.own ? () => boards.creator.show() : undefined;
    },
  };
  const [isChatting, setChatting] = useChatTab();
  const chat = {
    get active() {
      return isChatting();
    },
    select: (tab: string) => setChatting(tab === "chat"),
    actions: ChatDockActions,
    body: OrganiseChatDock,
  };
  const scope = () => (
    <Show when={props.own && chosen() === "all" && !props.isPhone}>
      <div class="px-4 pt-4">
        <LibraryScopeToggle
          uploads={isUploads()}
          savesCount={profile.summary().total}
          uploadsCount={loader.state().data?.uploadCount}
          onAll={() => profile.choose("all")}
          onUploads={profile.openUploads}
        />
      </div>
    </Show>
  );

  return (
    <main aria-label="Profile" class="flex h-[calc(100%-var(--app-header-height))]">
      <Show when={!props.isPhone}>
        <div class="w-66 shrink-0 border-seam border-r">
          <BoardSidebarList
            {...choice}
            order={props.own ? order : undefined}
            orderingBlocked={boards.saves.state().pending}
            identity={props.header()}
            chat={props.own ? chat : undefined}
          />
        </div>
      </Show>
      <div
        ref={list.ref}
        class="feed-scroll h-full min-w-0 flex-1 overflow-y-auto overscroll-contain max-[821px]:pb-22"
      >
        <div ref={measure}>
          <Show when={props.isPhone}>
            <div class="profile-phone-top">
              {props.header()}
              <BoardLibraryHeader
                {...choice}
                uploads={{
                  count: loader.state().data?.uploadCount ?? 0,
                  active: isUploads(),
                  open: profile.openUploads,
                }}
              />
            </div>
          </Show>
          {scope()}
          <Show when={loader.state().error}>
            <Notice
              kind="error"
              class="mx-4 mt-4"
              action={
                <Button
                  variant="secondary"
                  onClick={() => void loader.load({ retain: true, showError: true })}
                >
                  Try again
                </Button>
              }
            >
              {loader.state().error}
            </Notice>
          </Show>
        </div>
        <Switch>
          <Match when={isUploads()}>
            <Uploads list={list} above={above()} isPhone={props.isPhone} itemOf={itemOf(loader.item)} />
          </Match>
          <Match when={chosen() === "all"}>
            <Wall
              loader={libraryList}
              item={library.item}
              empty={
                <EmptyState
                  page
                  icon="bookmark"
                  class="pt-28"
                  title={props.own ? "Nothing saved yet" : "Nothing to see yet"}
                  action={
                    <Show when={props.own}>
                      <Button onClick={() => root.openView(null)}>Find something</Button>
                    </Show>
                  }
                >
                  {props.own
                    ? "Press the plus sign on a picture to keep it on a board."
                    : "What they save to public boards and upload stands here."}
                </EmptyState>
              }
            />
          </Match>
          <Match when={chosen()} keyed>
            <Wall
              loader={boardList}
              item={panel.item}
              empty={
                <EmptyBoard
                  board={loader.state().data?.boards.find(({ id }) => id === chosen())}
                  width={list.size().width}
                />
              }
            />
          </Match>
        </Switch>
      </div>
    </main>
  );
}

function Uploads(props: {
  list: ReturnType<typeof createListScroll>;
  above: number;
  isPhone: boolean;
  itemOf(id: string): MediaItem | undefined;
}) {
  const { geometry, takeOpened } = useOrvel();
  const { loader } = useProfile();
  const { list } = props;
  const state = loader.state;
  const { slots } = loader;
  const [height, setHeight] = createSignal(0);
  const sides = () => (props.isPhone ? PADDING / 2 : PADDING);
  createEffect(() => {
    const { nextCursor, pending, error, ready } = state();
    const target = list.target();
    if (!ready || pending || (slots().length > 0 && height() === 0)) return;
    const bottom = (target ?? list.top() + 2 * list.size().height) + list.size().height - props.above;
    if (nextCursor && !error && bottom > height()) void loader.load({ more: true });
    else if (target !== null) {
      requestAnimationFrame(() => {
        list.arrive();
        list.focusTile(takeOpened());
      });
    }
  });
  return (
    <Show
      when={slots().length > 0}
      fallback={
        <Show when={state().ready && !state().pending && !state().error}>
          <EmptyState page icon="upload" class="pt-28" title="No uploads yet" />
        </Show>
      }
    >
      <div class="mx-auto py-4" style={{ width: `${list.size().width - sides()}px` }}>
        <LibraryTimeline
          slots={slots()}
          geometry={geometry}
          width={list.size().width - sides()}
          top={list.top() - props.above}
          height={list.size().height}
          mobile={props.isPhone}
          ensure={loader.ensure}
          extent={setHeight}
          tile={(key, position) => (
            <Show when={props.itemOf(key)}>{(item) => <OrvelTile item={item()} position={position} />}</Show>
          )}
        />
      </div>
    </Show>
  );
}
