import type { ComponentProps } from "react";
import { mergeClasses } from "../merge-classes.ts";

/** The place of something that is loading; its size comes from the caller. */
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
