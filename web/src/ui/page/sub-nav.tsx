/*
 * Draws a row of links that can scroll sideways and keeps the current page's link in the middle of
 * it. The path decides which link gets `aria-current`, and the layout effect then finds the link
 * by that attribute, so the mark has to be in the DOM before the effect runs. The effect and
 * `useScrollEdges` share one ref to the row. The hook reports which ends hide content, and an
 * arrow is drawn only at such an end.
 */
import { type ReactNode, useLayoutEffect } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { Link } from "../controls/link.tsx";
import { PAGE_TAB } from "../display/text-styles.ts";
import { mergeClasses } from "../merge-classes.ts";
import { ScrollArrow } from "./scroll-arrow.tsx";
import { useScrollEdges } from "./use-scroll-edges.ts";

interface SubNavItem {
  href: string;
  label: string;
  /**
   * A count of 0 is shown. Only `undefined` leaves it out.
   */
  count?: number;
}

/**
 * The links appear in this order. A link is active only if its `href` equals the whole path, so
 * `/inventory` isn't active on `/inventory/restock`.
 */
export const INVENTORY_SUB_NAV: readonly SubNavItem[] = [
  { href: "/inventory", label: "Inventory" },
  { href: "/inventory/restock", label: "Restock" },
  { href: "/inventory/bundles", label: "Bundles" },
  { href: "/inventory/aging", label: "Aging" },
];

export const UNGATING_SUB_NAV: readonly SubNavItem[] = [
  { href: "/ungating", label: "Approvals" },
  { href: "/ungating/batches", label: "Bulk eligibility checks" },
];

interface SubNavProps {
  /** The name for screen readers. */
  label: string;
  items: readonly SubNavItem[];
  /** A short text at the end of the row, such as the age of the data. */
  note?: ReactNode;
  className?: string;
}

/** The links between the pages of one area. */
export function SubNav({ label, items, note, className }: SubNavProps) {
  const path = usePathname();
  const { ref, edges, scrollBy } = useScrollEdges<HTMLDivElement>();

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs when the path changes
  useLayoutEffect(() => {
    const row = ref.current;
    const linkRect = row?.querySelector("[aria-current]")?.getBoundingClientRect();
    // If no item matches the path, there is nothing to center and the row keeps its position.
    if (!row || !linkRect) return;
    const { left, width } = row.getBoundingClientRect();
    // Adds the distance between the two centers. With a row at 0 that is 300 wide and a link at
    // 400 that is 100 wide, the row scrolls by 450 - 150 = 300. The browser limits the result to
    // the scroll range, so the first and last links may stay off center.
    row.scrollLeft += linkRect.left + linkRect.width / 2 - (left + width / 2);
  }, [ref, path]);

  return (
    <nav aria-label={label} data-slot="sub-nav" className={mergeClasses("min-w-0", className)}>
      <div
        ref={ref}
        className="flex items-center gap-1 overflow-x-auto [scrollbar-width:none] aura:gap-5 aura:shadow-[inset_0_-1px_0_var(--rule)]"
      >
        {edges.start && <ScrollArrow slot="sub-nav-edge" side="start" onScroll={scrollBy} />}
        <ul className="contents">
          {items.map(({ href, label, count }) => (
            <li key={href} className="shrink-0">
              <Link
                href={href}
                aria-current={href === path ? "page" : undefined}
                data-state={href === path ? "active" : undefined}
                className={PAGE_TAB}
              >
                {label}
                {count !== undefined && <span className="font-normal text-ink-3 text-meta">{count}</span>}
              </Link>
            </li>
          ))}
        </ul>
        {note && <p className="ml-auto shrink-0 text-ink-3 text-label">{note}</p>}
        {edges.end && <ScrollArrow slot="sub-nav-edge" side="end" onScroll={scrollBy} />}
      </div>
    </nav>
  );
}
