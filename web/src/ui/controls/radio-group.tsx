/*
 * Styles the Radix radio group and its items. The group holds the value and handles the keys, each
 * item takes its checked state from it, and the dot inside appears only in the chosen item.
 */
import { RadioGroup as Primitive } from "radix-ui";
import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";

interface RadioGroupProps<Value extends string>
  extends Omit<ComponentProps<typeof Primitive.Root>, "onValueChange"> {
  /**
   * Required, so the caller owns the choice and has to pass the new value back after
   * onValueChange.
   */
  value: Value;
  /**
   * Narrows Radix's plain string to the caller's own values. This is a type only, and nothing
   * checks the value at run time.
   */
  onValueChange(value: Value): void;
}

/** A choice that takes effect immediately. In a form, use `RadioField`. */
export const RadioGroup = <Value extends string>({ className, ...attributes }: RadioGroupProps<Value>) => (
  <Primitive.Root data-slot="radio-group" className={mergeClasses("grid gap-3", className)} {...attributes} />
);

export const RadioGroupItem = ({ className, ...attributes }: ComponentProps<typeof Primitive.Item>) => (
  <Primitive.Item
    data-slot="radio-group-item"
    className={mergeClasses(
      "grid size-4 shrink-0 place-items-center rounded-pill bg-field inset-ring inset-ring-line-2 outline-focus focus-visible:outline-2 focus-visible:outline-offset-2",
      "data-[state=checked]:inset-ring-accent aura:data-[state=checked]:bg-accent",
      className,
    )}
    {...attributes}
  >
    <Primitive.Indicator
      data-slot="radio-group-indicator"
      className="size-2 rounded-pill bg-accent aura:size-1.5 aura:bg-on-accent"
    />
  </Primitive.Item>
);
