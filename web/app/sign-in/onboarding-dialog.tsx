/*
 * Leads a newcomer through two steps in one panel: a form for name and handle, then a list of
 * questions that grows with each answer. The outer component keeps the current step in a signal,
 * and the profile form moves it on through `onDone` once the handle claim and the name update have
 * both succeeded. The questions end in a record written to the user's metadata. Each step holds
 * back a second submission with its own `isSaving` signal and shows its failures in place. A role
 * that was given is also copied into the public profile, apart from the main save.
 */
import { APP_IDENTITY } from "@ground/settings";
import {
  claimAccountHandle,
  GENERIC_ERROR_MESSAGE,
  handleProblem,
  MOST_HANDLE_LETTERS,
  normalizeHandle,
  readOwnHandle,
  splitUserName,
  updateUser,
} from "@service/session";
import { useAuth } from "@ui/controls";
import { ChoiceSelect, Input } from "@ui/kit";
import { createMemo, createSignal, createUniqueId, For, onMount, Show } from "solid-js";
import { createStore } from "solid-js/store";
import { keepKeys, LabelRow, TextField, TextLinkButton } from "../forms/fields";
import { EntryButton, EntryCard, EntryNote, EntryPanel, FormError } from "../forms/frame";
import { trackEvent } from "../start/analytics";
import {
  cleanAnswer,
  LONGEST_ANSWER,
  ONBOARDING_METADATA_KEY,
  ONBOARDING_QUESTIONS,
  onboardingRecord,
  type OnboardingQuestion as Question,
  roleOf,
} from "./onboarding-record";
import { loadPublicDetails, savePublicDetails } from "./public-details";

/** Asks somebody who is here for the first time for a name, and then a little about their work. */
export default function OnboardingDialog() {
  const auth = useAuth();
  // Moves only forward, and is kept nowhere else: mounting the dialog again starts with the
  // profile.
  const [step, setStep] = createSignal<"profile" | "questions">("profile");
  return (
    <EntryPanel label={`Welcome to ${APP_IDENTITY.name}`}>
      <Show when={step() === "profile"} fallback={<OnboardingQuestionsStep />}>
        <ProfileSetupStep onDone={() => setStep("questions")} />
      </Show>
      <EntryNote>
        Signed in as {auth.user()?.email ?? "your account"}.{" "}
        <TextLinkButton onClick={() => void auth.signOut()}>Sign out</TextLinkButton>
      </EntryNote>
    </EntryPanel>
  );
}

