/*
 * Prepares the data of the page map: its areas, the search filter, and the lookup that turns
 * stored hrefs into pages.
 */
import { Bookmark, Inbox } from "lucide-react";
import {
  ACCOUNT_PAGES,
  type CatalogPage,
  INBOX_PAGES,
  PAGE_AREAS,
  type PageArea,
  SEARCHABLE_PAGES,
} from "../navigation/catalog.ts";

/** The first view of the map, with pinned and recent pages. */
export const START_VIEW: PageArea = { label: "Pinned & recent", icon: Bookmark, summary: "", items: [] };

/**
 * The Account area takes its icon from the `/settings` page, so loading this module throws if
 * `ACCOUNT_PAGES` no longer contains it.
 */
export const MAP_AREAS: PageArea[] = [
  ...PAGE_AREAS,
  {
    label: "Inbox & saved",
    icon: Inbox,
    summary: "Always within reach: notifications, saved research and the assistant.",
    items: INBOX_PAGES,
  },
  {
    label: "Account",
    icon: ACCOUNT_PAGES.find(({ href }) => href === "/settings")!.icon,
    summary: "Connections and settings.",
    items: ACCOUNT_PAGES,
  },
];

export function pageMapMatches({ label, description, keywords }: CatalogPage, query: string): boolean {
  const text = [label, description, ...keywords].join(" ").toLowerCase();
  // Every word must occur somewhere in the text, in any order and also inside longer words. An
  // empty query splits into one empty word, which every text contains, so all pages match.
  return query
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word));
}

/** Skips pages that no longer exist. */
export const findPages = (hrefs: string[]): CatalogPage[] =>
  hrefs
    .map((href) => SEARCHABLE_PAGES.find((page) => page.href === href))
    .filter((page) => page !== undefined);
