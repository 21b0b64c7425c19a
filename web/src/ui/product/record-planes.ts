import { useState } from "react";
import { type DataPlane, PLANES } from "#core/api/plane.ts";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";
import { findKnownValue } from "../controls/select-options.ts";

export type { DataPlane };

/** The number of items from a source. Undefined while it loads, null if it couldn't be loaded. */
export type PlaneCount = number | null | undefined;

type ByPlane<T> = Record<DataPlane, T>;

export interface RecordPlane {
  plane: DataPlane;
  choose: (plane: DataPlane) => void;
  showSwitch: boolean;
  /** Whether both counts have loaded or failed. */
  settled: boolean;
  /** Whether the workspace combines the lists of both sources. */
  merged: boolean;
  /** Whether the current source's count couldn't be loaded. */
  failed: boolean;
}

const getOtherPlane = (plane: DataPlane): DataPlane => (plane === "amazon" ? "keepa" : "amazon");

/**
 * Decides whether a page shows Amazon or Keepa data. Until the user chooses a source, the page skips a source without
 * items if the other source has some.
 */
export function useRecordPlane(counts: ByPlane<PlaneCount>): RecordPlane {
  const planeInUrl = findKnownValue(PLANES, useSearchParams().get("plane"));
  const [{ current, chosen }, setChoice] = useState({
    current: planeInUrl ?? "amazon",
    chosen: planeInUrl !== undefined,
  });
  const merged = useOptionalAuth()?.me?.combined_source_lists === true;

  const otherPlane = getOtherPlane(current);
  const shouldUseOther = !chosen && counts[current] === 0 && (counts[otherPlane] ?? 0) > 0;
  const plane = shouldUseOther ? otherPlane : current;
  const settled = counts.amazon !== undefined && counts.keepa !== undefined;
  return {
    plane,
    choose: (next) => setChoice({ current: next, chosen: true }),
    showSwitch: !merged && settled && (counts.amazon !== 0 || counts.keepa !== 0),
    settled,
    merged,
    failed: counts[plane] === null,
  };
}

export function planeCount<T>(
  query: { isError: boolean; errorUpdateCount?: number; data: T | undefined },
  countItems: (data: T) => number,
): PlaneCount {
  if (query.isError) return null;
  if (query.data !== undefined) return countItems(query.data);
  // Keep returning null while a failed count is refetched, so that the page doesn't change.
  return query.errorUpdateCount ? null : undefined;
}

type WithPlane<T> = T & { plane: DataPlane };

const combinePlanes = <T extends object>(lists: Partial<ByPlane<readonly T[]>>): WithPlane<T>[] => [
  ...(lists.amazon ?? []).map((row) => ({ ...row, plane: "amazon" as const })),
  ...(lists.keepa ?? []).map((row) => ({ ...row, plane: "keepa" as const })),
];

/**
 * Combines the rows of both sources into one list, sorted by key. The largest key comes first, unless `ascending` is
 * true. Rows without a key are always last.
 */
export function mergePlaneLists<T extends object>(
  lists: Partial<ByPlane<readonly T[]>>,
  getKey: (row: T) => number | string | null | undefined,
  ascending = false,
): WithPlane<T>[] {
  const direction = ascending ? 1 : -1;
  return combinePlanes(lists).sort((first, second) => {
    const a = getKey(first) ?? null;
    const b = getKey(second) ?? null;
    if (a === b) return 0;
    if (a === null) return 1;
    if (b === null) return -1;
    return a > b ? direction : -direction;
  });
}

interface ListGroup<T> {
  name: string;
  lists: WithPlane<T>[];
}

/** Groups lists with the same name, even if they come from different sources. */
export function groupListsByName<T extends { name: string }>(
  lists: Partial<ByPlane<readonly T[]>>,
): ListGroup<T>[] {
  const groups = Map.groupBy(combinePlanes(lists), ({ name }) => name.trim().toLowerCase());
  return [...groups.values()]
    .map((group) => ({ name: group[0]!.name, lists: group }))
    .sort((first, second) => first.name.localeCompare(second.name));
}
