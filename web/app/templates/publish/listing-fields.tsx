/*
 * Draws the form in which a template's listing is written, for publishing, updating and editing
 * alike. It keeps no state: each field reads from the publishing object and sends its change to
 * write, which stores it in the form and keeps it for a later visit. The cover alone goes another
 * way, through chooseCover and clearCover, since a file is checked before it is accepted. Which
 * fields are open and which cover counts as current depend on the mode and on the template being
 * replaced.
 */
import { SegmentedToggle } from "@ui/controls";
import { Button, TextField, TextFieldInput, TextFieldLabel, TextFieldTextArea } from "@ui/kit";
import { For, Show } from "solid-js";
import { TEMPLATE_CATEGORIES } from "../published/client";
import { CoverField } from "./cover-field";
import { templateSlugFromTitle } from "./listing";
import type { Publishing } from "./publishing";

/** What a template says of itself in the gallery. */
export function ListingFields(props: { publishing: Publishing }) {
  // The slug follows the title until somebody types in it: isSlugTyped then stays true, and a new
  // title leaves the slug alone. It can be typed only for a new template, since an update or
  // replacement has to keep the slug by which the template is found. Outside edit mode a thumbnail
  // scene hides the current cover, because the scene is drawn anew as the cover; while editing,
  // the scene is left out and the cover shown is the one the template has.
  return (
    <>
      <TextField
        value={props.publishing.form.title}
        onChange={(title) =>
          props.publishing.write({
            title,
            ...(!props.publishing.form.isSlugTyped && { slug: templateSlugFromTitle(title) }),
          })
        }
      >
        <TextFieldLabel>Title</TextFieldLabel>
        <TextFieldInput maxLength={80} placeholder="Launch kit" />
      </TextField>
      <TextField
        value={props.publishing.form.slug}
        disabled={props.publishing.mode() !== "publish" || props.publishing.replaced() !== null}
        onChange={(slug) => props.publishing.write({ slug: slug.toLowerCase(), isSlugTyped: true })}
      >
        <TextFieldLabel>Slug</TextFieldLabel>
        <TextFieldInput maxLength={60} placeholder="launch-kit" class="font-mono" />
        <Show when={props.publishing.taken()}>
          {(other) => (
            <span class="text-destructive-text">
              “{other().title}” already uses this slug. Change it, or pick that template under Replace
              existing.
            </span>
          )}
        </Show>
      </TextField>
      <CoverField
        file={props.publishing.cover()}
        current={
          props.publishing.mode() === "edit" || props.publishing.coverScene() === null
            ? (props.publishing.before()?.cover ?? null)
            : null
        }
        thumbnail={props.publishing.thumbnail()}
        hasScene={props.publishing.mode() !== "edit" && props.publishing.coverScene() !== null}
        onChoose={(file) => void props.publishing.chooseCover(file)}
        onClear={props.publishing.clearCover}
      />
      <TextField
        value={props.publishing.form.description}
        onChange={(description) => props.publishing.write({ description })}
      >
        <TextFieldLabel>Description</TextFieldLabel>
        <TextFieldTextArea rows={4} maxLength={1000} placeholder="What it is for and what is inside." />
      </TextField>
      <fieldset aria-label="Category" class="grid gap-2">
        <span class="text-sm">Category</span>
        <div class="flex flex-wrap gap-1">
          <For each={TEMPLATE_CATEGORIES}>
            {({ value, label }) => (
              <Button
                variant={props.publishing.form.category === value ? "on" : "secondary"}
                aria-pressed={props.publishing.form.category === value}
                onClick={() => props.publishing.write({ category: value })}
              >
                {label}
              </Button>
            )}
          </For>
        </div>
      </fieldset>
      <TextField value={props.publishing.form.tags} onChange={(tags) => props.publishing.write({ tags })}>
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
          value={() => props.publishing.form.status}
          onChange={(status) => props.publishing.write({ status })}
        />
      </div>
    </>
  );
}
