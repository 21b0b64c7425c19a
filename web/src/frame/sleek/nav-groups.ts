/*
 * Lists the groups of the Sleek sidebar in display order and looks up which one a path belongs to.
 */
import {
  ACCOUNT_PAGES,
  type CatalogPage,
  currentCatalogPage,
  INBOX_PAGES,
  PAGE_AREAS,
} from "../navigation/catalog.ts";
import { pageTitleOf } from "../navigation/page-titles.ts";

export interface NavGroup {
  label: string;
  summary: string;
  items: CatalogPage[];
}

export const SLEEK_NAV_GROUPS: NavGroup[] = [
  ...PAGE_AREAS,
  { label: "Workspace", summary: "Your inbox, saved work and the assistant.", items: INBOX_PAGES },
  { label: "Account", summary: "Connections and settings.", items: ACCOUNT_PAGES },
];

/** Returns the sidebar group of a path and the first part of the page's title. */
export function breadcrumbOf(path: string): { group: string | undefined; page: string } {
  // `includes` compares by identity, so this must be the same object that the group lists. Without
  // a match the group is undefined.
  const current = currentCatalogPage(path);
  return {
    group: SLEEK_NAV_GROUPS.find(({ items }) => current && items.includes(current))?.label,
    page: pageTitleOf(path)?.split(" · ")[0] ?? current?.label ?? "Zanquill",
  };
}
