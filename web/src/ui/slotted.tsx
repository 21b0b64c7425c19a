import type { ComponentProps, ElementType } from "react";
import { mergeClasses } from "./merge-classes.ts";

/** A piece of the kit that is only an element with its `data-slot` and its classes. A caller's classes win. */
export function slotted<Base extends ElementType>(base: Base, slot: string, ...classes: string[]) {
  const Element: ElementType = base;
  return (props: ComponentProps<Base>) => (
    <Element data-slot={slot} {...props} className={mergeClasses(...classes, props.className) || undefined} />
  );
}
