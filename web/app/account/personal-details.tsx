/*
 * Draws the forms for a person's names, photo and social links. The names are saved to the account
 * by `updateUser`, the other fields by the `PublicDetailsForm` that both sections are given, in
 * the groups "identity" and "links". The button under the names therefore starts two saves that
 * don't wait for each other, and each reports its own outcome.
 */
import { splitUserName, updateUser } from "@service/session";
import { createDraft, SettingsSection, useAuth } from "@ui/controls";
import { Button, Separator, Spinner, toast, userFacingErrorMessage } from "@ui/kit";
import { createSignal, Show } from "solid-js";
import { TextField } from "../forms/fields";
import { fieldGrid, ProfileFieldInputs, ProfileSaveStatus } from "./details-fields";
import type { PublicDetailsForm } from "./details-form";
import { AvatarField } from "./photo-field";

/**
 * Holds for each of the two fields, not for both together.
 */
const MOST_NAME_LETTERS = 80;

/** The person's names as they stand in the fields, and whether there is anything to save. */
function usePersonalDetailsSaveState(form: PublicDetailsForm) {
  const auth = useAuth();
  const known = () => splitUserName(auth.user());
  // What nobody has typed here follows the account, where another device may have changed it.
  const [typedFirst, setFirst, forgetFirst] = createDraft<string | null>("account-first-name", null);
  const [typedLast, setLast, forgetLast] = createDraft<string | null>("account-last-name", null);
  // Null means untouched. An emptied field is an empty string, which `??` lets stand, so that the
  // old name doesn't jump back while somebody clears it.
  const first = () => typedFirst() ?? known().first;
  const last = () => typedLast() ?? known().last;
  const [isSaving, setSaving] = createSignal(false);
  // Spaces typed around a name are no change: "Ada " beside a known "Ada" leaves nothing to save.
  const namesChanged = () => first().trim() !== known().first || last().trim() !== known().last;
  // A locked form holds back the names, too, since one button saves both.
  const canSave = () => !isSaving() && !form.isLocked() && (namesChanged() || form.isDirty("identity"));

  async function saveNames() {
    setSaving(true);
    // What stood in the drafts when the request was sent, to be compared once it is answered.
    const typed = [typedFirst(), typedLast()] as const;
    const [first_name, last_name] = [first().trim(), last().trim()];
    const { first_name: ownFirst, last_name: ownLast } = auth.user()?.user_metadata ?? {};
    // Accounts that came with another service have a whole name alone.
    const isWhole = !ownFirst && !ownLast;
    // Spreading `false` adds nothing, so a part that is unchanged is left out, while `full_name`
    // is built from both. An account with a whole name alone gets both parts: if "Ada Byron"
    // became "Eve Byron" and just the first name were sent, the last name would still be missing
    // from its data.
    const { error } = await updateUser({
      data: {
        ...((isWhole || first_name !== known().first) && { first_name }),
        ...((isWhole || last_name !== known().last) && { last_name }),
        full_name: `${first_name} ${last_name}`.trim(),
      },
    });
    setSaving(false);
    if (error) {
      // The drafts stay, so nothing typed is lost and the save can be tried again.
      toast.error(userFacingErrorMessage(error, "Couldn’t update your profile"));
      return;
    }
    // A draft goes only if nobody typed on during the request. If "Eve" was sent and the field now
    // says "Evelyn", that stays and counts as a new change.
    if (typedFirst() === typed[0]) forgetFirst();
    if (typedLast() === typed[1]) forgetLast();
    toast.success("Profile updated");
  }

  function save(event: SubmitEvent) {
    event.preventDefault();
    if (!canSave()) return;
    // The other fields of the group are handed over even when only a name has changed. The names
    // go just when they differ, or their request and its "Profile updated" would come for nothing.
    form.save("identity");
    if (namesChanged()) void saveNames();
  }
  return { first, setFirst, last, setLast, isSaving, canSave, save };
}

/**
 * The spinner turns while either of the two saves runs, but `canSave` decides alone whether the
 * button can be pressed.
 */
export function PersonalDetailsSection(props: { form: PublicDetailsForm }) {
  const names = usePersonalDetailsSaveState(props.form);
  return (
    <SettingsSection title="Personal details">
      <AvatarField />
      <Separator />
      <form noValidate class="grid gap-3" aria-label="Personal details" onSubmit={names.save}>
        <div class={fieldGrid}>
          <TextField
            label="First name"
            autocomplete="given-name"
            value={names.first()}
            maxLength={MOST_NAME_LETTERS}
            onInput={names.setFirst}
          />
          <TextField
            label="Last name"
            autocomplete="family-name"
            value={names.last()}
            maxLength={MOST_NAME_LETTERS}
            onInput={names.setLast}
          />
          <ProfileFieldInputs form={props.form} group="identity" />
        </div>
        <div class="flex min-h-7 flex-wrap items-center gap-2">
          <Button type="submit" disabled={!names.canSave()}>
            <Show when={names.isSaving() || props.form.state.saving}>
              <Spinner class="-ml-2" />
            </Show>
            Save changes
          </Button>
          <Show when={props.form.state.handleMissing}>
            <p role="alert" class="text-destructive-text">
              Add a handle to save your public details.
            </p>
          </Show>
          <ProfileSaveStatus form={props.form} group="identity" />
        </div>
      </form>
    </SettingsSection>
  );
}

/**
 * Goes by its own group: a changed name doesn't enable this button, though a locked form disables
 * it as well.
 */
export function SocialLinksForm(props: { form: PublicDetailsForm }) {
  const canSave = () => props.form.isDirty("links") && !props.form.isLocked();
  return (
    <SettingsSection title="Socials">
      <form
        noValidate
        class="grid gap-3"
        aria-label="Social links"
        aria-busy={props.form.state.busy}
        onSubmit={(event) => {
          event.preventDefault();
          props.form.save("links");
        }}
      >
        <div class={fieldGrid}>
          <ProfileFieldInputs form={props.form} group="links" />
        </div>
        <div class="flex min-h-7 flex-wrap items-center gap-2">
          <Button type="submit" variant="secondary" disabled={!canSave()}>
            Save socials
          </Button>
          <ProfileSaveStatus form={props.form} group="links" />
        </div>
      </form>
    </SettingsSection>
  );
}
