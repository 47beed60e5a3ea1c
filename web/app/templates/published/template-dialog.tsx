/*
 * Shows the template picked on the shelf and lets people start a project from it, with extra tools
 * for administrators. The slug in openTemplateSlug decides what is open, and the template itself
 * is looked up in the shared list, so reading the list again updates the dialog. Using, changing
 * and deleting all go through run, which allows one action at a time and turns failures into
 * toasts. Administrators' changes are sent first and then followed by a refresh, since nothing
 * here alters the list by hand.
 */
import {
  changeTemplate,
  type ProjectTemplate,
  removeTemplate,
  saveTemplateCover,
  useTemplate,
} from "@contracts/project-templates";
import { newProjectId } from "@document/store/projects";
import { ageText } from "@ground/basics";
import { APP_IDENTITY } from "@ground/settings";
import { ask, StudioApiError } from "@service/studio";
import { onDemand, openOutside, useAuth } from "@ui/controls";
import { Icon } from "@ui/icons";
import { Button, CloseButton, Dialog, DialogContent, DialogTitle, toast } from "@ui/kit";
import { createMemo, createSignal, For, Match, Show, Switch } from "solid-js";
import { isPhoneBrowser, USE_ON_COMPUTER } from "../../root/device";
import { askPerson } from "../../root/question";
import { studioRoute } from "../../root/routes";
import {
  COVER_ACCEPT,
  checkCoverImage,
  editTarget,
  editTemplateDetails,
  openTemplateSlug,
  projectTemplates,
  refreshProjectTemplates,
  setOpenTemplateSlug,
} from "./client";
import { parseTemplateDescription } from "./description";
import { TemplateCover } from "./template-card";

/**
 * Imported on demand because the publish dialog statically brings in the code that draws covers
 * from the editor's canvas, which people who only look at templates don't need.
 */
const TemplatePublishDialog = onDemand(
  async () => (await import("../publish/publish-dialog")).TemplatePublishDialog,
);

/**
 * "use" and "cover" have button texts of their own while they run; "other" merely disables the
 * buttons.
 */
type Action = "use" | "cover" | "other";

/** Why a project couldn't begin. */
function describeFailure(error: unknown): string {
  // Errors of other classes have no kind to go by and end in the general text.
  const kind = error instanceof StudioApiError ? error.kind : null;
  if (kind === "unauthenticated") return "Sign in to use a template.";
  if (kind === "offline") return "You seem to be offline.";
  return "Could not create the project from this template.";
}

