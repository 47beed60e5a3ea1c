/*
 * Builds the editor's main menu: the way to the dashboard, recent projects, and submenus for file,
 * edit, view, tool and help. Most editing entries are only names of commands, which `CommandItem`
 * turns into label, keys and enabled state, so the menus hold no editing logic of their own.
 * Actions on the whole project, such as duplicating or deleting it, are written out here, as they
 * combine saving, asking and navigation. The publish dialog is mounted beside the menu and not in
 * it, so it stays when the menu closes.
 */
import { availableCarriers, openLinkSetup } from "@ai/assistant/link";
import { isOfTeamNow } from "@cloud/sync";
import { isCommandEnabled, makingTools } from "@document/commands";
import {
  duplicateProject,
  getProjectName,
  newProjectId,
  SCRATCH_PROJECT_ID,
  saveProjectNow,
} from "@document/store";
import { isPerformanceShown, togglePerformance } from "@editor/canvas/performance";
import { openPromptInput } from "@editor/generation/prompt-input";
import { LAYOUT_SHORTCUTS, useLayout } from "@editor/layout";
import { toggleAudioMixer } from "@editor/timeline";
import { isFeatureOff } from "@ground/settings";
import { currentUser, setViewAsUser, viewAsUser } from "@service/session";
import { useNavigate } from "@solidjs/router";
import { onDemand, useAuth, useEngine } from "@ui/controls";
import { Icon } from "@ui/icons";
import {
  Button,
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuPortal,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
  toast,
} from "@ui/kit";
import { For, type JSX, Show } from "solid-js";
import { AccountMenuItem } from "../../account/menu-item";
import { confirmProjectDelete } from "../../projects/project-actions";
import { RailMenuSlot } from "../../rail/tool-rail";
import { HelpMenuItems } from "../../report/help-menu";
import { useAccountView } from "../../root/account-view";
import { DesktopDownloadLink } from "../../root/desktop-download";
import { studioRoute } from "../../root/routes";
import { PublishTemplateMenuItem } from "../../templates/publish/menu-item";
import { openTemplatePublish, publishTarget } from "../../templates/published/client";
import { deleteOpenProject } from "../project-deletion";
import { openVersionHistory } from "../versions/version-history";
import { StudioAssetMenu } from "./asset-menu";
import { CommandItem } from "./command-item";
import { StudioExportMenu } from "./export-menu";
import { OpenRecentMenu } from "./recent-projects";

/**
 * Imported dynamically, so the dialog's code isn't part of what the menu loads. It is rendered
 * only while there is a publish target, and closing sets that target to null.
 */
const TemplatePublishDialog = onDemand(
  async () => (await import("../../templates/publish/publish-dialog")).TemplatePublishDialog,
);

/** The editor's one menu. */
export const StudioMenuBar = () => (
  <>
    <RailMenuSlot>
      <StudioMenu />
    </RailMenuSlot>
    <Show when={publishTarget()}>
      <TemplatePublishDialog onClose={() => openTemplatePublish(null)} />
    </Show>
  </>
);

function StudioMenu() {
  const navigate = useNavigate();
  const { show } = useAccountView();
  // The entry for other AI apps brings its own separator inside the `Show`, so no double line is
  // left when there are no carriers.
  return (
    <DropdownMenu placement="bottom-start">
      <DropdownMenuTrigger as={Button} variant="ghost" class="gap-0 px-1" aria-label="Open Studio menu">
        <Icon name="velk-logo" class="size-5 p-0" />
        <Icon name="chevron-down" class="size-4 p-0 text-muted-foreground" />
      </DropdownMenuTrigger>
      <DropdownMenuPortal>
        <DropdownMenuContent class="min-w-47">
          <DropdownMenuItem onSelect={() => navigate("/")}>Go to dashboard</DropdownMenuItem>
          <DropdownMenuSeparator />
          <OpenRecentMenu />
          <DropdownMenuSeparator />
          <Submenu label="File" class="min-w-49">
            <StudioFileMenu />
          </Submenu>
          <Submenu label="Edit" class="min-w-49">
            <StudioEditMenu />
          </Submenu>
          <Submenu label="View" class="min-w-54">
            <StudioViewMenu />
          </Submenu>
          <Submenu label="Tool" class="min-w-43">
            <StudioToolMenu />
          </Submenu>
          <DropdownMenuSeparator />
          <Show when={availableCarriers().length}>
            <DropdownMenuItem onSelect={openLinkSetup}>Use another AI app…</DropdownMenuItem>
            <DropdownMenuSeparator />
          </Show>
          <Submenu label="Help" class="min-w-47">
            <HelpMenuItems onKeys={() => show("help")} />
          </Submenu>
          <AccountMenuItem />
          <DesktopDownloadLink />
        </DropdownMenuContent>
      </DropdownMenuPortal>
    </DropdownMenu>
  );
}

function Submenu(props: { label: string; class?: string; children: JSX.Element }) {
  // `children` is read in place and not taken out of the props beforehand. In Solid that read is
  // what builds the entries, so they come into being only where the submenu's content is rendered.
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>{props.label}</DropdownMenuSubTrigger>
      <DropdownMenuSubContent class={props.class}>{props.children}</DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}

/** Commands by name, a line between the groups. */
const EDIT_MENU = [
  ["undo", "redo"],
  ["copy", "paste", "duplicate"],
  ["delete"],
  ["hide"],
  ["select-all", "select-parent", "select-children", "deselect"],
];

