/*
 * Lists what the signed-in person exported, with a switch for keeping small copies to play. The
 * history holds one list with its rows, the copies setting and the mark from which older rows are
 * read; reading, switching and removing all work on it. Rows get their export as a plain value and
 * keep for themselves whether details or player are open. A failure before anything was loaded
 * shows a retry button; later ones show a toast and leave the list usable.
 */
import { EXPORT_FILES } from "@contracts/export-files";
import {
  chooseExportCopies,
  type ExportList,
  type KeptExport,
  listExports,
  removeExport,
} from "@contracts/exports";
import { formatFileSize } from "@export/status/labels";
import { ageText, formatClockTime, formatDimensions, formatFrameRate } from "@ground/basics";
import { ask } from "@service/studio";
import { useNavigate } from "@solidjs/router";
import { DetailsList, RetryButton, SeparatedStack, SettingRow, SettingsSection, useAuth } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, ToggleSwitch, TooltipIconButton, toast } from "@ui/kit";
import { createSignal, createUniqueId, For, type JSX, onMount, Show } from "solid-js";
import { askPerson } from "../root/question";
import { studioRoute } from "../root/routes";

const DAY_MS = 24 * 60 * 60_000;
/**
 * Used twice: as the visible title of the row and as the hidden label of its switch.
 */
const COPIES_TITLE = "Keep small copies to play here";

/** Everything that the person exported, on any device. */
export function ExportsPage() {
  // The keyed `Show` builds the history anew when the user id changes, so one person's list
  // doesn't stay on screen for the next. Nothing is shown while nobody is signed in.
  const auth = useAuth();
  return (
    <Show when={auth.user()?.id} keyed>
      <ExportHistory />
    </Show>
  );
}

function ExportHistory() {
  const [list, setList] = createSignal<ExportList | null>(null);
  const [isUnreadable, setUnreadable] = createSignal(false);
  const [isReading, setReading] = createSignal(false);

  // Without `before` it reads the newest exports and replaces the list. With it, it fetches older
  // ones and adds them at the end.
  async function read(before?: number) {
    setReading(true);
    try {
      const found = await ask(listExports, { query: { before } });
      // The list is looked up after the answer has come, so a row removed during the wait doesn't
      // return. It can't be null when `before` is given, as that comes from a button shown with a
      // loaded list. The copies setting and the next mark come from the latest answer.
      setList({ ...found, exports: [...(before ? list()!.exports : []), ...found.exports] });
      setUnreadable(false);
    } catch {
      // With older rows the list is already on screen, so a toast is enough and the button can be
      // pressed again. On a first read there is nothing to show but the retry button.
      if (before) toast.error("Couldn’t reach your account");
      else setUnreadable(true);
    }
    setReading(false);
  }
  onMount(() => void read());

  async function choose(copies: boolean) {
    // Not null here, because the switch is disabled until a list has loaded.
    const before = list()!;
    // Moves the switch at once; the request follows.
    setList({ ...before, copies });
    try {
      await ask(chooseExportCopies, { body: { on: copies } });
    } catch {
      // Puts back the setting alone, on the list as it is now. Restoring `before` whole would lose
      // rows that were added, and bring back rows that were removed, during the request.
      setList((now) => now && { ...now, copies: before.copies });
      toast.error("Couldn’t change that", { description: "Please try again." });
    }
  }

  async function remove(film: KeptExport) {
    const isSure = await askPerson({
      title: "Remove this export from the list?",
      description:
        film.kind === "image"
          ? "What you saved stays where it is."
          : "Its small copy goes, too. The film that you saved stays where it is.",
      confirmLabel: "Remove",
      destructive: true,
    });
    // Nothing has been sent yet, so saying no leaves both list and account as they were.
    if (!isSure) return;
    try {
      await ask(removeExport, { path: { id: String(film.id) } });
      // The row goes once the service has agreed, unlike the switch above, which moves first.
      // Filtering the current list keeps what was loaded in the meantime.
      setList((now) => now && { ...now, exports: now.exports.filter(({ id }) => id !== film.id) });
    } catch {
      toast.error("Couldn’t remove it", { description: "Please try again." });
    }
  }

  return (
    <>
      <SettingsSection title="Exports">
        <SettingRow
          layout="inline"
          title={COPIES_TITLE}
          description="After an export, its first three minutes go to your account in a small size."
          action={
            <ToggleSwitch
              hideLabel
              label={COPIES_TITLE}
              checked={list()?.copies ?? false}
              disabled={!list()}
              onChange={(on) => void choose(on)}
            />
          }
        />
      </SettingsSection>
      <Show
        when={list()}
        fallback={
          <Show when={isUnreadable()}>
            <div class="flex flex-col items-start gap-2 text-muted-foreground">
              Your exports could not be loaded.
              <RetryButton onRetry={() => void read()} />
            </div>
          </Show>
        }
      >
        {(shown) => (
          <Show
            when={shown().exports.length}
            fallback={
              <p class="text-pretty text-muted-foreground">
                Nothing exported yet. Every film and picture that you export while you are signed in is listed
                here, whichever device it was made on.
              </p>
            }
          >
            <SeparatedStack>
              <For each={shown().exports}>
                {(film) => <ExportRow film={film} onRemove={() => void remove(film)} />}
              </For>
            </SeparatedStack>
            <Show when={shown().next}>
              {(next) => (
                <Button
                  variant="secondary"
                  class="self-start"
                  disabled={isReading()}
                  onClick={() => void read(next())}
                >
                  Show older
                </Button>
              )}
            </Show>
          </Show>
        )}
      </Show>
    </>
  );
}

