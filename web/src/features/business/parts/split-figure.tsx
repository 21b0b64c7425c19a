import type { ComponentProps } from "react";
import { Figure } from "#ui/display/figure.tsx";

const AMOUNT_PATTERN = /^([−+-]?)(\D*)(\d[\d., ]*)(.*)$/;

/** Shows a formatted amount with a smaller currency or percent sign. */
export function SplitFigure({
  text,
  ...figureProps
}: { text: string } & Pick<ComponentProps<typeof Figure>, "size" | "tone" | "className">) {
  const [, sign, prefix, digits = text, suffix] = AMOUNT_PATTERN.exec(text) ?? [];
  return (
    <Figure sign={sign} prefix={prefix || null} value={digits} suffix={suffix || null} {...figureProps} />
  );
}
