/*
 * Shows a profile once its loader has data, and until then a placeholder or the page for a lost
 * one. The page itself puts one scrolling element around whichever list is chosen: uploads, the
 * whole library or a single board. The route's tab and the chosen board decide between them, and
 * changing either sends the scroller back to its start. One set of choices feeds the sidebar on
 * wide screens and the header above the pictures on a phone.
 */
import { Button, EmptyState, Notice } from "@ui/kit";
import { createMemo, type JSX, Match, on, Show, Switch } from "solid-js";
import { BoardLibraryHeader, LibraryScopeToggle } from "../boards/phone-library";
import { BoardSidebarList } from "../boards/sidebar";
import { useBoards } from "../boards/state";
import { ChatDockActions, OrganiseChatDock, useChatTab } from "../organise/dock";
import { PHONE_WIDTH } from "../pictures/masonry";
import { useOrvel } from "../root/context";
import { createViewScroll, type ListScroll, START } from "../root/list-scroll";
import { LostPage } from "../root/lost-page";
import { OrvelMediaTile } from "../tiles/media-tile";
import { OrvelWall } from "../tiles/media-wall";
import { ListError, type PictureList } from "../wall/wall";
import { useBoardSettings } from "./board-settings/state";
import { EmptyBoard } from "./empty-board";
import { ProfileHeader } from "./header";
import { PROFILE_LOST } from "./loader";
import { PendingProfile } from "./pending";
import { useProfile } from "./state";
import { LibraryTimeline } from "./timeline";

