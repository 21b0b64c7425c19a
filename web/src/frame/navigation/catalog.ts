import { ACCOUNT_PAGES, type CatalogPage, EXTRA_PAGES, INBOX_PAGES, PAGE_AREAS } from "./catalog-pages.ts";

export {
  ACCOUNT_PAGES,
  type CatalogPage,
  EXTRA_PAGES,
  INBOX_PAGES,
  PAGE_AREAS,
  type PageArea,
} from "./catalog-pages.ts";

export const PAGE_GROUPS = [
  ...PAGE_AREAS.map(({ label, items }) => ({ label, items })),
  { label: "Inbox & saved", items: INBOX_PAGES },
  { label: "Account", items: ACCOUNT_PAGES },
];

export const CATALOG_PAGES = PAGE_GROUPS.flatMap(({ items }) => items);

/** The name of each page's group, by the page's href. */
export const pageGroupLabel: ReadonlyMap<string, string> = new Map(
  PAGE_GROUPS.flatMap(({ label, items }) => items.map(({ href }) => [href, label] as const)),
);

export const SEARCHABLE_PAGES: CatalogPage[] = [...CATALOG_PAGES, ...EXTRA_PAGES].map((page) => ({
  ...page,
  area: pageGroupLabel.get(page.href),
}));

export const isPathUnder = (path: string, href: string): boolean =>
  path === href || (href !== "/" && path.startsWith(`${href}/`));

/**
 * Returns the page that a path belongs to. For example, a product page belongs to Product Research. If several pages
 * match, the one with the longest path is the most specific.
 */
export const currentCatalogPage = (path: string): CatalogPage | undefined =>
  CATALOG_PAGES.filter(({ href }) => isPathUnder(path, href)).sort(
    (a, b) => b.href.length - a.href.length,
  )[0];

export function currentPageArea(path: string) {
  const page = currentCatalogPage(path);
  return page && PAGE_AREAS.find(({ items }) => items.includes(page));
}

export const planeOfPath = (path: string) => currentCatalogPage(path)?.plane;
