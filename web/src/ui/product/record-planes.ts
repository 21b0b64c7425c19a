import { useState } from "react";
import type { DataPlane } from "#core/api/plane.ts";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { useOptionalAuth } from "#core/session/use-optional-auth.ts";

export type { DataPlane };

/** How many items a plane has; undefined while loading, null when that couldn't be read. */
export type PlaneCount = number | null | undefined;

type ByPlane<T> = Record<DataPlane, T>;

export interface RecordPlane {
  plane: DataPlane;
  choose: (plane: DataPlane) => void;
  showSwitch: boolean;
  /** Both counts are known. */
  settled: boolean;
  /** The workspace shows both planes' lists as one. */
  merged: boolean;
  /** The shown plane's count couldn't be read. */
  failed: boolean;
}

const otherPlane = (plane: DataPlane): DataPlane => (plane === "amazon" ? "keepa" : "amazon");

/** Picks the plane a page shows. Until somebody chose, an empty plane gives way to one that has something. */
export function useRecordPlane(counts: ByPlane<PlaneCount>): RecordPlane {
  const asked = useSearchParams().get("plane");
  const [{ current, chosen }, setChoice] = useState({
    current: asked === "keepa" ? ("keepa" as DataPlane) : "amazon",
    chosen: asked === "keepa" || asked === "amazon",
  });
  const merged = useOptionalAuth()?.me?.combined_source_lists === true;

  const other = otherPlane(current);
  const givesWay = !chosen && counts[current] === 0 && (counts[other] ?? 0) > 0;
  const plane = givesWay ? other : current;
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
  read: { isError: boolean; errorUpdateCount?: number; data: T | undefined },
  counter: (data: T) => number,
): PlaneCount {
  if (read.isError) return null;
  if (read.data !== undefined) return counter(read.data);
  // While a failed count is read again, the page stays as it is.
  return read.errorUpdateCount ? null : undefined;
}

type OfPlane<T> = T & { plane: DataPlane };

const withPlane = <T extends object>(lists: Partial<ByPlane<readonly T[]>>): OfPlane<T>[] => [
  ...(lists.amazon ?? []).map((row) => ({ ...row, plane: "amazon" as const })),
  ...(lists.keepa ?? []).map((row) => ({ ...row, plane: "keepa" as const })),
];

/** One list of both planes' rows, the largest keys first; rows without a key come last. */
export function mergePlaneLists<T extends object>(
  lists: Partial<ByPlane<readonly T[]>>,
  keyOf: (row: T) => number | string | null | undefined,
  ascending = false,
): OfPlane<T>[] {
  const larger = ascending ? 1 : -1;
  return withPlane(lists).sort((first, second) => {
    const a = keyOf(first) ?? null;
    const b = keyOf(second) ?? null;
    if (a === b) return 0;
    if (a === null) return 1;
    if (b === null) return -1;
    return a > b ? larger : -larger;
  });
}

interface ListGroup<T> {
  name: string;
  lists: OfPlane<T>[];
}

/** Lists of the same name stand together, whatever plane they are of. */
export function groupListsByName<T extends { name: string }>(
  lists: Partial<ByPlane<readonly T[]>>,
): ListGroup<T>[] {
  const groups = Map.groupBy(withPlane(lists), ({ name }) => name.trim().toLowerCase());
  return [...groups.values()]
    .map((group) => ({ name: group[0]!.name, lists: group }))
    .sort((first, second) => first.name.localeCompare(second.name));
}
