import { asOneTextChange } from "@canvas/tools/text/text-writer";
import { leadingOfLineHeight, lineHeightForDisplay } from "@picture/text";
import { applyTextStyle } from "@picture/text/style";
import { MIXED, pacedReader, useDocumentValue, useWorld } from "@ui/controls";
import { LayerField } from "../../../layers";

/** The height of a text's lines in percent, whatever it is stored as. `leading` is that of a single text as it shows. */
export function LineHeightField(props: { texts: readonly number[]; leading: number | undefined }) {
  const world = useWorld();
  const { TextStyle } = world.components;
  const { texts } = props;
  const isSingle = texts.length === 1;
  // Equal ones may be stored as different factors: of the font size, or of the font's own line height.
  const lineHeight = useDocumentValue(
    pacedReader(world, () => {
      const [shown, ...others] = texts.map((text) =>
        Math.round(
          lineHeightForDisplay(world, text, isSingle ? props.leading : TextStyle.leading[text]) * 100,
        ),
      );
      if (others.some((other) => other !== shown)) return MIXED;
      return shown || undefined;
    }),
  );
  const write = (lineHeight: number) =>
    asOneTextChange(world, texts, { leading: lineHeight }, () =>
      world.history.transaction("Style text", () => {
        for (const text of texts) {
          applyTextStyle(world, text, { leading: leadingOfLineHeight(world, text, lineHeight) });
        }
      }),
    );
  return (
    <LayerField
      aria-label="Line height"
      icon="text.line-height"
      value={lineHeight()}
      placeholder="Auto"
      step={1}
      onNumber={(value) => write(value / 100)}
      layer={isSingle ? texts[0] : undefined}
      channel="textStyle.leading"
    />
  );
}