/** One template with what it is for, and the way to a project of one's own. */
export function ProjectTemplateDialog(props: { onNavigate: (path: string) => void }) {
  const auth = useAuth();
  // Null while idle. The dialog and the administrators' box share it, so using a template and
  // changing it can't overlap.
  const [running, setRunning] = createSignal<Action | null>(null);
  // Null when no slug is set and also when the list no longer holds it, so a deleted template
  // closes its dialog as soon as the list is read again.
  const open = () => projectTemplates().find(({ slug }) => slug === openTemplateSlug()) ?? null;
  /** While the dialog leaves, it still shows what it was about. */
  const shown = createMemo<ProjectTemplate | null>((last) => open() ?? last, null);
  // Clears only the slug. The memo above keeps the last template, so the content never falls back
  // to nothing once something was shown.
  const close = () => setOpenTemplateSlug(null);

  // Failures of work end here as toasts, so callers can drop the promise. It also resolves after a
  // failure, so what must follow success belongs inside work.
  async function run(action: Action, work: () => Promise<unknown>, failure: (error: unknown) => string) {
    // A second action is dropped, not queued.
    if (running()) return;
    setRunning(action);
    try {
      await work();
    } catch (error) {
      toast.error(failure(error));
    }
    // Reached after success and failure alike, because the catch above doesn't throw on.
    setRunning(null);
  }

  const use = ({ slug }: ProjectTemplate) =>
    run(
      "use",
      async () => {
        // The id is made here and sent along, so the route is known without reading it from the
        // answer. Each try gets a new one.
        const id = newProjectId();
        await ask(useTemplate, { path: { slug }, body: { projectId: id } });
        // Closing and moving on wait for the service; if it refuses, the dialog stays open for
        // another try.
        close();
        props.onNavigate(studioRoute(id));
      },
      describeFailure,
    );

  // The publish dialog stands beside this one, not inside it, so it can be open while this one is
  // closed. It is mounted only while editTarget holds a slug.
  return (
    <>
      <Show when={editTarget()}>
        <TemplatePublishDialog onClose={() => editTemplateDetails(null)} />
      </Show>
      <Dialog open={open() !== null} onOpenChange={(isOpen) => !isOpen && close()} preventScroll={false}>
        <DialogContent showCloseButton={false} class="max-h-11/12 w-200 max-w-full gap-0 overflow-y-auto p-0">
          <Show when={shown()}>
            {(template) => (
              <>
                <header class="flex items-center gap-3 py-3 pr-12 pl-5">
                  <DialogTitle class="min-w-0 flex-1 truncate text-lg">
                    {template().title}
                    {template().status === "draft" && " | Draft"}
                  </DialogTitle>
                  <Show when={!isPhoneBrowser()}>
                    <Button disabled={running() !== null} onClick={() => void use(template())}>
                      {running() === "use" ? "Creating your project…" : "Use template"}
                    </Button>
                  </Show>
                </header>
                <Show when={isPhoneBrowser()}>
                  <p class="px-5 pb-3 text-muted-foreground text-sm">{USE_ON_COMPUTER}</p>
                </Show>
                <div class="flex aspect-video shrink-0 items-center justify-center overflow-hidden bg-canvas text-muted-foreground">
                  <TemplateCover cover={template().cover} />
                </div>
                <div class="grid gap-x-8 gap-y-5 p-5 md:grid-cols-[1fr_12rem]">
                  <Description text={template().description} />
                  <aside class="flex flex-col items-start gap-2 text-muted-foreground">
                    <span class="flex items-center gap-1">
                      <Icon name="velk-logo" class="-ml-1" />
                      {APP_IDENTITY.name}
                    </span>
                    <span>Updated {ageText(template().updatedAt)}</span>
                    <Show when={APP_IDENTITY.supportAddress}>
                      {(address) => (
                        <Button variant="link" onClick={() => openOutside(`mailto:${address()}`)}>
                          Contact support
                        </Button>
                      )}
                    </Show>
                    <Show when={template().tags.length}>
                      <ul aria-label="Tags" class="flex flex-wrap gap-1">
                        <For each={template().tags}>
                          {(tag) => (
                            <li class="rounded-xs bg-secondary px-1.5 text-secondary-foreground">{tag}</li>
                          )}
                        </For>
                      </ul>
                    </Show>
                  </aside>
                  <Show when={auth.isAdmin()}>
                    <AdministratorBox
                      template={template()}
                      running={running()}
                      run={run}
                      onClose={close}
                      onNavigate={props.onNavigate}
                    />
                  </Show>
                </div>
                <CloseButton class="absolute top-3 right-3" disabled={running() !== null} onClick={close} />
              </>
            )}
          </Show>
        </DialogContent>
      </Dialog>
    </>
  );
}

function Description(props: { text: string }) {
  // Parsed again whenever the text changes, for instance after an edit. Empty text gives no
  // blocks, and the fallback line shows.
  const blocks = () => parseTemplateDescription(props.text);
  return (
    <div class="flex min-w-0 flex-col gap-2 text-pretty text-sm">
      <For each={blocks()} fallback={<p class="text-muted-foreground">No description yet.</p>}>
        {(block) => (
          <Switch>
            <Match when={block.kind === "heading" && block}>
              {(heading) => <h3 class="font-medium">{heading().text}</h3>}
            </Match>
            <Match when={block.kind === "paragraph" && block}>
              {(paragraph) => <p>{paragraph().text}</p>}
            </Match>
            <Match when={block.kind === "list" && block}>
              {(list) => (
                <ul class="list-disc pl-4">
                  <For each={list().items}>{(item) => <li>{item}</li>}</For>
                </ul>
              )}
            </Match>
          </Switch>
        )}
      </For>
    </div>
  );
}

/**
 * The administrators' tools for one template. It owns no busy state: it borrows run and running
 * from the dialog, which disables its whole fieldset during any action, including "use".
 */
