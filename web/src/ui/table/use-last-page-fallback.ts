import { useEffect, useEffectEvent } from "react";
import { type PageSize, pageRange } from "./model.ts";

interface ServerList {
  /** The requested page, starting at 0. */
  page: number;
  pageSize: PageSize;
  total: number;
  /** The number of rows that the server returned for the page. */
  rowCount: number;
  onPage: (index: number) => void;
}

/**
 * Goes to the last page if a list on the server has become too short for the requested page. Returns true until the
 * last page has loaded, because the list isn't really empty.
 */
export function useLastPageFallback({ page, pageSize, total, rowCount, onPage }: ServerList): boolean {
  const lastPage = pageRange(total, page, pageSize).page;
  const isPastEnd = total > 0 && rowCount === 0 && page > lastPage;
  const goToPage = useEffectEvent(onPage);
  useEffect(() => {
    if (isPastEnd) goToPage(lastPage);
  }, [isPastEnd, lastPage]);
  return isPastEnd;
}
