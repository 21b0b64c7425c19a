/*
 * Keeps two lists of page hrefs in browser storage: the recently visited pages and the pinned
 * ones. Both go through the same read and write helpers, which store a JSON array. Visits are
 * recorded by an effect, while pins change only through the returned toggle.
 */
import { useEffect, useState } from "react";
import { usePathname } from "#core/page/router-hooks.ts";
import { readStorageJson, writeStorage } from "#core/page/storage.ts";
import { currentCatalogPage } from "./catalog.ts";

const RECENT_KEY = "zq-recent-pages";
const PINNED_KEY = "zq-pinned-pages";
const MAX_RECENT = 6;

export function readStoredHrefs(key: string, fallback: string[] = []): string[] {
  const stored = readStorageJson(key);
  // Anything but an array gives the fallback, and entries that aren't strings are dropped. Whether
  // an href still has a page isn't checked here.
  return Array.isArray(stored) ? stored.filter((href) => typeof href === "string") : fallback;
}

export const writeStoredHrefs = (key: string, hrefs: string[]): void =>
  writeStorage(key, JSON.stringify(hrefs));

/** The recently visited pages, newest first. */
export const readRecentPages = (): string[] => readStoredHrefs(RECENT_KEY);
export const readPinnedPages = (): string[] => readStoredHrefs(PINNED_KEY);

export function useRecordRecentPages(): void {
  const href = currentCatalogPage(usePathname())?.href;
  // Depends on the catalog page's href, so moving between two products under `/research` doesn't
  // write again.
  useEffect(() => {
    if (!href) return;
    // Removing the page first moves a repeated visit to the front instead of listing it twice.
    const others = readRecentPages().filter((recent) => recent !== href);
    writeStoredHrefs(RECENT_KEY, [href, ...others].slice(0, MAX_RECENT));
  }, [href]);
}

/**
 * The pinned pages, in the order in which the user pinned them. `maxPins` is the maximum number of pages that can be
 * pinned.
 */
export function usePinnedPages(
  maxPins = Number.POSITIVE_INFINITY,
): [hrefs: string[], toggle: (href: string) => void] {
  const [hrefs, setHrefs] = useState(readPinnedPages);
  const toggle = (href: string) => {
    const isPinned = hrefs.includes(href);
    // At the limit, new pins are ignored, but pinned pages can still be removed.
    if (!isPinned && hrefs.length >= maxPins) return;
    const next = isPinned ? hrefs.filter((pinned) => pinned !== href) : [...hrefs, href];
    setHrefs(next);
    writeStoredHrefs(PINNED_KEY, next);
  };
  return [hrefs, toggle];
}
