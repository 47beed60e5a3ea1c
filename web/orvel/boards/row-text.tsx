/** What a row says of a board or a person: a name, and below it what else there is to know. */
export const RowText = (props: { title: string; meta?: string | null | undefined }) => (
  <span class="min-w-0 flex-1 leading-4">
    <span class="block truncate font-medium text-foreground text-sm">{props.title}</span>
    <span class="block truncate text-muted-foreground text-xs">{props.meta}</span>
  </span>
);
