/*
 * Shows the Share button and its dialog, in which a link to the project can be made, copied and
 * turned off. The button appears only to somebody signed in whose project has a version in the
 * account. The dialog reads the link at each opening, and shows what was known from last time
 * until the answer is there. The link signal drives the whole view: undefined while nothing is
 * known, null when there is no link. Both reading and switching store their answer through take.
 */
import { syncStatus } from "@cloud/sync";
import { readShareLink, type ShareLink, setShareLink } from "@contracts/shares";
import { getSyncState, SCRATCH_PROJECT_ID } from "@document/store";
import { currentUser } from "@service/session";
import { ask } from "@service/studio";
import {
  Button,
  ConfirmDialog,
  Input,
  Popover,
  PopoverContent,
  PopoverTitle,
  PopoverTrigger,
  RadioGroup,
  RadioGroupItem,
  Skeleton,
  TooltipIconButton,
  toast,
  userFacingErrorMessage,
} from "@ui/kit";
import { createResource, createSignal, Show } from "solid-js";
import { isOfTeamNow } from "../sync/status";

/** Lets others look at the open project, once the account has it. */
export function ShareButton(props: { projectId: string }) {
  // The source gives false for the scratch project or when signed out, and then nothing is
  // fetched. Otherwise it gives a new object each time, which counts as a change, so the sync
  // state is read again even if the status kind is the same.
  const [isSaved] = createResource(
    // Asked again when a save may have been the first one.
    () => props.projectId !== SCRATCH_PROJECT_ID && currentUser() && { status: syncStatus().kind },
    async () => ((await getSyncState(props.projectId))?.syncedVersion ?? 0) > 0,
    // With a first value the editor doesn't vanish until this one is there.
    { initialValue: false },
  );
  return (
    <Show when={currentUser() && isSaved.latest}>
      <ShareDialog projectId={props.projectId} />
    </Show>
  );
}

/** What was read last, by project: the dialog opens with it. */
const known = new Map<string, ShareLink | null>();

const openedText = (count: number) => `Opened ${count} ${count === 1 ? "time" : "times"}`;

/**
 * The browser may refuse access to the clipboard. The link then still stands in the read-only
 * field, which selects its text on focus.
 */
async function copyLink({ url }: ShareLink): Promise<void> {
  try {
    await navigator.clipboard.writeText(url);
    toast.success("Link copied");
  } catch {
    toast.error("Couldn’t copy the link", { description: "Select it and copy it by hand." });
  }
}

