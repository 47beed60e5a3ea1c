/*
 * Holds the state of the publish window: the form, the choice between a new template and a
 * replaced one, the cover, and what is learned about the project. Opening a publish target resets
 * this state and starts several independent reads; opening an edit target fills the form from the
 * templates already loaded. Answers may come in any order and after the window has moved on, so
 * each read compares its project with the current target before it sets anything. What the person
 * types is kept under a key made from the target and the template it follows.
 */
import { listTemplatesAndDrafts, type ProjectTemplate } from "@contracts/project-templates";
import { getProjectEntry, getProjectName, getProjectThumbnail } from "@document/store";
import { type EditorWorld, findLiving } from "@document/world/core";
import { ask } from "@service/studio";
import { draftPlace } from "@ui/controls";
import { toast } from "@ui/kit";
import { createEffect, createMemo, createSignal, on } from "solid-js";
import { createStore } from "solid-js/store";
import { checkCoverImage, editTarget, projectTemplates, publishTarget } from "../published/client";
import { findMissingFonts, type MissingFont } from "./fonts";
import { EMPTY, formOf, templateSlugFromTitle } from "./listing";

/** What is said of a template, its picture among it, until it is published or changed. */
export function createTemplateDraft(engine: { readonly world: EditorWorld } | undefined) {
  // A copy, because a store writes into the object it is given, and EMPTY is used again for every
  // fresh start.
  const [form, setForm] = createStore({ ...EMPTY });
  /** Until it is known which templates there are, nobody can tell whether this project has one. */
  const [known, setKnown] = createSignal<"reading" | "read" | "failed">("reading");
  const [choice, setChoice] = createSignal<"new" | "replace">("new");
  const [replaced, setReplaced] = createSignal<ProjectTemplate | null>(null);
  const [existing, setExisting] = createSignal<ProjectTemplate | null>(null);
  const [templates, setTemplates] = createSignal<readonly ProjectTemplate[]>([]);
  const [cover, setCover] = createSignal<File | null>(null);
  const [thumbnail, setThumbnail] = createSignal<Blob | null>(null);
  const [coverScene, setCoverScene] = createSignal<{ scene: number; frame?: number | undefined } | null>(
    null,
  );
  // Null until the check has ended; an empty list means that nothing is missing.
  const [fonts, setFonts] = createSignal<readonly MissingFont[] | "failed" | null>(null);
  const [projectName, setProjectName] = createSignal("");
  /** The same as long as nobody has heard whether the request arrived. */
  let requestId = crypto.randomUUID();

  const isOpen = () => publishTarget() !== null || editTarget() !== null;
  // With both targets gone the last mode stays, so the closing window does not turn into another
  // one.
  const mode = createMemo<"edit" | "update" | "publish">((last) => {
    if (!isOpen() && last) return last;
    return editTarget() !== null ? "edit" : existing() ? "update" : "publish";
  });
  /** The template that this one follows. */
  const before = () => (mode() === "publish" ? replaced() : existing());
  const isWaitingForChoice = () => mode() === "publish" && choice() === "replace" && !replaced();
  // Gives the template that holds the slug, not just true, so that the form can name it. Updates
  // and replacements keep a slug that exists, so they are not checked.
  const taken = () =>
    mode() === "publish" && choice() === "new" && templates().find(({ slug }) => slug === form.slug);

  /** What was written of this template stays until it is published or thrown away. */
  function written() {
    // Version 3 of "launch-kit" for project p is kept under "template:p:launch-kit:3", and a new
    // template under "template:p::0". A newer version therefore does not pick up text written
    // against an older one.
    const { slug = "", version = 0 } = before() ?? {};
    return draftPlace<typeof EMPTY>(`template:${editTarget() ?? publishTarget()}:${slug}:${version}`);
  }
  // Kept writing goes over the given values, so a reload of the template or the name does not lose
  // what was typed.
  const fill = (first: typeof EMPTY) => setForm({ ...first, ...written().read() });
  const startWith = (name: string) => fill({ ...EMPTY, title: name, slug: templateSlugFromTitle(name) });
  function write(change: Partial<typeof EMPTY>) {
    setForm(change);
    written().keep({ ...form });
  }

  function readTemplates(id: string) {
    setKnown("reading");
    ask(listTemplatesAndDrafts, { query: { drafts: "1" } }).then(
      ({ templates: list }) => {
        // The window may have gone to another project while the list was read.
        if (publishTarget() !== id) return;
        setTemplates(list);
        // A template made from this project turns publishing into an update. It must be set as
        // existing before fill runs, because the key of the kept writing is made from its slug and
        // version.
        const own = list.find(({ sourceProjectId }) => sourceProjectId === id);
        if (own) {
          setExisting(own);
          fill(formOf(own));
        }
        setKnown("read");
      },
      (error) => {
        console.info("The templates can’t be listed:", error);
        if (publishTarget() === id) setKnown("failed");
      },
    );
  }

  createEffect(
    on(publishTarget, (id) => {
      if (!id) return;
      // A new project is a new request; a second try for the same opening keeps the id.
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
        // The stored scene may have been deleted since, so it counts only if it is still living in
        // the world.
        void getProjectEntry(id).then((entry) => {
          const scene = findLiving(world)(entry?.velkThumbnailScene);
          if (isStill() && scene !== null) setCoverScene({ scene, frame: entry?.velkThumbnailFrame });
        });
      }
      void getProjectName(id).then((name) => {
        if (!isStill()) return;
        setProjectName(name);
        // If the list came first and found this project's template, its title must not give way to
        // the project's name. If the name comes first, the template's values replace it later.
        if (!existing()) startWith(name);
      });
      void getProjectThumbnail(id).then(
        (picture) => isStill() && setThumbnail(picture),
        () => {},
      );
      readTemplates(id);
    }),
  );
  createEffect(
    on(editTarget, (slug) => {
      // The list is read untracked here, so a later change to it does not fill the form again
      // while somebody edits.
      if (!slug) return;
      const template = projectTemplates().find((one) => one.slug === slug) ?? null;
      setExisting(template);
      if (template) fill(formOf(template));
      setKnown("read");
      setCover(null);
      setThumbnail(null);
    }),
  );

  function choose(next: "new" | "replace") {
    setChoice(next);
    setReplaced(null);
    // A cover chosen for one way does not carry over to the other.
    setCover(null);
    if (next === "new") startWith(projectName());
  }
  // Set before fill, so that the writing kept for this template is found and not that of a new
  // one.
  function chooseReplaced(template: ProjectTemplate) {
    setReplaced(template);
    fill(formOf(template));
  }

  async function chooseCover(file: File | undefined) {
    if (!file) return;
    // A refused file leaves the earlier cover as it was.
    const problem = await checkCoverImage(file);
    if (problem) toast.error(problem);
    else setCover(file);
  }

  return {
    ...{
      form,
      write,
      forgetWritten: () => written().forget(),
      isOpen,
      mode,
      before,
      isWaitingForChoice,
      taken,
      // A function, because the id is replaced when another project opens.
      requestId: () => requestId,
    },
    known,
    readAgain: () => readTemplates(publishTarget()!),
    ...{ choice, choose, templates, replaced, chooseReplaced, existing },
    ...{ cover, chooseCover, clearCover: () => setCover(null), thumbnail, coverScene, fonts },
  };
}
