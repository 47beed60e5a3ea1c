/*
 * Shows what a phone gets in place of a page that needs a computer. The default component looks up
 * the pressed app in a table of texts and hands the entry to one shared layout, or falls back to a
 * short page when there is none. Both ways offer to share the current link, so that the person can
 * go on at a computer. The texts are built once, when the module loads.
 */
import { APP_IDENTITY } from "@ground/settings";
import { useNavigate } from "@solidjs/router";
import { type AppKey, AppMark, Icon } from "@ui/icons";
import { Button } from "@ui/kit";
import { For, Show } from "solid-js";
import { ProblemPage } from "./problem-page";
import { shareCurrentLink } from "./share-link";

const { name: product } = APP_IDENTITY;

/**
 * Everything the shared layout needs for one app. An entry without `shot` or `points` is drawn
 * without that section, while `where` is required, as each page must say where to go on.
 */
interface Explainer {
  app: AppKey;
  name: string;
  tagline: string;
  intro: string;
  shot?: { src: string; alt: string };
  points?: { title: string; body: string }[];
  where: { title: string; body: string };
}

const STUDIO_EXPLAINER: Explainer = {
  app: "studio",
  name: "Studio",
  tagline: "Templates and mockups, ready to move.",
  intro:
    "Pick a motion template or a device scene, add your images or videos, tune it, and export visuals ready to post.",
  shot: { src: "/velk/mobile/studio.webp", alt: "Studio with a scene on the canvas" },
  points: [
    {
      title: "Pick a template",
      body: "Start from an animation or a device scene, not a blank canvas.",
    },
    { title: "Drop your assets", body: "Your images or videos, placed in seconds." },
    { title: "Tune to perfection", body: "Fine-tune every detail with simple sliders." },
    { title: "Export in seconds", body: "4K video, ready to post." },
  ],
  where: {
    title: "Open Studio on a computer",
    body: `Studio needs a bigger screen. It works in your browser on any computer and in ${product}’s desktop application, and your projects are there when you sign in.`,
  },
};

/**
 * Unlike the other entries, its `where` text sends the person to the desktop application for
 * recording and names the browser only for opening what was recorded.
 */
const RECORDER_EXPLAINER: Explainer = {
  app: "recorder",
  name: "Recorder",
  tagline: "Record your screen. Polish it in Studio.",
  intro:
    "Capture a screen, a window or an area from a floating bar, and it lands in your project ready to frame, zoom and export.",
  shot: { src: "/velk/mobile/recorder.webp", alt: "The floating record bar over a window being recorded" },
  points: [
    {
      title: "Record from a floating bar",
      body: "Pick a screen, a window or an area, choose a microphone and press Record.",
    },
    {
      title: "Straight into your project",
      body: "Press Stop and the take lands in Studio, no exporting in between.",
    },
    {
      title: "Zooms that follow the action",
      body: "Zooms are added for you, and every one stays editable.",
    },
  ],
  where: {
    title: "Record with the desktop application",
    body: `The Recorder is part of ${product}’s desktop application for Linux. Your recordings open in Studio, there or in your browser.`,
  },
};

/**
 * Has no full stop, because each text that uses it goes on with a comma. It must stand above the
 * library entry, which reads it while the module loads.
 */
const inBrowserOrApp = `It works in your browser on any computer and in ${product}’s desktop application`;

const LIBRARY_EXPLAINER: Explainer = {
  app: "library",
  name: "Media library",
  tagline: "All your media in one place.",
  intro: "The images, videos and sounds of all your projects, ready for the next one.",
  where: {
    title: "Open the media library on a computer",
    body: `It needs a bigger screen. ${inBrowserOrApp}, and your media are there when you sign in.`,
  },
};

/**
 * Builds the entries that differ only in a few words. With "image" and "an image" the tagline
 * reads "Describe an image, and have it made." and the last title "Make images on a computer".
 * `app` gets a plain "s" there, so a new key must form its plural that way.
 */
