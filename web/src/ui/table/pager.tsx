import { ChevronLeft, ChevronRight } from "lucide-react";
import type { MouseEvent, ReactNode } from "react";
import { Button } from "../button.tsx";
import { formatInteger } from "../format.ts";
import { mergeClasses } from "../merge-classes.ts";
import { scrollListToTop } from "../scroll-list-top.ts";

interface PagerProps {
  label?: string;
  /** Counted from 0. */
  page: number;
  hasNext: boolean;
  /** Neither way can be taken, as a rule while a page loads. */
  disabled?: boolean;
  onPage: (page: number) => void;
  className?: string;
  /** Where the list stands, in words. */
  children: ReactNode;
}

/** "Previous" and "Next" under a list whose page words its own place. */
export function Pager({ label = "Pages", page, hasNext, disabled, onPage, className, children }: PagerProps) {
  const turn = (step: number) => (event: MouseEvent) => {
    onPage(page + step);
    scrollListToTop(event.currentTarget);
  };
  return (
    <nav aria-label={label} className={mergeClasses("flex flex-wrap items-center gap-2", className)}>
      <span aria-live="polite" className="mr-auto text-ink-3 text-label">
        {children}
      </span>
      <Button type="button" size="sm" disabled={disabled || page === 0} onClick={turn(-1)}>
        <ChevronLeft aria-hidden="true" />
        Previous
      </Button>
      <Button type="button" size="sm" disabled={disabled || !hasNext} onClick={turn(1)}>
        Next
        <ChevronRight aria-hidden="true" />
      </Button>
    </nav>
  );
}

/** Such as "51–100 of 1,204". */
export const rangeText = (offset: number, count: number, total: number) =>
  `${formatInteger(Math.min(offset + 1, total))}–${formatInteger(Math.min(offset + count, total))} of ${formatInteger(total)}`;
