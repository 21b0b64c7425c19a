import { useEffect, useEffectEvent } from "react";
import { type PageSize, pageRange } from "./model.ts";

interface ServerList {
  /** The requested page, starting at 0. */
  page: number;
  pageSize: PageSize;
  total: number;
  /** The number of rows that the server returned for the page. */
  count: number;
  onPage: (index: number) => void;
}

/**
 * Goes to the last page if a list on the server has become too short for the requested page. Returns true until the
 * last page has loaded, because the list isn't really empty.
 */
export function useExistingPage({ page, pageSize, total, count, onPage }: ServerList): boolean {
  const last = pageRange(total, page, pageSize).page;
  const isPastEnd = total > 0 && count === 0 && page > last;
  const goTo = useEffectEvent(onPage);
  useEffect(() => {
    if (isPastEnd) goTo(last);
  }, [isPastEnd, last]);
  return isPastEnd;
}
