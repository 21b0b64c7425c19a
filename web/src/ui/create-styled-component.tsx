import type { ComponentProps, ElementType } from "react";
import { mergeClasses } from "./merge-classes.ts";

/**
 * Creates a component for an element that only has a `data-slot` and classes. Classes from the caller take precedence.
 */
export function createStyledComponent<Base extends ElementType>(
  base: Base,
  slot: string,
  ...classes: string[]
) {
  const Element: ElementType = base;
  return (props: ComponentProps<Base>) => (
    <Element data-slot={slot} {...props} className={mergeClasses(...classes, props.className) || undefined} />
  );
}
