import { useEffect, useEffectEvent } from "react";
import { type PageSize, pageRange } from "./model.ts";

interface ServerList {
  /** The page that was asked for, counted from 0. */
  page: number;
  pageSize: PageSize;
  total: number;
  /** How many rows the service gave for the page. */
  count: number;
  onPage: (index: number) => void;
}

/** When a list on the server has shrunk below the page that was asked for, asks for the last one that exists.
    True while it does: the list is not empty. */
export function useExistingPage({ page, pageSize, total, count, onPage }: ServerList): boolean {
  const last = pageRange(total, page, pageSize).page;
  const isPastEnd = total > 0 && count === 0 && page > last;
  const goTo = useEffectEvent(onPage);
  useEffect(() => {
    if (isPastEnd) goTo(last);
  }, [isPastEnd, last]);
  return isPastEnd;
}
