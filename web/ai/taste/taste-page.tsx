/*
 * Decides who gets to see the taste library and, for an administrator, frames its five tabs. The
 * looked-up role leads to the library, to another try or to a refusal. The items are shared state
 * outside the page: the frame loads them when they are stale, renews them on a refresh, and holds
 * the tabs back until they are loaded without an error. Files come from the picker or from a drop,
 * and both ways end in `importTasteFiles`, whose progress the header shows.
 */
import { watchForRefresh } from "@ground/page";
import { lookupAdminRole, viewAsUser } from "@service/session";
import { useAuth } from "@ui/controls";
import {
  Button,
  EmptyState,
  Spinner,
  Tabs,
  TabsContent,
  TabsList,
  TabsTrigger,
  TooltipIconButton,
} from "@ui/kit";
import { createResource, createSignal, For, Match, onCleanup, onMount, Show, Switch } from "solid-js";
import { GuidesTab } from "./guides";
import { importProgress, importTasteFiles, listDroppedFiles } from "./import";
import { InspirationTab } from "./inspiration";
import { isTasteFresh, isTasteLoaded, loadTasteItems, tasteLoadError } from "./items";
import { LogTab } from "./log";
import { ReferencesTab } from "./references";

/**
 * Each id must equal the `value` of a `TabsContent` below, or its tab opens on nothing. The first
 * entry is the one shown at the start.
 */
const TASTE_PAGE_TABS = [
  { id: "orvel", label: "Inspiration" },
  { id: "refs", label: "References" },
  { id: "guides", label: "Guides" },
  { id: "checks", label: "Checks" },
  { id: "log", label: "Log" },
] as const;

/** Where administrators build the library from which assistants take their taste. */
export function TastePage(props: { onLeave: () => void }) {
  const auth = useAuth();
  // Asked for anew: the page must not call an administrator a stranger while their role is on its way.
  const [role, { refetch }] = createResource(
    () => auth.user()?.id ?? null,
    async () => ({ isAdmin: await lookupAdminRole() }),
    { initialValue: undefined },
  );
  const back = () => (
    <Button variant="secondary" onClick={() => props.onLeave()}>
      Back to dashboard
    </Button>
  );
  // The first match wins. The answer is wrapped in an object, so `!role.latest` means that none
  // has come yet, even where the answer is false or null. Null offers another try, and that
  // message stays up while the role is asked for again. Signing out does not clear the last
  // answer, which is why `auth.user()` is checked beside it. Everything else, viewing as a user
  // included, ends at the fallback.
  return (
    <Switch
      fallback={
        <EmptyState page class="h-full" title="The taste library is for Velk staff." action={back()} />
      }
    >
      <Match when={role.loading && !role.latest}>
        <Spinner class="m-auto mt-40 block" label="Loading" />
      </Match>
      <Match when={auth.user() && role.latest?.isAdmin === null}>
        <EmptyState
          page
          class="h-full"
          icon="alert-warning"
          title="The library didn’t load"
          action={<Button onClick={() => refetch()}>Try again</Button>}
        >
          Check your connection and try again.
        </EmptyState>
      </Match>
      <Match when={auth.user() && role.latest?.isAdmin && !viewAsUser()}>
        <TasteLibrary onLeave={props.onLeave} />
      </Match>
    </Switch>
  );
}