/** Somebody's profile: who they are, their boards, and the pictures of the chosen one. */
export function ProfileView() {
  const { viewport, viewer } = useOrvel();
  const { loader, follow } = useProfile();
  const state = loader.state;
  // Data is asked for before the error, so a profile that is already there stays when a later load
  // fails, and the error then stands as a notice within the page. Without data the error takes the
  // whole page. An empty identifier or PROFILE_LOST leaves out onRetry, and LostPage then offers
  // the way to one's own boards.
  return (
    <Show
      when={state().data}
      fallback={
        <Show when={state().error} fallback={<PendingProfile />}>
          <main aria-label="Profile" class="h-[calc(100%-var(--app-header-height))]">
            <LostPage
              title="Profile unavailable"
              text={state().error}
              onRetry={
                loader.route()?.identifier === "" || state().error === PROFILE_LOST
                  ? undefined
                  : () => void loader.load()
              }
            />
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

/** What there is to choose from, beside the pictures and above them on a phone. */
function createBoardChoice(isOwn: () => boolean) {
  const { viewer } = useOrvel();
  const { loader, chosen, selectProfileBoard, summary } = useProfile();
  const boards = useBoards();
  const { options } = useBoardSettings();
  // Getters, since Solid keeps them as getters when this object is spread into JSX: each is read
  // where it is used and follows its signals. Plain values would stay as they were when the page
  // was made.
  return {
    get boards() {
      return loader.state().data?.boards ?? [];
    },
    get own() {
      return isOwn();
    },
    get viewer() {
      return viewer().id;
    },
    get covers() {
      return boards.covers();
    },
    // chosen() can still say "all" while the uploads are open, so the tab is asked first;
    // otherwise the library would be given as active beside them.
    get active() {
      return loader.route()?.tab === "uploads" ? "" : chosen();
    },
    get allSaves() {
      return summary();
    },
    onSelect: selectProfileBoard,
    onOptions: options.show,
    get activeOptions() {
      return options.state()?.board.id;
    },
    get onCreate() {
      return isOwn() ? () => boards.creator.show() : undefined;
    },
  };
}

function NothingSaved(props: { own: boolean }) {
  const { openView } = useOrvel();
  return (
    <EmptyState
      page
      icon="bookmark"
      class="pt-28"
      title={props.own ? "Nothing saved yet" : "Nothing to see yet"}
      action={
        <Show when={props.own}>
          <Button onClick={() => openView(null)}>Find something</Button>
        </Show>
      }
    >
      {props.own
        ? "Pictures that you save to a board show up here."
        : "What they save to public boards and upload stands here."}
    </EmptyState>
  );
}

/**
 * The header comes as a function, since it is made either in the sidebar or above the pictures,
 * and anew when isPhone changes.
 */
function ProfilePage(props: { own: boolean; isPhone: boolean; header(): JSX.Element }) {
  const profile = useProfile();
  const { loader, library, panel, order, chosen } = profile;
  const boards = useBoards();
  const isUploads = createMemo(() => loader.route()?.tab === "uploads");

  const list = createViewScroll();
  // createViewScroll has just asked for the place kept in the history, and without defer the first
  // run would overwrite it with START. Later, somebody 1800 pixels down the library who picks a
  // board gets { top: 0 } as the target. A memo runs before the effects of that change, so these
  // find the new target.
  createMemo(on([chosen, isUploads], () => list.restore(START), { defer: true }));
  const Wall = (wall: { list: PictureList; empty: JSX.Element }) => (
    <OrvelWall
      list={wall.list}
      scroll={list}
      loadingLabel="Loading board media"
      retryLabel="Try again"
      empty={wall.empty}
    />
  );

  const choice = createBoardChoice(() => props.own);
  const [isChatting, setChatting] = useChatTab();
  const chat = {
    get active() {
      return isChatting();
    },
    select: (tab: string) => setChatting(tab === "chat"),
    actions: ChatDockActions,
    body: OrganiseChatDock,
  };
  // On a phone BoardLibraryHeader leads to the uploads instead.
  const scope = () => (
    <Show when={props.own && chosen() === "all" && !props.isPhone}>
      <div class="px-4 pt-4">
        <LibraryScopeToggle
          uploads={isUploads()}
          savesCount={profile.summary().total}
          uploadsCount={loader.state().data?.uploadCount}
          onAll={() => profile.selectProfileBoard("all")}
          onUploads={profile.openUploads}
        />
      </div>
    </Show>
  );

  // The uploads are matched first, since chosen() alone doesn't tell of them. The last match is
  // keyed: going from board "a" to "b" makes a new Wall, where an unkeyed one would stay, as both
  // ids are truthy. Whatever stands in list.head, the error notice too, counts towards the height
  // above the pictures.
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
        <div ref={list.head}>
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
            <Uploads list={list} isPhone={props.isPhone} />
          </Match>
          <Match when={chosen() === "all"}>
            <Wall list={library} empty={<NothingSaved own={props.own} />} />
          </Match>
          <Match when={chosen()} keyed>
            <Wall
              list={panel}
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

function Uploads(props: { list: ListScroll; isPhone: boolean }) {
  const { geometry, takeOpened, collection } = useOrvel();
  const { uploads } = useProfile().loader;
  // A slot can be there before its picture. With slots a, b and c, where b was deleted and c isn't
  // loaded, a and c keep their room, while pictures() hands only a to reconcile.
  const slots = createMemo(() => uploads.slots().filter(({ id }) => !collection.isDeleted(id)));
  const pictures = () => collection.reconcile(slots().flatMap(({ id }) => uploads.item(id) ?? []));
  // The empty state waits for ready, so that it doesn't show up during the first load. After
  // coming back from a picture, takeOpened gives its id once and focusTile returns the keyboard to
  // that tile; a null id does nothing.
  return (
    <>
      <ListError list={uploads} retryLabel="Try again" />
      <Show
        when={slots().length > 0}
        fallback={
          <Show when={uploads.state().ready}>
            <EmptyState page icon="upload" class="pt-28" title="No uploads yet" />
          </Show>
        }
      >
        <LibraryTimeline
          slots={slots()}
          loader={uploads}
          geometry={geometry}
          list={props.list}
          mobile={props.isPhone}
          onArrive={() => props.list.focusTile(takeOpened())}
          tile={(key, position) => (
            <Show when={collection.current(uploads.item(key))}>
              {(item) => <OrvelMediaTile item={item()} position={position} among={pictures} />}
            </Show>
          )}
        />
      </Show>
    </>
  );
}
