import { ChevronRight } from "lucide-react";
import type { ComponentProps, ReactNode } from "react";
import { mergeClasses } from "../merge-classes.ts";

/** Content that users can expand and collapse. It keeps its state while collapsed. */
export const Disclosure = ({
  summary,
  className,
  children,
  ...attributes
}: ComponentProps<"details"> & { summary: ReactNode }) => (
  <details className={mergeClasses("group/disclosure", className)} {...attributes}>
    <summary className="flex w-fit items-center gap-1 rounded-tag text-copy text-ink-2 hover:text-ink">
      <ChevronRight
        aria-hidden="true"
        className="size-4 shrink-0 transition-transform group-open/disclosure:rotate-90"
      />
      {summary}
    </summary>
    <div className="mt-4 grid gap-4">{children}</div>
  </details>
);
