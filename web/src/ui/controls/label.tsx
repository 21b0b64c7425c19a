/*
 * Styles a form label that dims when its surrounding group is marked data-disabled or a peer
 * control before it is disabled.
 */
import { Label as Primitive } from "radix-ui";
import { createStyledComponent } from "../create-styled-component.tsx";

export const Label = createStyledComponent(
  Primitive.Root,
  "label",
  "flex select-none items-center gap-2 font-medium text-ink-2 text-label",
  "group-data-[disabled=true]:pointer-events-none group-data-[disabled=true]:opacity-50",
  "peer-disabled:cursor-not-allowed peer-disabled:opacity-50",
);
