import { ChevronLeft, ChevronRight } from "lucide-react";
import { mergeClasses } from "../merge-classes.ts";
import type { Edge } from "./use-scroll-edges.ts";

interface ScrollArrowProps {
  side: Edge;
  onScroll: (side: Edge) => void;
  slot: string;
}

/**
 * The arrow at the end of a row that scrolls sideways. It's only for the mouse, because the keyboard can reach the
 * hidden content without it.
 */
export function ScrollArrow({ side, onScroll, slot }: ScrollArrowProps) {
  const Chevron = side === "start" ? ChevronLeft : ChevronRight;
  return (
    <span
      data-slot={slot}
      data-side={side}
      aria-hidden="true"
      className={mergeClasses(
        "sticky z-1 flex shrink-0 items-center self-stretch from-(--page) from-55% to-transparent",
        side === "start" ? "left-0 -mr-12 bg-linear-to-r pr-6" : "right-0 -ml-12 bg-linear-to-l pl-6",
      )}
    >
      <button
        type="button"
        tabIndex={-1}
        onClick={() => onScroll(side)}
        className="grid size-6 place-items-center rounded-ctl text-ink-2 transition-colors hover:bg-hover hover:text-ink"
      >
        <Chevron className="size-4" />
      </button>
    </span>
  );
}
