import { LoaderCircle } from "lucide-react";
import { mergeClasses } from "../merge-classes.ts";

/** Use this next to text that says what is happening. */
export const Spinner = ({ className }: { className?: string }) => (
  <LoaderCircle
    aria-hidden="true"
    className={mergeClasses("size-[1.1em] shrink-0 motion-safe:animate-spin", className)}
  />
);