function CommandGroups(props: { groups: readonly (readonly string[])[] }) {
  // Each name has to be in the command table, since `CommandItem` takes label and keys from there.
  // Lines are drawn only between groups: for [["a", "b"], ["c"]] there is one, before "c". Whoever
  // puts entries above or below adds a separator.
  const { world } = useEngine();
  // The command itself is always open: its key also puts tools away.
  const hasSelection = () => isCommandEnabled(world, "copy");
  // "deselect" is greyed out when "copy" has nothing to work on, which serves as the test for a
  // selection. The other entries depend on their own command's check alone.
  return (
    <For each={props.groups}>
      {(group, i) => (
        <>
          {i() > 0 && <DropdownMenuSeparator />}
          <For each={group}>
            {(name) => <CommandItem name={name} disabled={name === "deselect" && !hasSelection()} />}
          </For>
        </>
      )}
    </For>
  );
}

const StudioEditMenu = () => <CommandGroups groups={EDIT_MENU} />;
/**
 * `makingTools` is passed as one group, so its tools stand together without lines. When the
 * generate feature is off, its separator goes with it.
 */
const StudioToolMenu = () => (
  <>
    <Show when={!isFeatureOff("genai.tool-menu-generate")}>
      <DropdownMenuItem onSelect={() => openPromptInput()}>Generate with AI…</DropdownMenuItem>
      <DropdownMenuSeparator />
    </Show>
    <CommandGroups groups={[makingTools]} />
  </>
);

function StudioFileMenu() {
  const navigate = useNavigate();
  const { world } = useEngine();
  // Read once when the menu is built. The scratch project can't be duplicated, published or
  // deleted, and it has no version history entry; that entry also needs a user who is signed in.
  const isScratch = world.projectId === SCRATCH_PROJECT_ID;
  /** "Back" goes on leading out of the editor, not through every project that was open in it. */
  const goTo = (id: string) => navigate(studioRoute(id), { replace: true });

  async function duplicate() {
    try {
      // `duplicateProject` gets only an id, not the open world, so the latest edits have to be in
      // the store first. If saving fails, no copy is made and the toast below tells of it.
      await saveProjectNow(world);
      const copy = await duplicateProject(world.projectId);
      // Without a copy the page stays in the open project, and no message is shown.
      if (copy) goTo(copy.id);
    } catch {
      toast.error("Couldn’t duplicate project");
    }
  }

  async function askDelete() {
    // Taken once, before the waiting starts, so the question and the deletion are about the same
    // project.
    const { projectId: id } = world;
    // A name that can't be read doesn't stop the deletion; the question then speaks of "Untitled".
    const name = await getProjectName(id).catch(() => "Untitled");
    if (await confirmProjectDelete({ id, name }, isOfTeamNow())) {
      // Leaving is passed on as a callback, so the deletion decides when the page goes. The
      // history entry is replaced, so "Back" doesn't lead to the project that was deleted.
      await deleteOpenProject(id, () => navigate("/projects", { replace: true }));
    }
  }

  // Both new and duplicated projects open through `goTo`, while deleting leads to the project
  // list. Import and export are plain commands or menus of their own and need nothing from this
  // component.
  return (
    <>
      <DropdownMenuItem onSelect={() => goTo(newProjectId())}>New project</DropdownMenuItem>
      <DropdownMenuItem disabled={isScratch} onSelect={duplicate}>
        Duplicate project
      </DropdownMenuItem>
      <Show when={currentUser() && !isScratch}>
        <DropdownMenuItem onSelect={openVersionHistory}>Version history</DropdownMenuItem>
      </Show>
      <PublishTemplateMenuItem projectId={world.projectId} disabled={isScratch} />
      <DropdownMenuSeparator />
      <CommandItem name="import" label="Import from computer…" />
      <Submenu label="Asset" class="min-w-49">
        <StudioAssetMenu />
      </Submenu>
      <DropdownMenuSeparator />
      <Submenu label="Export" class="min-w-62">
        <StudioExportMenu />
      </Submenu>
      <DropdownMenuSeparator />
      <DropdownMenuItem danger disabled={isScratch} onSelect={() => void askDelete()}>
        Delete project
      </DropdownMenuItem>
    </>
  );
}

function StudioViewMenu() {
  const layout = useLayout();
  const auth = useAuth();
  // The zoom entries are commands, but the panels, mixer and FPS entries call their toggles
  // directly. That is why the two layout shortcuts are read from `LAYOUT_SHORTCUTS` and not from
  // the command table. The FPS label follows the current state, and viewing as a user is offered
  // only to accounts with an admin role.
  return (
    <>
      <CommandGroups groups={[["zoom-in", "zoom-out", "zoom-reset", "zoom-to-fit", "zoom-to-selection"]]} />
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={layout.toggleUI}>
        Toggle UI <DropdownMenuShortcut>{LAYOUT_SHORTCUTS.ui.label}</DropdownMenuShortcut>
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={layout.toggleTimeline}>
        Toggle timeline <DropdownMenuShortcut>{LAYOUT_SHORTCUTS.timeline.label}</DropdownMenuShortcut>
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={toggleAudioMixer}>Toggle audio mixer</DropdownMenuItem>
      <DropdownMenuItem onSelect={togglePerformance}>
        {isPerformanceShown() ? "Hide FPS panel" : "Show FPS panel"}
      </DropdownMenuItem>
      <Show when={auth.adminRole()}>
        <DropdownMenuCheckboxItem checked={viewAsUser()} onChange={setViewAsUser}>
          View as a user
        </DropdownMenuCheckboxItem>
      </Show>
    </>
  );
}