function AdministratorBox(props: {
  template: ProjectTemplate;
  running: Action | null;
  run: (action: Action, work: () => Promise<unknown>, failure: () => string) => Promise<void>;
  onClose: () => void;
  onNavigate: (path: string) => void;
}) {
  // Set by the ref below when the hidden input is made, so it can be used only after the first
  // render. The visible button clicks it on the person's behalf.
  let chooser!: HTMLInputElement;
  const isPublished = () => props.template.status === "published";
  const missing = () => props.template.missingKeys?.length ?? 0;
  // With one file and none missing it gives "1 file"; with three files and one missing key, "3
  // files | 1 missing".
  const files = () => {
    const { assetCount } = props.template;
    return `${assetCount} ${assetCount === 1 ? "file" : "files"}${missing() ? ` | ${missing()} missing` : ""}`;
  };

  async function changeCover(file: File | undefined) {
    // Cleared right away so that choosing the same file again still fires a change event. The file
    // was taken from the input before this call, so it isn't lost.
    chooser.value = "";
    if (!file) return;
    // Type, size and readability are checked before run, so a bad picture costs no upload and
    // never shows the uploading state.
    const problem = await checkCoverImage(file);
    if (problem) return void toast.error(problem);
    await props.run(
      "cover",
      async () => {
        await ask(saveTemplateCover, { path: { slug: props.template.slug }, body: file });
        // Brings in the cover's new address, which the open dialog and the shelf both read from
        // the list. A failed refresh answers false instead of throwing, so the upload still counts
        // as done.
        await refreshProjectTemplates();
        toast.success("Cover updated");
      },
      () => "Couldn’t upload the cover",
    );
  }
  const toggle = () =>
    props.run(
      "other",
      async () => {
        // Sends the status alone: a published template becomes a draft and a draft is published.
        // The button's text changes once the list is read again.
        await ask(changeTemplate, {
          path: { slug: props.template.slug },
          body: { status: isPublished() ? "draft" : "published" },
        });
        await refreshProjectTemplates();
      },
      () => "Couldn’t change the template status",
    );
  async function remove() {
    // Taken before the question, because props can change while it is open; what gets deleted is
    // the template that the question named.
    const { slug, title } = props.template;
    const isSure = await askPerson({
      title: `Delete the template “${title}”?`,
      description: "Projects already made from it keep working.",
      confirmLabel: "Delete",
      destructive: true,
    });
    // Asked outside run, so the buttons aren't marked as busy while the person decides.
    if (!isSure) return;
    await props.run(
      "other",
      async () => {
        await ask(removeTemplate, { path: { slug } });
        await refreshProjectTemplates();
        // Clears the slug even when the refresh failed and the list still holds the deleted
        // template; without this the dialog would then stay open.
        props.onClose();
      },
      () => "Couldn’t delete the template",
    );
  }
  // Closes this dialog before the next thing opens, so the two don't lie on top of each other.
  // What go reads from the template is still there after closing, because the dialog keeps the
  // last one shown.
  const leaveFor = (go: () => void) => {
    props.onClose();
    go();
  };

  // The button for the source project appears only when the template names one. Each button calls
  // a function above, and those that change something wait for the service before the box shows
  // the new state.
  return (
    <section
      aria-label="For administrators"
      class="flex flex-col gap-3 rounded-lg bg-muted p-3 md:col-span-2"
    >
      <p class="text-muted-foreground">
        {isPublished() ? "Published" : "Draft"}
        {props.template.publishedBy && ` by ${props.template.publishedBy}`} | Version {props.template.version}{" "}
        | {files()}
      </p>
      <fieldset disabled={props.running !== null} class="flex flex-wrap gap-2">
        <input
          ref={chooser}
          type="file"
          hidden
          accept={COVER_ACCEPT}
          aria-label="Choose a cover image"
          onChange={({ currentTarget }) => void changeCover(currentTarget.files?.[0])}
        />
        <Button variant="secondary" onClick={() => chooser.click()}>
          {props.running === "cover" ? "Uploading…" : "Change cover…"}
        </Button>
        <Button variant="secondary" onClick={() => leaveFor(() => editTemplateDetails(props.template.slug))}>
          Edit details…
        </Button>
        <Show when={props.template.sourceProjectId}>
          {(id) => (
            <Button variant="secondary" onClick={() => leaveFor(() => props.onNavigate(studioRoute(id())))}>
              Open source project
            </Button>
          )}
        </Show>
        <Button variant="secondary" onClick={() => void toggle()}>
          {isPublished() ? "Unpublish" : "Publish"}
        </Button>
        <Button variant="secondary" class="text-destructive-text" onClick={() => void remove()}>
          Delete template
        </Button>
      </fieldset>
    </section>
  );
}