/**
 * Labels for exports that didn't finish. One without a status has no such label in its facts.
 */
const ENDED = { failed: "Failed", canceled: "Canceled" };

/** Why there is nothing to play, where that isn't plain. */
function missingCopyText({ status, copy, at }: KeptExport): string | null {
  // A failed or cancelled export says so in its facts already, and for a copy that is there, or
  // marked as none, there is nothing to explain.
  if (status || copy === "there" || copy === "none") return null;
  // A promised copy is believed for a day. Three hours after the export 10,800,000 ms have passed,
  // less than 86,400,000, so it is still on its way; after 26 hours, at 93,600,000 ms, the text
  // below takes over.
  if (copy === "coming" && Date.now() - Date.parse(at) < DAY_MS) return "A copy to play is on its way.";
  return "No copy to play: none could be made, for example because the film was moved or saved over.";
}

function ExportRow(props: { film: KeptExport; onRemove: () => void }) {
  const navigate = useNavigate();
  // Links the Details button with the block it opens, through `aria-controls`.
  const details = createUniqueId();
  const [isOpen, setOpen] = createSignal(false);
  // Apart from `isOpen`, so the film and the details can be open at the same time. The picture's
  // button flips it, which is why the same button also closes the film.
  const [isPlaying, setPlaying] = createSignal(false);
  // Read once, which is enough: `For` makes a new row when it is given a new export object.
  const { film } = props;
  const name = film.projectName ?? "Untitled project";
  // Conditions that don't hold leave a false, null or zero value, and the filter at the end drops
  // these. A picture export of 3 files gives "3 images", one of a single file gives nothing. The
  // length is compared with null, so a length of 0 is still formatted rather than dropped.
  const facts = [
    film.status && ENDED[film.status],
    (film.kind === "image" && film.files && film.files > 1 && `${film.files} images`) || null,
    film.format.toUpperCase(),
    film.width && film.height && formatDimensions(film.width, film.height),
    film.durationSec !== null && formatClockTime(film.durationSec),
    film.bytes && formatFileSize(film.bytes),
  ].filter(Boolean);

  return (
    <article class="flex flex-col gap-3" aria-label={name}>
      <div class="flex items-center gap-3">
        <ExportPicture film={film} isPlaying={isPlaying()} onPlay={() => setPlaying(!isPlaying())} />
        <div class="flex min-w-0 flex-1 flex-col">
          <div class="truncate text-sm">
            {name}
            <Show when={film.sceneName}>
              {(scene) => <span class="text-muted-foreground"> | {scene()}</span>}
            </Show>
          </div>
          <div class="truncate text-muted-foreground tabular-nums phone:whitespace-normal">
            {
              // Where a line ends, a size stays whole.
              facts.map((fact) => `${fact}`.replaceAll(" ", "\u00a0")).join(", ")
            }
          </div>
          <div class="text-muted-foreground first-letter:uppercase">{ageText(film.at)}</div>
        </div>
        <Show when={film.projectId}>
          {(id) => (
            <TooltipIconButton
              icon="external-link"
              label="Open project"
              onClick={() => navigate(studioRoute(id()))}
            />
          )}
        </Show>
        <TooltipIconButton
          icon="info"
          label="Details"
          aria-expanded={isOpen()}
          aria-controls={details}
          onClick={() => setOpen(!isOpen())}
        />
        <TooltipIconButton
          icon="trash-outline"
          label="Remove from the list"
          onClick={() => props.onRemove()}
        />
      </div>
      <Show when={missingCopyText(film)}>
        {(text) => <p class="text-pretty text-muted-foreground">{text()}</p>}
      </Show>
      <Show when={isPlaying() && film.copyUrl}>
        {(address) => (
          // biome-ignore lint/a11y/useMediaCaption: a person's own film
          <video src={address()} controls autoplay playsinline class="max-h-80 w-full rounded-md bg-black" />
        )}
      </Show>
      <Show when={isOpen()}>
        <ExportDetails id={details} film={film} />
      </Show>
    </article>
  );
}

