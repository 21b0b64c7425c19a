import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";

/** A placeholder for something that is loading. Set its size with `className`. */
export function Skeleton({ className, ...attributes }: ComponentProps<"div">) {
  return (
    <div
      data-slot="skeleton"
      aria-hidden="true"
      className={mergeClasses("ui-shimmer rounded-ctl", className)}
      {...attributes}
    />
  );
}
