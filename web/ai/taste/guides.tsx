/*
 * Shows the guides and checks that assistants read, and lets people rewrite them. Two sources are
 * loaded together: the texts that come with the application, and those saved on the service, which
 * win where they exist. Both editors hand their text to one save function, which reads the newest
 * state, looks for a conflict in that text alone, and puts the change into it. Drafts live outside
 * the components under the name of their text, so they outlast a change of topic or tab.
 */
import { readTasteGuides, saveTasteGuides, type TasteGuides } from "@contracts/taste";
import { formatMoment } from "@ground/basics";
import { ask } from "@service/studio/ask";
import {
  Button,
  cn,
  EmptyState,
  Spinner,
  TextField,
  TextFieldTextArea,
  tellFailure,
  toast,
  userFacingErrorMessage,
} from "@ui/kit";
import { createResource, createSignal, For, type JSX, Match, Show, Switch } from "solid-js";
import { GUIDE_TOPICS, type GuideTopic } from "../guides/guide-topics";

type Guide = TasteGuides["topics"][string];

/** The guides as the application brings them along. */
async function readOwnGuides(): Promise<Record<GuideTopic, Guide>> {
  // Imported on demand, so the guides are fetched only when this tab needs them.
  const { readGuide } = await import("../guides/guides");
  const guides = GUIDE_TOPICS.map(async (topic): Promise<[string, Guide]> => {
    // The first line becomes the title and the rest the body: “# Interface”, an empty line and
    // “People know…” give the title “Interface” and a body that begins with “People”.
    const [heading, ...body] = (await readGuide(topic)).split("\n");
    return [topic, { title: heading!.replace(/^# /, ""), body: body.join("\n").trim() }];
  });
  return Object.fromEntries(await Promise.all(guides)) as Record<GuideTopic, Guide>;
}

interface Loaded {
  own: Record<GuideTopic, Guide>;
  written: TasteGuides;
}

/** What assistants are told: a guide on each topic, or what they should look for. */
export function GuidesTab(props: { shows: "guides" | "checks" }) {
  const [loaded, { refetch, mutate }] = createResource<{ value?: Loaded; error?: string } | null>(
    async () => {
      try {
        // Both are needed to show anything, so a failure of either one leads to the error page.
        const [own, written] = await Promise.all([readOwnGuides(), ask(readTasteGuides)]);
        return { value: { own, written } };
      } catch (error) {
        // The failure is given back as a value, so that reading the resource doesn't throw and the
        // page can offer another try.
        return { error: userFacingErrorMessage(error) };
      }
    },
    { initialValue: null },
  );

  // Resolves to true only when the text is stored. Failures are told here and give false instead
  // of an error, so the caller can keep the draft and needn't catch anything.
  async function save(text: GuideText, value: string): Promise<boolean> {
    const { own, written } = loaded.latest!.value!;
    try {
      const newest = await ask(readTasteGuides);
      // Compares only the text being saved, as it was loaded and as it is now. Changes that others
      // made to other texts are no conflict and are kept.
      if (text.of(newest) !== text.of(written)) {
        // Their text becomes the one to compare with. The draft stays, and saving again passes
        // this check unless the text has changed once more.
        mutate({ value: { own, written: newest } });
        toast.error("Somebody else has changed this text", {
          description: "Yours isn’t saved yet. Cancel to see theirs, or save again to replace it.",
        });
        return false;
      }
      // The change goes into the newest state, not the loaded one; otherwise saving would put old
      // versions of the other texts back.
      const next = { ...newest, ...text.put(newest, value) };
      // Sends the version that the change is based on; the answer brings the new one.
      const body = { topics: next.topics, checks: next.checks, version: newest.version };
      const { version } = await ask(saveTasteGuides, { body });
      const updatedAt = new Date().toISOString();
      // Takes over what was saved without loading again. The time is this computer's own until the
      // next load.
      mutate({ value: { own, written: { ...next, version, updatedAt } } });
      toast.success("Saved", { description: `The AI uses version ${version} from its next request.` });
      return true;
    } catch (error) {
      tellFailure("Couldn’t save")(error);
      return false;
    }
  }

  return (
    <Switch fallback={<Spinner class="m-auto mt-20 block" label="Loading" />}>
      <Match when={loaded.latest?.error}>
        {(reason) => (
          <EmptyState
            page
            class="h-full"
            icon="alert-warning"
            title="The guides didn’t load"
            action={<Button onClick={() => refetch()}>Try again</Button>}
          >
            {reason()}
          </EmptyState>
        )}
      </Match>
      <Match when={loaded.latest?.value}>
        {(guides) => (
          <Show when={props.shows === "guides"} fallback={<Checks {...guides()} onSave={save} />}>
            <Topics {...guides()} onSave={save} />
          </Show>
        )}
      </Match>
    </Switch>
  );
}

/** One text among the guides: the others may be written by somebody else meanwhile. */
interface GuideText {
  /**
   * Undefined where nothing is saved for this text. Two undefined values are equal, so a first
   * save is no conflict.
   */
  of(guides: TasteGuides): string | undefined;
  /**
   * Gives only the part that changes, to be laid over the whole. It must leave the guides it gets
   * as they are.
   */
  put(guides: TasteGuides, value: string): Partial<TasteGuides>;
}
type Saving = Loaded & { onSave: (text: GuideText, value: string) => Promise<boolean> };

const checksText: GuideText = { of: ({ checks }) => checks, put: (_, checks) => ({ checks }) };

function Topics(props: Saving) {
  // Opens at the twelfth topic, or at the first when there are fewer.
  const [chosen, setChosen] = createSignal<GuideTopic>(GUIDE_TOPICS[11] ?? GUIDE_TOPICS[0]);
  // A saved text goes before the application's own.
  const guide = () => props.written.topics[chosen()] ?? props.own[chosen()];
  function save(value: string): Promise<boolean> {
    // Topic and title are held fast here, because the person may choose another topic while the
    // save is waiting for the service.
    const topic = chosen();
    const { title } = guide();
    const text: GuideText = {
      of: ({ topics }) => topics[topic]?.body,
      put(guides, body) {
        // A copy, so that the deletion below doesn't touch the guides that were handed in.
        const topics = { ...guides.topics, [topic]: { title, body } };
        // One that says the same as the application's own follows that again.
        if (body === props.own[topic].body) delete topics[topic];
        return { topics };
      },
    };
    return props.onSave(text, value);
  }
  return (
    <div class="flex h-full">
      <nav aria-label="Topics" class="w-48 shrink-0 overflow-y-auto border-seam border-r px-2 py-3">
        <For each={GUIDE_TOPICS}>
          {(topic) => (
            <button
              type="button"
              aria-current={topic === chosen() || undefined}
              class={cn(
                "flex h-7 w-full items-center rounded-sm px-1 text-left text-muted-foreground hover:bg-accent hover:text-foreground",
                topic === chosen() && "bg-accent text-accent-foreground",
              )}
              onClick={() => setChosen(topic)}
            >
              {topic[0]!.toUpperCase() + topic.slice(1)}
            </button>
          )}
        </For>
      </nav>
      <Show when={chosen()} keyed>
        {(topic) => (
          <EditableText
            name={topic}
            title={guide().title}
            text={guide().body}
            version={props.written}
            onSave={save}
          />
        )}
      </Show>
    </div>
  );
}

const Checks = (props: Saving) => (
  <EditableText
    name="checks"
    title="Checks"
    about="What assistants look for in their own work, one thing a line. They read it at the end of the guide on style."
    text={props.written.checks}
    version={props.written}
    onSave={(checks) => props.onSave(checksText, checks)}
  />
);

/** What is being written, by the names of the texts. It stays while the person looks at something else. */
const [drafts, setDrafts] = createSignal<Readonly<Record<string, string | null>>>({});

/**
 * Shows one text, or a field to write in while there is a draft for its name. The draft alone
 * decides between the two, so somebody who comes back to a text finds it still open.
 */
function EditableText(props: {
  name: string;
  title: string;
  about?: string;
  text: string;
  version: TasteGuides;
  onSave: (text: string) => Promise<boolean>;
}) {
  // Null means that nobody is writing. An empty draft is still a draft, so the checks compare with
  // null and not for truth.
  const draft = () => drafts()[props.name] ?? null;
  const setDraft = (text: string | null) => setDrafts((all) => ({ ...all, [props.name]: text }));
  const [isSaving, setSaving] = createSignal(false);
  const version = () => {
    const { version, updatedAt } = props.version;
    // The version belongs to all the guides together: saving one topic changes the number shown at
    // the others too.
    return updatedAt ? `Version ${version} | ${formatMoment(updatedAt)}` : "As Velk brings it along";
  };
  async function save(): Promise<void> {
    setSaving(true);
    // Trimmed like the application's own texts, so that one put back to the original wording is
    // recognised as equal. The draft goes only after a successful save.
    if (await props.onSave(draft()!.trim())) setDraft(null);
    setSaving(false);
  }
  return (
    <article class="min-w-0 flex-1 overflow-y-auto px-6 py-4">
      <div class="mx-auto grid max-w-170 gap-3">
        <header class="flex items-center gap-2">
          <h2 class="font-medium text-lg">{props.title}</h2>
          <span class="flex-1 text-muted-foreground">{version()}</span>
          <Show
            when={draft() !== null}
            fallback={
              <Button variant="secondary" onClick={() => setDraft(props.text)}>
                Edit
              </Button>
            }
          >
            <Button variant="secondary" onClick={() => setDraft(null)}>
              Cancel
            </Button>
            <Button disabled={isSaving()} onClick={save}>
              Save
            </Button>
          </Show>
        </header>
        <Show when={props.about}>
          <p class="text-muted-foreground text-sm leading-5">{props.about}</p>
        </Show>
        <Show when={draft() !== null} fallback={<WrittenText text={props.text} />}>
          <TextField value={draft()!} onChange={setDraft}>
            <TextFieldTextArea rows={24} aria-label={props.title} class="text-sm leading-5" />
          </TextField>
        </Show>
      </div>
    </article>
  );
}

/** A line with what stands between pairs of stars in bold, and between backquotes as code. */
const Line = (props: { text: string }) => (
  <For each={props.text.split(/(\*\*[^*]+\*\*|`[^`]+`)/)}>
    {(part, at) => {
      // Splitting by a group in parentheses keeps the matches, and they land at the odd places: “a
      // **b** c” gives “a ”, “**b**” and “ c”.
      if (at() % 2 === 0) return part;
      return part.startsWith("`") ? (
        <code class="rounded-sm bg-muted px-1 font-mono text-xs">{part.slice(1, -1)}</code>
      ) : (
        <strong class="font-medium">{part.slice(2, -2)}</strong>
      );
    }}
  </For>
);

/**
 * Renders the few forms that the guides use line by line: numbered steps, bullets and plain
 * paragraphs. Lines don't know of each other, so numbers are shown as written and not counted.
 */
function WrittenText(props: { text: string }) {
  const describe = (line: string): JSX.Element => {
    // Finds the number, then a heading in capitals if a dash, colon, parenthesis or “ = ” follows
    // it. “3. TYPE — use one face” gives “3”, “TYPE” and “ — use one face”. In “1. Look at it” the
    // second group stays undefined and the whole sentence goes into the third.
    const step = /^(\d+)\. (?:([A-Z][A-Z\d /&'’-]{2,}?)(?=\s*(?:[—:(–-]| = )))?(.*)$/.exec(line);
    if (step) {
      return (
        <p class="flex gap-2">
          <span class="w-5 shrink-0 text-right text-muted-foreground tabular-nums">{step[1]}</span>
          <span>
            <Show when={step[2]}>
              <strong class="font-medium">{step[2]}</strong>
            </Show>
            <Line text={step[3]!} />
          </span>
        </p>
      );
    }
    // A star is no bullet here, so a line that begins with bold text stays a paragraph.
    const bullet = /^\s*[-·•]\s*(.*)$/.exec(line);
    return bullet ? (
      <p class="flex gap-2">
        <span class="w-5 shrink-0 text-right text-muted-foreground">•</span>
        <span>
          <Line text={bullet[1]!} />
        </span>
      </p>
    ) : (
      <p>
        <Line text={line} />
      </p>
    );
  };
  // Empty lines are dropped; the gap of the grid sets the lines apart.
  return (
    <div class="grid gap-2 text-sm leading-5">
      <For each={props.text.split("\n").filter((line) => line.trim())}>{describe}</For>
    </div>
  );
}
