/*
 * Renders a Radix checkbox through BareButton, so Radix supplies the state and the button keeps
 * the focus when it becomes disabled. The data-state that Radix sets drives the colors, and the
 * indicator shows a mark only while the box is checked or indeterminate.
 */
import { Check, Minus } from "lucide-react";
import { Checkbox as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";
import { BareButton } from "./bare-button.tsx";

/**
 * The peer class lets a label that follows the box dim with it. The after element extends the
 * clickable area by 8 px on each side, so the 18 px box reacts within 34 px.
 */
export function Checkbox({ className, ...attributes }: ComponentProps<typeof Primitive.Root>) {
  // Reads only the controlled prop, so a checkbox without checked gets the check mark.
  const Mark = attributes.checked === "indeterminate" ? Minus : Check;
  return (
    <Primitive.Root
      asChild
      data-slot="checkbox"
      className={mergeClasses(
        "peer relative flex size-4.5 shrink-0 items-center justify-center rounded-[5px] bg-field inset-ring inset-ring-line-2",
        "outline-focus transition-[background-color,box-shadow] after:absolute after:-inset-2 hover:inset-ring-ink-3 focus-visible:outline-2 focus-visible:outline-offset-2",
        "data-[state=checked]:bg-accent data-[state=indeterminate]:bg-accent data-[state=checked]:inset-ring-0 data-[state=indeterminate]:inset-ring-0",
        "disabled:cursor-not-allowed disabled:opacity-40 aria-invalid:inset-ring-negative",
        className,
      )}
      {...attributes}
    >
      <BareButton>
        <Primitive.Indicator data-slot="checkbox-indicator" className="text-on-accent">
          <Mark className="size-3" strokeWidth={3.5} aria-hidden="true" />
        </Primitive.Indicator>
      </BareButton>
    </Primitive.Root>
  );
}
