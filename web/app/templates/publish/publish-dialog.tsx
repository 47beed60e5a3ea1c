import {
  changeTemplate,
  listTemplatesAndDrafts,
  type ProjectTemplate,
  publishTemplate,
  saveTemplateCover,
  type TemplateListing,
} from "@contracts/project-templates";
import { renderTemplateCoverJpeg } from "@editor/canvas/scene-thumbnail";
import { formatClockTime } from "@engine/basics";
import { ask, StudioApiError } from "@engine/cloud/studio";
import { getProjectEntry, getProjectName, getProjectThumbnail } from "@engine/store";
import { SegmentedToggle, useOptionalEngine } from "@ui/controls";
import {
  Button,
  CloseButton,
  Dialog,
  DialogContent,
  DialogTitle,
  TextField,
  TextFieldInput,
  TextFieldLabel,
  TextFieldTextArea,
  toast,
} from "@ui/kit";
import { createEffect, createMemo, createSignal, For, on, Show } from "solid-js";
import { createStore } from "solid-js/store";
import {
  checkCoverImage,
  editTarget,
  editTemplateDetails,
  MAX_COVER_BYTES,
  openTemplatePublish,
  projectTemplates,
  publishTarget,
  refreshProjectTemplates,
  TEMPLATE_CATEGORIES,
} from "../published/client";
import { CoverField } from "./cover-field";
import { FontCheck } from "./font-check";
import { findMissingFonts, type MissingFont } from "./fonts";
import { describeRefusal, EMPTY, formOf, SLUG, splitTags, templateSlugFromTitle } from "./listing";
import { ReplaceList } from "./replace-list";

const saveCover = (slug: string, body: Blob) => ask(saveTemplateCover, { path: { slug }, body });

