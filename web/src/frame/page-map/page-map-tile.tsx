/*
 * Draws one page of the map as a list item with a link and a pin button. The two are siblings,
 * with the button laid over the link's corner, so pinning a page doesn't open it. All state comes
 * in through props.
 */
import { Bookmark } from "lucide-react";
import { Link } from "#ui/controls/link.tsx";
import { mergeClasses } from "#ui/merge-classes.ts";
import type { CatalogPage } from "../navigation/catalog.ts";

interface PageMapTileProps {
  page: CatalogPage;
  /**
   * Drives `aria-current`, which the highlight styles of the link, icon and label follow.
   */
  active: boolean;
  /**
   * Also keeps the bookmark visible; for an unpinned page it appears on hover or keyboard focus.
   */
  pinned: boolean;
  onPin: () => void;
  /** Called when the tile gets the focus or the pointer moves over it. */
  onFocus: () => void;
  onNavigate: () => void;
}

/**
 * The link must stay ahead of the button, since opening an area focuses the first of either. The
 * space after the label separates it from the description in the text content, in step with the
 * `aria-label`.
 */
export const PageMapTile = ({ page, active, pinned, onPin, onFocus, onNavigate }: PageMapTileProps) => (
  <li className="group/tile relative">
    <Link
      href={page.href}
      aria-label={`${page.label}: ${page.description}`}
      aria-current={active ? "page" : undefined}
      onClick={onNavigate}
      onFocus={onFocus}
      onPointerEnter={onFocus}
      className="group/link flex items-center gap-3 rounded-card p-2.5 transition-colors hover:bg-hover aria-[current=page]:bg-row-on"
    >
      <span className="grid size-8 shrink-0 place-items-center rounded-ctl bg-control text-ink-2 shadow-control group-aria-[current=page]/link:bg-accent group-aria-[current=page]/link:text-on-accent">
        <page.icon aria-hidden="true" strokeWidth={1.75} className="size-4" />
      </span>
      <span className="grid min-w-0">
        <span className="truncate pr-6 font-medium text-control group-aria-[current=page]/link:font-semibold">
          {page.label}
        </span>{" "}
        <span className="truncate text-ink-3 text-label">{page.description}</span>
      </span>
    </Link>
    <button
      type="button"
      aria-pressed={pinned}
      aria-label={`${pinned ? "Unpin" : "Pin"} ${page.label}`}
      title={pinned ? "Unpin" : "Pin to the top of this launcher"}
      onClick={onPin}
      className="absolute top-1.5 right-1.5 grid size-6 place-items-center rounded-tag text-ink-3 opacity-0 transition-[opacity,color] hover:text-ink focus-visible:opacity-100 group-hover/tile:opacity-100 aria-pressed:opacity-100"
    >
      <Bookmark aria-hidden="true" className={mergeClasses("size-3.5", pinned && "fill-current")} />
    </button>
  </li>
);
