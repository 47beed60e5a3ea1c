/*
 * Draws the inputs for one group of public profile details and, separately, the messages about
 * saving them. Neither part holds state: both read the `PublicDetailsForm` passed in, and typing
 * goes back through its `set`, so two groups can share one form and one draft. The inputs are
 * disabled until a draft exists and while the form is locked, which is during a save and after one
 * whose outcome is unknown.
 */
import { normalizeSocialHandle, socialInputPrefix } from "@contracts/social";
import { Icon } from "@ui/icons";
import { Button, cn } from "@ui/kit";
import { fieldGround } from "@ui/kit/field-look";
import { createUniqueId, For, Show } from "solid-js";
import { keepKeys, LabelRow } from "../forms/fields";
import { PROFILE_FIELD_GROUPS, type ProfileGroup } from "../sign-in/public-details";
import type { PublicDetailsForm } from "./details-form";

/** Two columns where there is room for them. */
export const fieldGrid = "grid gap-3 sm:grid-cols-2";

/**
 * Text reaches the draft as it is typed, so nothing is rewritten under the cursor. For a social
 * network the value is normalised on the change event, usually when the person leaves the field.
 * The prefix before the input is hidden from screen readers, as the label already names the field.
 */
export function ProfileFieldInputs(props: { form: PublicDetailsForm; group: ProfileGroup }) {
  return (
    <For each={PROFILE_FIELD_GROUPS[props.group]}>
      {({ key, label, placeholder, max, network }) => {
        // Ties the label to its input. A fixed id made from the key could clash if the same group
        // were drawn twice on a page.
        const id = createUniqueId();
        return (
          <div class="min-w-0">
            <LabelRow for={id} label={label} />
            <div
              class={cn(
                fieldGround,
                "flex h-7 min-w-0 items-center px-2 text-sm phone:h-11 phone:px-3 has-[:focus-visible]:outline has-[:focus-visible]:-outline-offset-1 has-[:focus-visible]:outline-ring has-[:disabled]:opacity-50",
              )}
            >
              <Show when={network}>
                {(name) => (
                  <span class="shrink-0 text-muted-foreground leading-7 phone:text-[16px]" aria-hidden="true">
                    {socialInputPrefix(name(), props.form.state.draft?.[key])}
                  </span>
                )}
              </Show>
              <input
                id={id}
                data-slot="text-field-input"
                class="h-full min-w-0 flex-1 bg-transparent leading-7 outline-none placeholder:text-muted-foreground"
                value={props.form.state.draft?.[key] ?? ""}
                placeholder={placeholder}
                maxLength={max}
                autocapitalize="none"
                autocomplete="off"
                spellcheck={false}
                required={key === "username"}
                disabled={!props.form.state.draft || props.form.isLocked()}
                on:keydown={keepKeys}
                onInput={(event) => props.form.set(key, event.currentTarget.value)}
                onChange={(event) =>
                  network && props.form.set(key, normalizeSocialHandle(event.currentTarget.value, network))
                }
              />
            </div>
          </div>
        );
      }}
    </For>
  );
}

/** What came of the last save of these fields, and the way on where it is unsure. */
export function ProfileSaveStatus(props: { form: PublicDetailsForm; group: ProfileGroup }) {
  // A function rather than a plain value, so that the props are read again wherever the markup
  // uses it.
  const state = () => props.form.state;
  // The form has one error and one notice for all groups, so they appear beside the group that was
  // saved last. Without a draft nothing could be read at all; that concerns both groups, so both
  // show the error and the reload button.
  const isAbout = () => state().lastSaved === props.group || !state().draft;
  return (
    <>
      <Show when={isAbout() && state().error}>
        <p role="alert" class="min-w-0 flex-1 basis-48 text-destructive-text leading-4">
          {state().error}
        </p>
      </Show>
      <Show when={isAbout() && state().notice}>
        <p role="status" class="flex items-center gap-1">
          <Icon name="confirm-check" class="size-4 p-0 text-success" />
          {state().notice}
        </p>
      </Show>
      <Show when={isAbout() && (state().needsReload || (!state().draft && state().error))}>
        <Button variant="secondary" disabled={state().busy} onClick={() => props.form.reload()}>
          Reload saved details
        </Button>
      </Show>
    </>
  );
}
