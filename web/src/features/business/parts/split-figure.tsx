import type { ComponentProps } from "react";
import { Figure } from "#ui/display/figure.tsx";

const PARTS = /^([−+-]?)(\D*)(\d[\d., ]*)(.*)$/;

/** A formatted amount with its currency or percent sign set small. */
export function SplitFigure({
  text,
  ...look
}: { text: string } & Pick<ComponentProps<typeof Figure>, "size" | "tone" | "className">) {
  const [, sign, prefix, digits = text, suffix] = PARTS.exec(text) ?? [];
  return <Figure sign={sign} prefix={prefix || null} value={digits} suffix={suffix || null} {...look} />;
}