/** Makes a template of the open project, or changes what a template says of itself. For administrators. */
export function TemplatePublishDialog() {
  const engine = useOptionalEngine();
  const [form, setForm] = createStore({ ...EMPTY });
  const [choice, setChoice] = createSignal<"new" | "replace">("new");
  const [replaced, setReplaced] = createSignal<ProjectTemplate | null>(null);
  const [existing, setExisting] = createSignal<ProjectTemplate | null>(null);
  const [templates, setTemplates] = createSignal<readonly ProjectTemplate[]>([]);
  const [cover, setCover] = createSignal<File | null>(null);
  const [thumbnail, setThumbnail] = createSignal<Blob | null>(null);
  const [coverScene, setCoverScene] = createSignal<number | null>(null);
  const [fonts, setFonts] = createSignal<readonly MissingFont[] | "failed" | null>(null);
  const [projectName, setProjectName] = createSignal("");
  const [seconds, setSeconds] = createSignal<number | null>(null);
  const isBusy = () => seconds() !== null;
  /** The same as long as nobody has heard whether the request arrived. */
  let requestId = crypto.randomUUID();

  const isOpen = () => publishTarget() !== null || editTarget() !== null;
  const mode = createMemo<"edit" | "update" | "publish">((last) => {
    if (!isOpen() && last) return last;
    return editTarget() !== null ? "edit" : existing() ? "update" : "publish";
  });
  /** The template that this one follows. */
  const before = () => (mode() === "publish" ? replaced() : existing());
  const isWaitingForChoice = () => mode() === "publish" && choice() === "replace" && !replaced();
  const taken = () =>
    mode() === "publish" && choice() === "new" && templates().find(({ slug }) => slug === form.slug);

  function startWith(name: string) {
    setForm({ ...EMPTY, title: name, slug: templateSlugFromTitle(name) });
  }

  createEffect(
    on(publishTarget, (id) => {
      if (!id) return;
      requestId = crypto.randomUUID();
      startWith("");
      setChoice("new");
      setReplaced(null);
      setExisting(null);
      setTemplates([]);
      setCover(null);
      setThumbnail(null);
      setCoverScene(null);
      setFonts(null);
      const isStill = () => publishTarget() === id;
      const world = engine?.world;
      if (world?.projectId === id) {
        findMissingFonts(world).then(
          (found) => isStill() && setFonts(found),
          () => isStill() && setFonts("failed"),
        );
        void getProjectEntry(id).then((entry) => {
          const chosen = entry?.velkThumbnailScene;
          const [scene] = [...world.durableIds].find(([, durableId]) => durableId === chosen) ?? [];
          if (isStill() && scene !== undefined) setCoverScene(scene);
        });
      }
      void getProjectName(id).then((name) => {
        if (!isStill()) return;
        setProjectName(name);
        if (!existing()) startWith(name);
      });
      void getProjectThumbnail(id).then(
        (picture) => isStill() && setThumbnail(picture),
        () => {},
      );
      ask(listTemplatesAndDrafts, { query: { drafts: "1" } }).then(
        ({ templates: list }) => {
          if (!isStill()) return;
          setTemplates(list);
          const own = list.find(({ sourceProjectId }) => sourceProjectId === id);
          if (!own) return;
          setExisting(own);
          setForm(formOf(own));
        },
        (error) => console.info("The templates can’t be listed:", error),
      );
    }),
  );
  createEffect(
    on(editTarget, (slug) => {
      if (!slug) return;
      const template = projectTemplates().find((one) => one.slug === slug) ?? null;
      setExisting(template);
      if (template) setForm(formOf(template));
      setCover(null);
      setThumbnail(null);
    }),
  );

  function close() {
    if (isBusy()) return;
    openTemplatePublish(null);
    editTemplateDetails(null);
  }
  function choose(next: "new" | "replace") {
    setChoice(next);
    setReplaced(null);
    setCover(null);
    if (next === "new") startWith(projectName());
  }
  function chooseReplaced(template: ProjectTemplate) {
    setReplaced(template);
    setForm(formOf(template));
  }

  async function chooseCover(file: File | undefined) {
    if (!file) return;
    const problem = await checkCoverImage(file);
    if (problem) toast.error(problem);
    else setCover(file);
  }

  /** The picture that goes along, or null where the template keeps the one that it has. */
  async function coverToSend(): Promise<Blob | null> {
    const scene = coverScene();
    if (cover()) return cover();
    const drawn = scene !== null && engine ? await renderTemplateCoverJpeg(engine.world, scene) : null;
    if (drawn && drawn.size <= MAX_COVER_BYTES) return drawn;
    if (before()?.cover) return null;
    // It may have become another one since the dialog opened.
    return (await getProjectThumbnail(publishTarget()!)) ?? thumbnail();
  }

  const listing = (): TemplateListing => ({
    title: form.title.trim(),
    description: form.description.trim(),
    category: form.category,
    tags: splitTags(form.tags),
    status: form.status,
  });

  async function whileBusy(work: () => Promise<void>) {
    const start = Date.now();
    setSeconds(0);
    const timer = setInterval(() => setSeconds(Math.floor((Date.now() - start) / 1000)), 1000);
    try {
      await work();
    } finally {
      clearInterval(timer);
      setSeconds(null);
    }
  }

  async function publish() {
    const projectId = publishTarget();
    if (!projectId || isBusy()) return;
    if (!form.title.trim()) return void toast.error("Give the template a title");
    if (!SLUG.test(form.slug)) {
      return void toast.error("The slug needs 2–60 lower-case letters, digits or hyphens");
    }
    if (isWaitingForChoice()) return void toast.error("Choose the template to replace");
    const other = taken();
    if (other) {
      return void toast.error(`“${other.title}” already uses that slug`, {
        description: "Change the slug, or pick it under Replace existing.",
      });
    }
    const followed = before();
    const world = engine?.world;
    try {
      await whileBusy(async () => {
        // People get what the account has: without this, not what was done last, nor files that are still on their way.
        if (world?.projectId === projectId) {
          const { saveOpenProject } = await import("../../studio/save-shortcut");
          const { kind } = await saveOpenProject(world);
          if (!["saved", "loading", "locked"].includes(kind))
            throw new StudioApiError("failed", "project_unsaved");
        }
        const { template } = await ask(publishTemplate, {
          body: {
            ...listing(),
            projectId,
            slug: form.slug,
            requestId,
            ...(followed && { replace: followed.version }),
          },
        });
        try {
          const picture = await coverToSend();
          if (picture) await saveCover(template.slug, picture);
        } catch {
          toast.warning("Template published", {
            description: "The cover couldn’t be set. Change it from the template page.",
          });
        }
        await refreshProjectTemplates();
        const { title, version, status, missingKeys = [] } = template;
        if (followed) toast.success(`“${title}” is now version ${version}`);
        else if (status === "published") toast.success(`“${title}” is live on the dashboard`);
        else toast.success(`“${title}” saved as a draft`);
        if (missingKeys.length === 1) {
          toast.warning("1 media file didn’t travel", { description: "It wasn’t found in your library." });
        } else if (missingKeys.length > 1) {
          toast.warning(`${missingKeys.length} media files didn’t travel`, {
            description: "They weren’t found in your library.",
          });
        }
      });
      close();
    } catch (error) {
      const { title, description } = describeRefusal(error, followed !== null);
      toast.error(title, { description });
    }
  }

  async function saveDetails() {
    const template = existing();
    if (!template || isBusy()) return;
    if (!form.title.trim()) return void toast.error("Give the template a title");
    try {
      await whileBusy(async () => {
        const { status, ...words } = listing();
        const path = { slug: template.slug };
        await ask(changeTemplate, { path, body: words });
        if (status !== template.status) await ask(changeTemplate, { path, body: { status } });
        const picture = cover();
        if (picture) {
          await saveCover(template.slug, picture).catch(() =>
            toast.warning("Template saved", {
              description: "The cover couldn’t be uploaded. Change it from the template page.",
            }),
          );
        }
        await refreshProjectTemplates();
        toast.success(`“${words.title}” updated`);
      });
      close();
    } catch (error) {
      const isRefused =
        error instanceof StudioApiError && /not_admin|unauth/.test(`${error.message} ${error.kind}`);
      toast.error(isRefused ? "Only admins can edit templates." : "Could not save the changes.");
    }
  }

  const heading = () => {
    if (mode() === "edit") return "Edit template details";
    if (mode() === "update") return "Publish a template update";
    return choice() === "replace" ? "Replace a project template" : "Publish as project template";
  };
  const submitLabel = () => {
    const next = (before()?.version ?? 0) + 1;
    if (mode() === "edit") return isBusy() ? "Saving…" : "Save changes";
    if (isBusy()) return "Publishing…";
    if (mode() === "update") return `Publish version ${next}`;
    if (choice() === "replace") return replaced() ? `Replace | version ${next}` : "Replace";
    return form.status === "draft" ? "Save draft" : "Publish";
  };

  return (
    <Dialog open={isOpen()} onOpenChange={(open) => !open && close()} preventScroll={false}>
      <DialogContent showCloseButton={false} class="max-h-11/12 w-130 max-w-full gap-0 p-0">
        <header class="flex h-11 shrink-0 items-center pr-2 pl-4">
          <DialogTitle class="flex-1">{heading()}</DialogTitle>
          <CloseButton disabled={isBusy()} onClick={close} />
        </header>
        <form
          class="flex min-h-0 flex-1 flex-col"
          onSubmit={(event) => {
            event.preventDefault();
            void (mode() === "edit" ? saveDetails() : publish());
          }}
        >
          <div class="min-h-0 flex-1 overflow-y-auto">
            <fieldset disabled={isBusy()} class="flex min-w-0 flex-col gap-4 px-4 pt-1 pb-4 text-pretty">
              <Show when={mode() === "update" && existing()}>
                {(template) => (
                  <p class="text-muted-foreground">
                    This project is already published as <b class="text-foreground">{template().title}</b>{" "}
                    (version {template().version}). Publishing snapshots it again as version{" "}
                    {template().version + 1}; projects people already made from it keep theirs.
                  </p>
                )}
              </Show>
              <Show when={mode() === "publish"}>
                <SegmentedToggle
                  class="flex-none"
                  label="New or existing"
                  items={[
                    { value: "new" as const, label: "New template" },
                    { value: "replace" as const, label: "Replace existing" },
                  ]}
                  value={choice}
                  onChange={choose}
                />
                <Show when={choice() === "replace"}>
                  <ReplaceList templates={templates()} chosen={replaced()} onChoose={chooseReplaced} />
                </Show>
              </Show>
              <Show when={replaced()}>
                {(template) => (
                  <p class="text-muted-foreground">
                    This project replaces <b class="text-foreground">{template().title}</b> as version{" "}
                    {template().version + 1}. Projects people already made from it keep theirs, and this
                    project publishes its updates from now on.
                  </p>
                )}
              </Show>
              <Show when={!isWaitingForChoice()}>
                <TextField
                  value={form.title}
                  onChange={(title) =>
                    setForm({ title, ...(!form.isSlugTyped && { slug: templateSlugFromTitle(title) }) })
                  }
                >
                  <TextFieldLabel>Title</TextFieldLabel>
                  <TextFieldInput maxLength={80} placeholder="Launch kit" />
                </TextField>
                <TextField
                  value={form.slug}
                  disabled={mode() !== "publish" || replaced() !== null}
                  onChange={(slug) => setForm({ slug: slug.toLowerCase(), isSlugTyped: true })}
                >
                  <TextFieldLabel>Slug</TextFieldLabel>
                  <TextFieldInput maxLength={60} placeholder="launch-kit" class="font-mono" />
                  <Show when={taken()}>
                    {(other) => (
                      <span class="text-destructive-text">
                        “{other().title}” already uses this slug. Change it, or pick that template under
                        Replace existing.
                      </span>
                    )}
                  </Show>
                </TextField>
                <CoverField
                  file={cover()}
                  current={mode() === "edit" || coverScene() === null ? (before()?.cover ?? null) : null}
                  thumbnail={thumbnail()}
                  hasScene={mode() !== "edit" && coverScene() !== null}
                  onChoose={(file) => void chooseCover(file)}
                  onClear={() => setCover(null)}
                />
                <TextField value={form.description} onChange={(description) => setForm({ description })}>
                  <TextFieldLabel>Description</TextFieldLabel>
                  <TextFieldTextArea
                    rows={4}
                    maxLength={1000}
                    placeholder="What it is for and what is inside."
                  />
                </TextField>
                <fieldset aria-label="Category" class="grid gap-2">
                  <span class="text-sm">Category</span>
                  <div class="flex flex-wrap gap-1">
                    <For each={TEMPLATE_CATEGORIES}>
                      {({ value, label }) => (
                        <Button
                          variant={form.category === value ? "on" : "secondary"}
                          aria-pressed={form.category === value}
                          onClick={() => setForm({ category: value })}
                        >
                          {label}
                        </Button>
                      )}
                    </For>
                  </div>
                </fieldset>
                <TextField value={form.tags} onChange={(tags) => setForm({ tags })}>
                  <TextFieldLabel>
                    Tags <span class="text-muted-foreground">(comma-separated)</span>
                  </TextFieldLabel>
                  <TextFieldInput placeholder="launch, reels, product" />
                </TextField>
                <div class="grid gap-2">
                  <span class="text-sm">Visibility</span>
                  <SegmentedToggle
                    label="Visibility"
                    items={[
                      { value: "published" as const, label: "Live on the dashboard" },
                      { value: "draft" as const, label: "Draft (admins only)" },
                    ]}
                    value={() => form.status}
                    onChange={(status) => setForm({ status })}
                  />
                </div>
                <p class="text-muted-foreground">
                  {mode() === "edit"
                    ? "Changes the listing only. To change the project itself, open the source project, edit it in Studio, then publish a template update from the File menu."
                    : "The project's saved cloud version is what gets published, with every image, video and uploaded font copied to a public template store. Fonts installed on this computer do not travel."}
                </p>
                <Show when={mode() !== "edit" && fonts()}>{(found) => <FontCheck fonts={found()} />}</Show>
              </Show>
            </fieldset>
          </div>
          <footer class="flex shrink-0 items-center gap-2 border-t px-4 py-3">
            <p class="min-w-0 flex-1 text-muted-foreground" role="status">
              <Show when={isBusy() && mode() !== "edit"}>
                Copying this project's media. It can take a few minutes, so keep this window open.{" "}
                <span class="tabular-nums">{formatClockTime(seconds() ?? 0)}</span>
              </Show>
            </p>
            <Button variant="secondary" disabled={isBusy()} onClick={close}>
              Cancel
            </Button>
            <Button type="submit" disabled={isBusy() || isWaitingForChoice()}>
              {submitLabel()}
            </Button>
          </footer>
        </form>
      </DialogContent>
    </Dialog>
  );
}
