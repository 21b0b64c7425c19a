/*
 * Renders the Radix label with the shared text style, dimming it when an enclosing group has
 * `data-disabled=true` or a preceding peer is disabled; the caller's `className` is merged last.
 */
import { Label as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { mergeClasses } from "./merge-classes.ts";

export const Label = ({ className, ...attributes }: ComponentProps<typeof Primitive.Root>) => (
  <Primitive.Root
    data-slot="label"
    className={mergeClasses(
      "flex select-none items-center gap-2 font-medium text-ink-2 text-label",
      "group-data-[disabled=true]:pointer-events-none group-data-[disabled=true]:opacity-50",
      "peer-disabled:cursor-not-allowed peer-disabled:opacity-50",
      className,
    )}
    {...attributes}
  />
);
