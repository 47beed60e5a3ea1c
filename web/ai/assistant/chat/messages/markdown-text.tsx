/*
 * Turns Markdown text into elements in two steps: the text is split into blocks first, and each
 * block has its inline marks read when it is drawn. Nothing is set as HTML, so tags in the text
 * show up as written. The idLink function is passed down through every level, so an id inside bold
 * text within a list item still reaches it.
 */
import { openOutside } from "@ui/controls";
import { cn } from "@ui/kit";
import { createMemo, For, Index, type JSX } from "solid-js";
import { plainLetters, withoutPiles } from "./letters";
import { type MarkdownBlock, type MarkdownNode, parseMarkdownBlocks, parseMarkdownInline } from "./markdown";

/** Shows what stands for an id in the text. */
export type IdLink = (id: number, text: string) => JSX.Element;

/** Opens an address that an assistant wrote in the person's own browser. */
export function openMarkdownLink(event: Event, url: string): void {
  // Keeps the browser from following the href by itself, so that the address is opened once, by
  // openOutside.
  event.preventDefault();
  openOutside(url);
}

export function MarkdownInline(props: { nodes: readonly MarkdownNode[]; idLink?: IdLink }): JSX.Element {
  // Marks can nest, so children go through this same component: "**a _b_**" becomes a strong that
  // holds the text "a " and an em.
  const inside = (nodes: readonly MarkdownNode[]) => <MarkdownInline nodes={nodes} idLink={props.idLink} />;
  return (
    <For each={props.nodes}>
      {(node) => {
        switch (node.type) {
          case "code":
            return <code class="rounded-sm bg-muted px-1 font-mono text-xs">{node.text}</code>;
          case "bold":
            return <strong class="font-semibold">{inside(node.children)}</strong>;
          case "italic":
            return <em>{inside(node.children)}</em>;
          case "link":
            return (
              <a
                href={node.href}
                // Its words may promise another place.
                title={node.href}
                draggable={false}
                class="underline underline-offset-2 hover:no-underline"
                onClick={(event) => openMarkdownLink(event, node.href)}
                onAuxClick={(event) => event.button === 1 && openMarkdownLink(event, node.href)}
              >
                {inside(node.children)}
              </a>
            );
          case "id":
            // The plain words stand both when no idLink was given and when it answers null or
            // undefined.
            return props.idLink?.(node.id, node.text) ?? node.text;
          default:
            return node.text;
        }
      }}
    </For>
  );
}

function Block(props: { block: MarkdownBlock; idLink?: IdLink }): JSX.Element {
  const inline = (text: string) => <MarkdownInline nodes={parseMarkdownInline(text)} idLink={props.idLink} />;
  function draw(): JSX.Element {
    const { block } = props;
    switch (block.type) {
      case "rule":
        return <hr />;
      case "heading":
        // Every level becomes an h3; only levels 1 and 2 get larger text.
        return <h3 class={cn("font-semibold", block.level <= 2 && "text-base")}>{inline(block.text)}</h3>;
      case "code":
        return (
          <pre class="overflow-x-auto rounded-md bg-muted px-2 py-1.5 font-mono text-2xs leading-[15px]">
            {block.text}
          </pre>
        );
      case "quote":
        return (
          <blockquote class="whitespace-pre-wrap border-border-input border-l-2 pl-2 text-muted-foreground">
            {inline(block.text)}
          </blockquote>
        );
      case "list": {
        const items = <For each={block.items}>{(item) => <li>{inline(item)}</li>}</For>;
        // A list that begins with "3." has first set to 3 and counts on from there. For one that
        // begins with 1, first is undefined and the browser's own start applies.
        return block.isNumbered ? (
          <ol start={block.first} class="flex list-decimal flex-col gap-1 pl-5">
            {items}
          </ol>
        ) : (
          <ul class="flex list-disc flex-col gap-1 pl-4">{items}</ul>
        );
      }
      default:
        return <p class="whitespace-pre-wrap">{inline(block.text)}</p>;
    }
  }
  // Called within JSX so that reading props.block is tracked: when this place gets another block,
  // perhaps of another type, the switch runs again. In the component's body it would run only
  // once.
  return <>{draw()}</>;
}

/** Text with the few marks that assistants use. While it grows, only the blocks that change are drawn anew. */
export function MarkdownText(props: { text: string; idLink?: IdLink }) {
  // Each change parses the whole text again, but a block that equals the one before at the same
  // place keeps its old object. Index compares by identity, so only places with a new object are
  // redrawn: while a third paragraph grows, the first two keep their elements. The first run
  // starts from an empty array, where nothing can match.
  const blocks = createMemo<MarkdownBlock[]>(
    (before) =>
      parseMarkdownBlocks(withoutPiles(props.text)).map((block, at) =>
        before[at] && JSON.stringify(before[at]) === JSON.stringify(block) ? before[at] : block,
      ),
    [],
  );
  return (
    <div
      class={cn(
        "wrap-anywhere flex min-w-0 select-text flex-col gap-2 text-sm leading-[18px]",
        plainLetters(props.text),
      )}
    >
      <Index each={blocks()}>{(block) => <Block block={block()} idLink={props.idLink} />}</Index>
    </div>
  );
}