function iconOf({ kind, format }: KeptExport) {
  // Comes first because the lookup below is meant for films and sound; there the file type tells
  // the two apart.
  if (kind === "image") return "image";
  return EXPORT_FILES[format].mime.startsWith("audio/") ? "audio" : "film-video-export";
}

function ExportPicture(props: { film: KeptExport; isPlaying: boolean; onPlay: () => void }) {
  // Shared by the button and the plain icon, so rows with and without a copy line up.
  const frame =
    "relative flex aspect-video w-20 shrink-0 items-center justify-center overflow-hidden rounded-sm bg-canvas text-muted-foreground";
  // With a copy, its own video serves as the still and the whole picture is a button. Without one
  // there is nothing to play, so the icon stands in a plain span that can't be focused or pressed.
  return (
    <Show
      when={props.film.copyUrl}
      fallback={
        <span class={frame}>
          <Icon name={iconOf(props.film)} class="opacity-50" />
        </span>
      }
    >
      {(address) => (
        <button
          type="button"
          class={frame}
          aria-label={props.isPlaying ? "Close the film" : "Play"}
          onClick={() => props.onPlay()}
        >
          {/* Not from its very start: many films begin with an empty picture. */}
          <video src={`${address()}#t=1`} preload="metadata" muted class="size-full object-cover" />
          <span class="absolute inset-0 flex items-center justify-center bg-black/30 text-white">
            <Icon name={props.isPlaying ? "close-remove" : "controls-play-filled"} />
          </span>
        </button>
      )}
    </Show>
  );
}

/** All that the account knows of an export. */
function ExportDetails(props: { id: string; film: KeptExport }) {
  const { film } = props;
  // An export may carry no facts about the machine; the empty object lets the rows below read them
  // as undefined.
  const { client = {} } = film;
  // Rows whose value is empty or missing are left out when the list is drawn, so an unknown fact
  // leaves no bare label. Times are rounded to seconds but never below one: 12,600 ms reads "13
  // s", and 400 ms, which rounds to 0, reads "1 s". The check for a number lets a time of 0
  // through, which gives "1 s" too.
  const rows: readonly (readonly [string, JSX.Element])[] = [
    ["Frame rate", film.fps && formatFrameRate(film.fps)],
    ["Took", typeof film.renderMs === "number" && `${Math.max(1, Math.round(film.renderMs / 1000))} s`],
    ["Templates", film.templates?.map(({ name }) => name).join(", ")],
    [
      "Made in",
      `${film.platform === "desktop" ? "the desktop application" : "a browser"}, Velk ${film.version}`,
    ],
    ["Graphics", client.gpu],
    ["Processor", [client.cores && `${client.cores} cores`, client.arch].filter(Boolean).join(", ")],
    ["Memory", client.memGb && `${client.memGb} GB`],
    ["Error", film.error],
  ];
  return (
    <DetailsList
      id={props.id}
      class="grid-cols-[auto_1fr] gap-x-4 gap-y-1 rounded-md bg-muted p-3"
      details={rows.flatMap(([label, value]) => (value ? { label, value } : []))}
    />
  );
}
