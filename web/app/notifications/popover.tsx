/*
 * Shows a bell that opens a panel with personal notifications and product updates, each under its
 * own tab. Opening picks a tab and asks both sources anew; an effect then marks as seen whatever
 * the visible tab holds. Before it does, it copies the ids into a set of fresh ones, which keeps
 * the dots in the list while the bell's own dot goes out. That set is emptied when the panel
 * closes. The personal store and the seen updates are shared per owner, so several bells agree
 * with each other.
 */
import { APP_IDENTITY } from "@ground/settings";
import { RetryButton, SegmentedToggle } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  CloseButton,
  cn,
  EmptyState,
  Popover,
  PopoverContent,
  PopoverTitle,
  PopoverTrigger,
  Spinner,
} from "@ui/kit";
import {
  type ComponentProps,
  createEffect,
  createMemo,
  createSignal,
  For,
  on,
  Show,
  untrack,
} from "solid-js";
import { useDismissOnLeave } from "./dismiss-on-leave";
import { type NotificationStore, sharedNotificationStore } from "./feed";
import { NewDot, NotificationItem, ProductUpdateItem } from "./items";
import {
  noteSeenUpdates,
  productUpdates,
  readSeenUpdates,
  refreshProductUpdates,
  unseenUpdateSlugs,
} from "./updates";

type Tab = "personal" | "updates";

interface Props {
  /** Whoever is signed in. */
  ownerId: string;
  /** Opens a path of these pages, or an address elsewhere. */
  onOpen: (link: string) => void;
  /**
   * Without effect when `bottomSheet` is set, which places the panel itself.
   */
  placement?: ComponentProps<typeof Popover>["placement"];
  /** Stands at the lower edge, as on a phone. */
  bottomSheet?: boolean;
}

/** The bell, and what it tells. */
export function NotificationsPopover(props: Props) {
  // Keyed, so another owner gets a newly built popover with closed panel and empty marks. The
  // inner component counts on this, as it reads the owner once.
  return (
    <Show when={props.ownerId} keyed>
      {(ownerId) => <OwnersPopover {...props} ownerId={ownerId} />}
    </Show>
  );
}

function OwnersPopover(props: Props) {
  const { ownerId } = props;
  const store = sharedNotificationStore(ownerId);
  const [isOpen, setOpen] = createSignal(false);
  const [tab, setTab] = createSignal<Tab>("personal");
  /** What was new when the panel opened stays marked until it closes. */
  const [fresh, setFresh] = createSignal<ReadonlySet<string>>(new Set());
  // Follows both the list and what has been seen, so it shrinks as well when another bell or
  // window notes an update.
  const newUpdates = createMemo(() => unseenUpdateSlugs(productUpdates(), readSeenUpdates(ownerId)));
  // Decides the dot on the bell and its spoken name, which must agree.
  const hasNews = () => newUpdates().length > 0 || store.unread() > 0;
  // How the bell was last worked. After a pointer, the usual moves of focus on opening and closing
  // are held back; after a key they take place. Plain variables do here, since nothing drawn
  // depends on them.
  let isByPointer = false;
  let hasChosenTab = false;

  void refreshProductUpdates();
  useDismissOnLeave(isOpen, () => setOpen(false));

  // Adds to the marks rather than replacing them, so looking at one tab keeps the dots of the
  // other, and news that comes while the panel is open gets a dot too.
  const markFresh = (ids: readonly string[]) => setFresh((known) => new Set([...known, ...ids]));
  // Follows `isOpen` alone. If it also followed the unread count, marking things as read would
  // choose the tab again under the person's eyes.
  createEffect(
    on(
      isOpen,
      (open) => {
        if (!open) return void setFresh(new Set<string>());
        // Unread personal news goes first. Updates come up only if they are all that is new: with
        // 0 unread and 1 new update the panel opens on updates, with 0 and 0 on personal.
        setTab(store.unread() > 0 || newUpdates().length === 0 ? "personal" : "updates");
        hasChosenTab = false;
        // Personal news may have come since the last look.
        void store.refresh().then(() => {
          // The answer may come late. It must not turn the tab of a closed panel, nor override a
          // tab that the person has picked meanwhile.
          if (isOpen() && !hasChosenTab && store.unread() > 0) setTab("personal");
        });
        void refreshProductUpdates();
      },
      { defer: true },
    ),
  );
  // Runs again when the panel opens, the tab changes or news arrives in the visible tab, so only
  // what is on show gets marked.
  createEffect(() => {
    if (!isOpen()) return;
    if (tab() === "personal") {
      const unread = store.groups().filter((group) => group.unread);
      if (unread.length === 0) return;
      // The ids are taken while the groups still count as unread; after `markRead` they could no
      // longer be told from the old ones.
      untrack(() => markFresh(unread.map(({ id }) => id)));
      void store.markRead();
    } else {
      const slugs = newUpdates();
      // Noting the slugs below empties `newUpdates` and runs this effect once more, which ends
      // here.
      if (slugs.length === 0) return;
      untrack(() => markFresh(slugs));
      noteSeenUpdates(ownerId, slugs);
    }
  });

  // Closes the panel first, so it doesn't stay over the place that the link leads to.
  function open(link: string) {
    setOpen(false);
    props.onOpen(link);
  }

  return (
    <Popover
      open={isOpen()}
      onOpenChange={setOpen}
      placement={props.bottomSheet ? "top" : (props.placement ?? "bottom-end")}
      gutter={props.bottomSheet ? 8 : 12}
    >
      <PopoverTrigger
        as={Button}
        variant="ghost"
        size="icon-square"
        aria-label={hasNews() ? "Notifications, something new" : "Notifications"}
        class="relative text-muted-foreground [app-region:no-drag] hover:text-foreground"
        onPointerDown={() => {
          isByPointer = true;
        }}
        onKeyDown={() => {
          isByPointer = false;
        }}
      >
        <Icon name="bell" />
        <Show when={hasNews()}>
          <span class="absolute top-1/2 left-1/2 -mt-2.5 ml-1 size-1.5 rounded-full bg-foreground" />
        </Show>
      </PopoverTrigger>
      <PopoverContent
        tabIndex={-1}
        class={cn(
          "max-w-[calc(100vw-2rem)]",
          props.bottomSheet
            ? "max-h-136 w-[calc(100vw-1rem)] max-w-none"
            : "max-h-[min(640px,calc(100vh-5rem))] min-h-60 w-80",
        )}
        onOpenAutoFocus={(event) => {
          // Opened by key, the panel keeps the default focus. Opened by pointer, the focus goes to
          // the event's target instead, without scrolling the page.
          if (!isByPointer) return;
          event.preventDefault();
          (event.target as HTMLElement | null)?.focus({ preventScroll: true });
        }}
        onCloseAutoFocus={(event) => isByPointer && event.preventDefault()}
      >
        <header class="flex h-11 shrink-0 items-center justify-between pr-2 pl-3">
          <PopoverTitle class="font-medium text-sm">Notifications</PopoverTitle>
          <CloseButton aria-label="Close notifications" onClick={() => setOpen(false)} />
        </header>
        <SegmentedToggle
          label="Notification type"
          class="mx-3 mb-2 flex-none"
          items={() => [
            {
              value: "personal" as Tab,
              label: "Personal",
              icon: <TabLabel text="Personal" news={store.unread() > 0 && "New notifications"} />,
            },
            {
              value: "updates" as Tab,
              label: "Updates",
              icon: <TabLabel text="Updates" news={newUpdates().length > 0 && "New updates"} />,
            },
          ]}
          value={tab}
          onChange={(chosen) => {
            // Set here alone, not where the code changes the tab, so that it stands for the
            // person's own choice.
            hasChosenTab = true;
            setTab(chosen);
          }}
        />
        <div class="min-h-0 flex-1 overflow-y-auto px-1 pb-1">
          <Show when={tab() === "personal"} fallback={<Updates fresh={fresh()} onOpen={open} />}>
            <Personal store={store} fresh={fresh()} onOpen={open} />
          </Show>
        </div>
        <Show when={tab() === "updates" && APP_IDENTITY.updatesPage}>
          {(page) => (
            <div class="p-3">
              <Button variant="secondary" class="w-full" onClick={() => open(page())}>
                All updates
              </Button>
            </div>
          )}
        </Show>
      </PopoverContent>
    </Popover>
  );
}

