/*
 * Collects the data and choices behind the saved research page and decides who may change what.
 * The chosen folder and plane determine which item lists are requested. When the planes are
 * merged, both lists are loaded and combined; otherwise just the chosen plane's list is used.
 * Totals and folder counts are requested for both planes regardless of that choice.
 */
import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import { savedItemsQuery } from "#core/api/queries.ts";
import type { SavedFolder, SavedItem } from "#core/api/records/sourcing.ts";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { isOwnerOrAdmin } from "#core/session/roles.ts";
import { mergePlaneLists, planeCount, useRecordPlane } from "#ui/product/record-planes.ts";
import { useSavedFolders } from "../save-to-folder/use-save-to-folder.ts";
import { mergeFolderCounts } from "./folder-counts.ts";

export type PlaneSavedItem = SavedItem & { plane: DataPlane };

const useSavedItems = (workspace_id: string | null, plane: DataPlane, enabled = true) =>
  useQuery({ ...savedItemsQuery({ workspace_id }, plane), enabled });

const useSavedItemCount = (plane: DataPlane) =>
  planeCount(useSavedItems(null, plane), ({ length }) => length);

/**
 * Returns just `data`, so callers see undefined both while loading and after a failure. A failed
 * Keepa request isn't retried.
 */
const useFolderCounts = (plane: DataPlane) =>
  useQuery({
    queryKey: qk.workspaceCounts(plane),
    queryFn: () => endpoints.workspaceCounts(plane),
    ...(plane === "keepa" && { retry: false }),
  }).data;

/** A link can select a folder, but choosing one in the rail doesn't change the URL. */
function useFolderChoice(folders: SavedFolder[] | undefined) {
  // `||` also turns an empty `?folder=` into null, so it counts as no link.
  const linkedFolderId = useSearchParams().get("folder") || null;
  const [choice, setChoice] = useState({ linkedFolderId, folderId: linkedFolderId });
  // Setting state during render makes React render again at once, and the condition stops it from
  // repeating. A new link replaces the choice; if the parameter disappears, `??` keeps the folder
  // that was chosen.
  if (choice.linkedFolderId !== linkedFolderId)
    setChoice({ linkedFolderId, folderId: linkedFolderId ?? choice.folderId });
  // Until the folders have loaded, the choice is trusted as it is. Afterwards an ID that isn't in
  // the list counts as null, which moves the page to all items when the selected folder is
  // deleted.
  const isDeleted = folders !== undefined && !folders.some(({ id }) => id === choice.folderId);
  return [
    isDeleted ? null : choice.folderId,
    (folderId: string | null) => setChoice({ linkedFolderId, folderId }),
  ] as const;
}

export type SavedResearch = ReturnType<typeof useSavedResearch>;

export function useSavedResearch() {
  const foldersQuery = useSavedFolders();
  const folders = foldersQuery.data;
  const [folderId, chooseFolder] = useFolderChoice(folders);
  const totals = { amazon: useSavedItemCount("amazon"), keepa: useSavedItemCount("keepa") };
  const counts = { amazon: useFolderCounts("amazon"), keepa: useFolderCounts("keepa") };
  const planeChoice = useRecordPlane(totals);
  const { plane, merged, settled } = planeChoice;

  // Both hooks must run on every render, so the plane that isn't shown is switched off with
  // `enabled` instead of being skipped.
  const queryByPlane = {
    amazon: useSavedItems(folderId, "amazon", merged || plane === "amazon"),
    keepa: useSavedItems(folderId, "keepa", merged || plane === "keepa"),
  };
  const queries = merged ? [queryByPlane.amazon, queryByPlane.keepa] : [queryByPlane[plane]];
  // An empty array is truthy, so a folder without items still counts as ready. In the merged view,
  // one loaded plane isn't enough.
  const isReady = settled && queries.every(({ data }) => data);
  const items: PlaneSavedItem[] | undefined = merged
    ? mergePlaneLists(
        { amazon: queryByPlane.amazon.data, keepa: queryByPlane.keepa.data },
        ({ created_at }) => created_at,
      )
    : queryByPlane[plane].data?.map((item) => ({ ...item, plane }));

  // In the merged view a missing total counts as 0, so 8 and undefined give 8; in a single plane
  // it stays undefined. `error` is set only for a query without data, so a failed refetch doesn't
  // hide a list that's already there.
  return {
    ...planeChoice,
    totals,
    total: merged ? (totals.amazon ?? 0) + (totals.keepa ?? 0) : totals[plane],
    folders,
    foldersFailed: foldersQuery.isLoadingError,
    retryFolders: foldersQuery.refetch,
    folderId,
    chooseFolder,
    getFolderCounts: (folder: SavedFolder) => mergeFolderCounts(folder.id, counts),
    items: isReady ? items : undefined,
    error: queries.find(({ data, error }) => error && !data)?.error,
    retry() {
      for (const query of queries) void query.refetch();
    },
  };
}

export function useSavedPermissions() {
  const { me } = useAuth();
  const mayEdit = me?.role !== "viewer";
  // `mayEdit` comes first, so a viewer can't change even their own items. Others may change their
  // own, and owners and admins also those of other people.
  const mayChange = (isOwn: boolean) => mayEdit && (isOwn || isOwnerOrAdmin(me?.role));
  return {
    mayEdit,
    mayManageFolder: (folder: SavedFolder) => mayChange(folder.created_by === me?.user_id),
    mayChangeItem: (item: SavedItem) => mayChange(item.mine),
  };
}