export function ShareDialog(props: { projectId: string }) {
  /** Undefined until it is known. */
  const [link, setLink] = createSignal(known.get(props.projectId));
  const [failure, setFailure] = createSignal<string | null>(null);
  const [isBusy, setBusy] = createSignal(false);
  const [isStopping, setStopping] = createSignal(false);
  // Null counts as loaded, since it says that the project has no link. Testing for falsy here
  // would leave the placeholder up for every project that isn't shared.
  const isLoading = () => link() === undefined;

  // Writes both places: the signal for this dialog, the map for the next one opened on the same
  // project.
  function take(next: ShareLink | null): void {
    known.set(props.projectId, next);
    setLink(next);
  }

  async function load(): Promise<void> {
    setFailure(null);
    try {
      const answer = await ask(readShareLink, { query: { id: props.projectId } });
      // Whoever has changed it meanwhile knows better.
      if (!isBusy()) take(answer.link);
    } catch (error) {
      console.warn("[velk/share] the link could not be read", error);
      // This is displayed only while the link is unknown. If one was known from before, it stays
      // in view and the failed reading shows just in the console.
      setFailure(userFacingErrorMessage(error, "The link can’t be read just now."));
    }
  }

  /** Answers the link, or undefined when it stayed as it was. */
  async function turn(on: boolean): Promise<ShareLink | null | undefined> {
    // Locks the choice and the copy button until the service has answered, and keeps a reading
    // that comes in meanwhile from replacing the newer state.
    setBusy(true);
    try {
      const answer = await ask(setShareLink, { body: { id: props.projectId, on } });
      take(answer.link);
      return answer.link;
    } catch (error) {
      // Nothing is taken over here, so the dialog goes on showing the earlier state. The function
      // ends with undefined, which tells copy that there is nothing to copy.
      toast.error(on ? "Couldn’t make the link" : "Couldn’t stop sharing", {
        description: userFacingErrorMessage(error, "Try again in a moment."),
      });
    } finally {
      setBusy(false);
    }
  }

  async function copy(): Promise<void> {
    // Makes a link only if there is none yet. The controls that lead here are hidden or disabled
    // while loading, so a link that merely hasn't been read isn't switched on by mistake. When
    // making it fails, turn has already told the person.
    const present = link() ?? (await turn(true));
    if (present) await copyLink(present);
  }

  return (
    <Popover placement="bottom-start" onOpenChange={(isOpen) => isOpen && void load()}>
      <PopoverTrigger as={Button} variant="secondary" class="ml-1 shrink-0">
        Share
      </PopoverTrigger>
      <PopoverContent class="w-76 gap-3 p-3">
        <PopoverTitle class="font-medium text-sm">Who can view</PopoverTitle>
        <Show
          when={!isLoading()}
          fallback={
            <Show when={failure()} fallback={<Skeleton class="h-11" />}>
              <p role="alert">{failure()}</p>
            </Show>
          }
        >
          <RadioGroup
            aria-label="Who can view"
            value={link() ? "link" : "owner"}
            disabled={isBusy()}
            onChange={(who: string) => {
              // Choosing the link makes it and copies it in one go. Going back to the owner only
              // opens the question below; the link, from which the selected value is derived,
              // changes once turn(false) has succeeded.
              if (who === "link" && !link()) void copy();
              if (who === "owner" && link()) setStopping(true);
            }}
          >
            <RadioGroupItem value="owner">{isOfTeamNow() ? "Only your team" : "Only you"}</RadioGroupItem>
            <RadioGroupItem value="link">Anyone with the link</RadioGroupItem>
          </RadioGroup>
        </Show>
        <Show when={link()}>
          {(shared) => (
            <div class="grid gap-1">
              <div class="flex items-center gap-1">
                <Input
                  readOnly
                  aria-label="Link"
                  class="min-w-0 flex-1 text-ellipsis"
                  value={shared().url}
                  onFocus={(event) => event.currentTarget.select()}
                />
                <TooltipIconButton icon="copy" label="Copy link" onClick={() => void copyLink(shared())} />
              </div>
              <p class="text-muted-foreground">
                {openedText(shared().opened)}
                {shared().opensHereOnly && ". Only people at this machine can open it."}
              </p>
            </div>
          )}
        </Show>
        <div class="grid gap-2 border-t pt-3">
          <Button disabled={isBusy() || isLoading()} onClick={() => void copy()}>
            Copy link
          </Button>
          <p class="text-muted-foreground">Makes a link anyone can watch, not edit.</p>
          <p class="text-muted-foreground">
            The project’s films and sounds go along whole, with what was cut out of them. To keep that to
            yourself, send the exported film.
          </p>
          <Show when={!isOfTeamNow()}>
            <p class="text-muted-foreground">
              To edit together, start a team in your account’s menu and move the project there.
            </p>
          </Show>
        </div>
        {/* In here, or answering it would close the popover. */}
        <ConfirmDialog
          open={isStopping()}
          onClose={() => setStopping(false)}
          title="Stop sharing?"
          description="Anyone with the current link will lose access. Sharing again makes a new link."
          confirmLabel="Stop sharing"
          destructive
          onConfirm={() => {
            setStopping(false);
            void turn(false);
          }}
        />
      </PopoverContent>
    </Popover>
  );
}