/**
 * With `news` false there is no dot; otherwise the text becomes the dot's label.
 */
const TabLabel = (props: { text: string; news: string | false }) => (
  <span class="flex items-center gap-1.5">
    {props.text}
    <Show when={props.news}>{(label) => <NewDot label={label()} />}</Show>
  </span>
);

/**
 * Groups that are there are shown whatever the store says about errors, so a failed refresh
 * doesn't take the list away. Only an empty list asks further: not ready gives the spinner, an
 * error the retry button, and neither the empty notice.
 */
function Personal(props: {
  store: NotificationStore;
  fresh: ReadonlySet<string>;
  onOpen: (link: string) => void;
}) {
  // Reading it once is enough, as the popover around it is rebuilt for another owner.
  const { store } = props;
  return (
    <Show
      when={store.groups().length > 0}
      fallback={
        <Show when={store.ready()} fallback={<Spinner label="Loading notifications" class="m-2" />}>
          <Show
            when={store.error()}
            fallback={
              <EmptyState icon="bell" class="py-12" title="No notifications yet">
                Likes, saves, invites and anything else that happens on your account show up here.
              </EmptyState>
            }
          >
            <EmptyState
              icon="bell"
              class="py-12"
              title="Notifications didn’t load"
              action={<RetryButton onRetry={() => void store.refresh()} />}
            >
              Check your connection and try again.
            </EmptyState>
          </Show>
        </Show>
      }
    >
      <ul aria-label="Personal notifications">
        <For each={store.groups()}>
          {(group) => (
            <li>
              <NotificationItem group={group} fresh={props.fresh.has(group.id)} onOpen={props.onOpen} />
            </li>
          )}
        </For>
      </ul>
    </Show>
  );
}

/**
 * Needs no state for loading or failure, because the list starts with the built-in updates and a
 * failed read leaves it alone. It is empty only after a feed without a single whole entry.
 */
function Updates(props: { fresh: ReadonlySet<string>; onOpen: (link: string) => void }) {
  return (
    <Show
      when={productUpdates().length > 0}
      fallback={
        <EmptyState icon="bell" class="py-12" title="No updates yet">
          New features in Velk show up here.
        </EmptyState>
      }
    >
      <ul aria-label="Product updates">
        <For each={productUpdates()}>
          {(update) => (
            <li>
              <ProductUpdateItem update={update} fresh={props.fresh.has(update.slug)} onOpen={props.onOpen} />
            </li>
          )}
        </For>
      </ul>
    </Show>
  );
}