function ProfileSetupStep(props: { onDone: () => void }) {
  const auth = useAuth();
  // Read once at setup, so a later change of the user doesn't replace what is being typed. A
  // `full_name` of "Ada King Lovelace" fills the fields with "Ada" and "King Lovelace".
  const known = splitUserName(auth.user());
  const [first, setFirst] = createSignal(known.first);
  const [last, setLast] = createSignal(known.last);
  const [handle, setHandle] = createSignal("");
  const [handleFault, setHandleFault] = createSignal<string | null>(null);
  // Serves for missing names and for a failed update. A name field is marked invalid only if this
  // is set and the field is blank, so a failed update marks neither name.
  const [fault, setFault] = createSignal<string | null>(null);
  const [isSaving, setSaving] = createSignal(false);
  const handleId = createUniqueId();
  let form!: HTMLFormElement;

  onMount(async () => {
    const user = auth.user();
    const own = user && (await readOwnHandle(user.id));
    // `handle()` is read after the wait because the person may have typed meanwhile, and a late
    // answer must not replace their text.
    if (own && !handle()) setHandle(own);
  });

  // Claims the handle before it writes the names, since a claim can be refused because of what was
  // typed. A refusal ends the step's save with nothing written to the names. If the update fails
  // instead, the handle is already claimed, and the next submission claims the same one again.
  async function save(names: { first: string; last: string }) {
    const claim = await claimAccountHandle(normalizeHandle(handle()));
    if (claim.problem) return setHandleFault(claim.problem);
    // From here on the field shows the handle as the service returned it, which can differ from
    // the typed form.
    setHandle(claim.handle as string);
    const { error } = await updateUser({
      data: { first_name: names.first, last_name: names.last, full_name: `${names.first} ${names.last}` },
    });
    if (error) setFault(GENERIC_ERROR_MESSAGE);
    else props.onDone();
  }

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    // Submitting again during a save would start a second claim and a second update.
    if (isSaving()) return;
    const names = { first: first().trim(), last: last().trim() };
    const isNamed = names.first && names.last;
    setFault(isNamed ? null : "Enter your first and last name.");
    // The handle is checked only when both names are there. Otherwise its earlier message is
    // withdrawn, so the person is asked for the names first.
    setHandleFault(isNamed ? handleProblem(handle()) : null);
    // Solid signals give their new value right after they are set, so this already reads the
    // result of the check above.
    if (isNamed && !handleFault()) {
      setSaving(true);
      await save(names);
      setSaving(false);
    }
    // Runs after the save as well, so a handle that the service refused gets the focus just like
    // one that failed the local check. The selector asks only whether the attribute is present,
    // which is why the handle input is given `undefined` and not `false` when all is well.
    form.querySelector<HTMLElement>("[aria-invalid]")?.focus();
  }

  return (
    <EntryCard title={`Welcome to ${APP_IDENTITY.name}`} line="Set up your profile to get started.">
      <form ref={form} noValidate class="grid gap-3" onSubmit={submit}>
        <div class="grid grid-cols-2 gap-3">
          <TextField
            label="First name"
            autocomplete="given-name"
            maxLength={LONGEST_ANSWER}
            value={first()}
            invalid={!!fault() && !first().trim()}
            onInput={setFirst}
          />
          <TextField
            label="Last name"
            autocomplete="family-name"
            maxLength={LONGEST_ANSWER}
            value={last()}
            invalid={!!fault() && !last().trim()}
            onInput={setLast}
          />
        </div>
        <div>
          <LabelRow for={handleId} label="Handle" />
          <div class="relative">
            <span class="pointer-events-none absolute inset-y-0 left-2 flex items-center text-muted-foreground">
              @
            </span>
            <Input
              id={handleId}
              uiSize="compact"
              class="pl-5 phone:pl-6"
              value={handle()}
              maxLength={MOST_HANDLE_LETTERS}
              placeholder="your_handle"
              autocapitalize="none"
              autocomplete="off"
              spellcheck={false}
              aria-invalid={handleFault() ? true : undefined}
              aria-describedby={`${handleId}-help`}
              on:keydown={keepKeys}
              onInput={(event) => {
                setHandleFault(null);
                // One stands before the field already.
                event.currentTarget.value = event.currentTarget.value.replace(/^@+/, "");
                setHandle(event.currentTarget.value);
              }}
            />
          </div>
          <div id={`${handleId}-help`} class="mt-1 text-xs leading-4">
            <Show
              when={handleFault()}
              fallback={
                <p class="text-muted-foreground">
                  Letters, numbers and underscores. This is how people find you on {APP_IDENTITY.name}.
                </p>
              }
            >
              <FormError>{handleFault()}</FormError>
            </Show>
          </div>
        </div>
        <FormError>{fault()}</FormError>
        <EntryButton type="submit" disabled={isSaving()}>
          {isSaving() ? "Saving…" : "Continue"}
        </EntryButton>
      </form>
    </EntryCard>
  );
}

/** What somebody says of their work stands in their profile, too, where they can change it. */
async function tellRole(userId: string | undefined, role: string): Promise<void> {
  // `roleOf` gives an empty text when the role question was skipped, and there is nothing to copy
  // then.
  if (!userId || !role) return;
  try {
    const details = await loadPublicDetails(userId);
    // A role that already stands in the profile is kept. The change holds no `username`, so the
    // save has no handle to claim.
    if (!details.role) await savePublicDetails(userId, { role }, details.username);
  } catch (error) {
    // The caller doesn't wait for this copy, so a failure has to end here; the answers themselves
    // are saved separately.
    console.warn("[velk/account] the role is missing in the profile", error);
  }
}

/**
 * Both the question component and `submit` build the id with this, which lets `submit` find the
 * field in the document. The key "role" gives "velk-welcome-role-other".
 */
const otherFieldId = (key: string) => `velk-welcome-${key}-other`;