const makerExplainer = (app: "image" | "video", name: string, made: string): Explainer => ({
  app,
  name,
  tagline: `Describe ${made}, and have it made.`,
  intro: "From your words and references, ready for your projects.",
  where: {
    title: `Make ${app}s on a computer`,
    body: `This needs a bigger screen. ${inBrowserOrApp}, and what you have made is there when you sign in.`,
  },
});

/**
 * Partial on purpose: an app key without an entry is allowed and leads to the fallback page. The
 * entries above must be defined before this table, since it reads them at once.
 */
const EXPLAINERS: Partial<Record<AppKey, Explainer>> = {
  studio: STUDIO_EXPLAINER,
  recorder: RECORDER_EXPLAINER,
  library: LIBRARY_EXPLAINER,
  image: makerExplainer("image", "Image", "an image"),
  video: makerExplainer("video", "Video", "a video"),
};

/** What stands in the place of a page that needs a computer: `app` is what the person has pressed. */
export default function PhonePage(props: { app: AppKey | null }) {
  // A null `app` and a key without an entry both give the fallback. `keyed` builds the page anew
  // when the entry changes, which the page relies on, since it reads its entry just once.
  return (
    <Show when={props.app && EXPLAINERS[props.app]} keyed fallback={<PhoneBlockedPage />}>
      {(explainer) => <PhoneExplainerPage explainer={explainer} />}
    </Show>
  );
}

function PhoneExplainerPage(props: { explainer: Explainer }) {
  const navigate = useNavigate();
  // Taking the props apart here reads them a single time, so later changes would not show. That
  // holds only as long as the caller remounts this component for another entry.
  const { app, name, tagline, intro, shot, points, where } = props.explainer;
  return (
    <div data-velk-mobile-explainer={app} class="text-sm leading-5">
      <header class="sticky top-0 z-10 flex h-14 items-center justify-between border-b bg-background px-4">
        <a href="/" aria-label={`${product} dashboard`} class="flex">
          <Icon name="velk-logo" class="size-7 p-0" />
        </a>
        <Button variant="secondary" class="h-9 px-4 text-sm" onClick={() => navigate("/")}>
          Dashboard
        </Button>
      </header>
      <main class="mx-auto grid max-w-120 gap-6 px-5 pt-8 pb-12">
        <div class="flex items-center gap-3 font-medium text-base">
          <AppMark app={app} />
          {name}
        </div>
        <div class="grid gap-2">
          <h1 class="font-medium text-2xl tracking-[-0.02em]">{tagline}</h1>
          <p class="text-muted-foreground">{intro}</p>
        </div>
        <Show when={shot}>
          {(shot) => <img src={shot().src} alt={shot().alt} class="w-full rounded-lg bg-muted" />}
        </Show>
        <Show when={points}>
          <ul class="grid gap-4">
            <For each={points}>
              {({ title, body }) => (
                <li class="flex gap-2">
                  <Icon name="confirm-check" class="-mt-0.5 shrink-0 text-success" />
                  <span>
                    <strong class="block font-medium">{title}</strong>
                    <span class="text-muted-foreground">{body}</span>
                  </span>
                </li>
              )}
            </For>
          </ul>
        </Show>
        <section class="rounded-xl bg-muted p-4">
          <h2 class="font-medium">{where.title}</h2>
          <p class="mt-1 text-muted-foreground">{where.body}</p>
        </section>
        <div class="grid gap-2">
          <Button class="h-11 text-sm" onClick={() => shareCurrentLink(name)}>
            <Icon name="external-link" />
            Send this link to my computer
          </Button>
          <Button variant="secondary" class="h-11 text-sm" onClick={() => navigate("/")}>
            Back to dashboard
          </Button>
        </div>
      </main>
    </div>
  );
}

/**
 * No entry is at hand here, so the link is shared under the product's name instead of an app's.
 */
const PhoneBlockedPage = () => (
  <ProblemPage
    title="This needs a bigger screen"
    action={<Button onClick={() => shareCurrentLink(product)}>Send this link to my computer</Button>}
  >
    Open it on a computer.
  </ProblemPage>
);