function TasteLibrary(props: { onLeave: () => void }) {
  const [isDropping, setDropping] = createSignal(false);
  let picker!: HTMLInputElement;
  // Shared by the header's button and the References tab, so both open the one hidden input.
  const add = () => picker.click();
  // The items outlive this component, so coming back while they are fresh costs no request.
  onMount(() => {
    if (!isTasteFresh()) void loadTasteItems();
  });
  // What `watchForRefresh` returns is run when the page goes. A first load still under way is not
  // doubled, and a failed one is left to the button in `NotLoaded`.
  onCleanup(
    watchForRefresh(
      () => void loadTasteItems(),
      // What is being added would be missing from the answer.
      () => isTasteLoaded() && !tasteLoadError() && !isTasteFresh() && !importProgress(),
    ),
  );
  // Looks at the types because the browser withholds the files themselves until the drop. Dragged
  // text has no "Files" and is left alone.
  const hasFiles = (event: DragEvent) => event.dataTransfer?.types.includes("Files");
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: files are dropped anywhere; the button does the same
    <div
      class="relative flex h-full flex-col"
      onDragOver={(event) => {
        if (!hasFiles(event)) return;
        // Without this the browser doesn't accept the element as a place to drop, and `onDrop`
        // would not fire.
        event.preventDefault();
        setDropping(true);
      }}
      onDragLeave={(event) => {
        // The event also fires on the way from one child to another; `relatedTarget` is what is
        // being entered. It is null when the pointer leaves the window, and `contains(null)` is
        // false, so the hint goes then too.
        if (!event.currentTarget.contains(event.relatedTarget as Node | null)) setDropping(false);
      }}
      onDrop={(event) => {
        if (!hasFiles(event)) return;
        // Keeps the browser from opening the file in place of the application.
        event.preventDefault();
        setDropping(false);
        // The transfer can be read only during the event, so the listing has to start right here;
        // just the import waits for it.
        void listDroppedFiles(event.dataTransfer!).then(importTasteFiles);
      }}
    >
      <Tabs class="min-h-0 flex-1 gap-0" defaultValue={TASTE_PAGE_TABS[0].id}>
        <header class="flex h-12 shrink-0 items-center gap-2 border-seam border-b pr-3 pl-2">
          <TooltipIconButton icon="chevron-left" label="Back to dashboard" onClick={() => props.onLeave()} />
          <h1 class="pr-4 font-medium text-base">Taste library</h1>
          <TabsList class="flex-1">
            <For each={TASTE_PAGE_TABS}>
              {({ id, label }) => <TabsTrigger value={id}>{label}</TabsTrigger>}
            </For>
          </TabsList>
          <Show when={importProgress()}>
            {(progress) => (
              <span role="status" class="text-muted-foreground tabular-nums">
                Adding {progress().done}/{progress().total}
              </span>
            )}
          </Show>
          <Button onClick={add}>Add references</Button>
          <input
            ref={picker}
            type="file"
            multiple
            hidden
            accept="image/*,video/*"
            onChange={() => {
              // The spread copies the files before the next line empties the input. Picked files
              // carry no folder, hence null.
              void importTasteFiles([...picker.files!].map((file) => ({ file, folder: null })));
              // Choosing the same file again would otherwise change nothing and fire no event.
              picker.value = "";
            }}
          />
        </header>
        <Show when={isTasteLoaded()} fallback={<Spinner class="m-auto mt-40 block" label="Loading" />}>
          <Show when={!tasteLoadError()} fallback={<NotLoaded />}>
            <TabsContent value="orvel">
              <InspirationTab />
            </TabsContent>
            <TabsContent value="refs">
              <ReferencesTab onAdd={add} />
            </TabsContent>
            <TabsContent value="guides">
              <GuidesTab shows="guides" />
            </TabsContent>
            <TabsContent value="checks">
              <GuidesTab shows="checks" />
            </TabsContent>
            <TabsContent value="log">
              <LogTab />
            </TabsContent>
          </Show>
        </Show>
      </Tabs>
      <Show when={isDropping()}>
        <div class="pointer-events-none absolute inset-2 z-20 grid place-items-center rounded-xl border-2 border-ring border-dashed bg-background/80 font-medium text-base">
          Drop to add to Review
        </div>
      </Show>
    </div>
  );
}

/**
 * Takes the place of all tabs while there is a load error. The button loads without asking whether
 * the items are fresh.
 */
const NotLoaded = () => (
  <EmptyState
    page
    class="flex-1"
    icon="alert-warning"
    title="The library didn’t load"
    action={<Button onClick={() => void loadTasteItems()}>Try again</Button>}
  >
    {tasteLoadError()}
  </EmptyState>
);