function OnboardingQuestionsStep() {
  const auth = useAuth();
  // Holds option ids by question key; `texts` holds the person's own words by the same keys. A
  // text stays there when another option is picked, but goes into the record only while the answer
  // is "other".
  const [answers, setAnswers] = createStore<Record<string, string>>({});
  const [texts, setTexts] = createStore<Record<string, string>>({});
  const [invalid, setInvalid] = createSignal<readonly string[]>([]);
  const [fault, setFault] = createSignal<string | null>(null);
  const [isSaving, setSaving] = createSignal(false);
  // The index of the first question without an answer, or -1 when all have one. With only the
  // first answered it is 1, and `shown` gives the first two questions.
  const firstOpen = createMemo(() => ONBOARDING_QUESTIONS.findIndex(({ key }) => !answers[key]));
  /** Each answer brings the next question. */
  const shown = () =>
    firstOpen() < 0 ? ONBOARDING_QUESTIONS : ONBOARDING_QUESTIONS.slice(0, firstOpen() + 1);
  const settle = (key: string) => setInvalid((list) => list.filter((one) => one !== key));

  async function submit(event: SubmitEvent) {
    event.preventDefault();
    if (isSaving()) return;
    // Own words are demanded only once every question has an answer. Before that the button skips,
    // and a blank "other" must not hold the person back.
    const empty = ONBOARDING_QUESTIONS.map(({ key }) => key).filter(
      (key) => firstOpen() < 0 && answers[key] === "other" && !cleanAnswer(texts[key]),
    );
    setInvalid(empty);
    // The list follows the order of the questions, so this is the topmost blank field.
    if (empty[0]) {
      document.getElementById(otherFieldId(empty[0]))?.focus();
      return;
    }
    setSaving(true);
    setFault(null);
    const record = onboardingRecord(answers, texts, new Date().toISOString());
    // Not awaited, so the profile neither delays the main save nor decides its outcome. If the
    // person submits again after a failed update, a role copied the first time is left as it is.
    void tellRole(auth.user()?.id, roleOf(answers, texts));
    // Skipping writes a record too. With no answers at all it holds just `version` and
    // `completedAt`, which is enough for `needsOnboarding` to be satisfied.
    const { error } = await updateUser({ data: { [ONBOARDING_METADATA_KEY]: record } });
    setSaving(false);
    // Only the "not_configured" error is shown in its own words. After a success the event gets a
    // plain copy of the store with the option ids; the typed texts are not passed along.
    if (error) setFault(error.code === "not_configured" ? error.message : GENERIC_ERROR_MESSAGE);
    else trackEvent("onboarding_completed", { ...answers });
  }

  return (
    <EntryCard title="Tell us more" line="Help us personalize your experience.">
      <form noValidate class="grid gap-3" onSubmit={submit}>
        <For each={shown()}>
          {(question) => (
            <OnboardingQuestion
              question={question}
              value={answers[question.key]}
              text={texts[question.key] ?? ""}
              invalid={invalid().includes(question.key)}
              onChange={(answer) => {
                setAnswers(question.key, answer);
                // Any option but "other" removes the text field, so a complaint about it has to go
                // as well.
                if (answer !== "other") settle(question.key);
              }}
              onText={(text) => {
                setTexts(question.key, text);
                // The first character that isn't a blank withdraws the complaint, without waiting
                // for another submission.
                if (text.trim()) settle(question.key);
              }}
            />
          )}
        </For>
        <FormError>{fault()}</FormError>
        {/* Nobody has to tell anything: what was answered so far is kept. */}
        <EntryButton type="submit" variant={firstOpen() < 0 ? "default" : "secondary"} disabled={isSaving()}>
          {isSaving() ? "Saving…" : firstOpen() < 0 ? "Get started" : "Skip"}
        </EntryButton>
      </form>
    </EntryCard>
  );
}

/**
 * Keeps no state of its own: answer, text and validity come from the step, and changes go back to
 * it. That is why the text survives when the field disappears and comes back.
 */
function OnboardingQuestion(props: {
  question: Question;
  value: string | undefined;
  text: string;
  invalid: boolean;
  onChange: (answer: string) => void;
  onText: (text: string) => void;
}) {
  // Ties the message to the field through `aria-describedby`; for the role it is
  // "velk-welcome-role-other-error".
  const errorId = () => `${otherFieldId(props.question.key)}-error`;
  return (
    <div>
      <LabelRow label={props.question.label} />
      <ChoiceSelect
        label={props.question.label}
        placeholder="Select an option"
        value={props.value ?? null}
        choices={props.question.options.map(([value, label]) => ({ value, label }))}
        onChange={props.onChange}
      />
      <Show when={props.value === "other"}>
        <Input
          id={otherFieldId(props.question.key)}
          uiSize="compact"
          class="mt-2"
          value={props.text}
          maxLength={LONGEST_ANSWER}
          placeholder={props.question.placeholder ?? "Type your answer"}
          aria-label={`${props.question.label} Other`}
          aria-invalid={props.invalid || undefined}
          aria-describedby={props.invalid ? errorId() : undefined}
          on:keydown={keepKeys}
          onInput={(event) => props.onText(event.currentTarget.value)}
        />
        <div class="mt-1 text-xs empty:hidden">
          <FormError id={errorId()}>{props.invalid && "Type your answer, or pick another option."}</FormError>
        </div>
      </Show>
    </div>
  );
}
