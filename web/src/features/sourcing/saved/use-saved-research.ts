import { useQuery } from "@tanstack/react-query";
import { useState } from "react";
import { type DataPlane, endpoints, qk } from "#core/api/endpoints.ts";
import { savedItemsQuery } from "#core/api/queries.ts";
import type { SavedFolder, SavedItem } from "#core/api/records/sourcing.ts";
import { useSearchParams } from "#core/page/router-hooks.ts";
import { useAuth } from "#core/session/desktop-auth-context.tsx";
import { mergePlaneLists, planeCount, useRecordPlane } from "#ui/product/record-planes.ts";
import { isOwnerOrAdmin } from "#ui/roles.ts";
import { useSavedFolders } from "../save-to-folder/use-save-to-folder.ts";
import { mergeFolderCounts } from "./folder-counts.ts";

export type PlaneSavedItem = SavedItem & { plane: DataPlane };

const useItems = (workspace_id: string | null, plane: DataPlane, enabled = true) =>
  useQuery({ ...savedItemsQuery({ workspace_id }, plane), enabled });

const useTotal = (plane: DataPlane) => planeCount(useItems(null, plane), ({ length }) => length);

const useFolderCounts = (plane: DataPlane) =>
  useQuery({
    queryKey: qk.workspaceCounts(plane),
    queryFn: () => endpoints.workspaceCounts(plane),
    ...(plane === "keepa" && { retry: false }),
  }).data;

/** A link can select a folder, but choosing one in the rail doesn't change the URL. */
function useFolderChoice(folders: SavedFolder[] | undefined) {
  const linked = useSearchParams().get("folder") || null;
  const [choice, setChoice] = useState({ linked, id: linked });
  if (choice.linked !== linked) setChoice({ linked, id: linked ?? choice.id });
  const isGone = folders !== undefined && !folders.some(({ id }) => id === choice.id);
  return [isGone ? null : choice.id, (id: string | null) => setChoice({ linked, id })] as const;
}

export type SavedResearch = ReturnType<typeof useSavedResearch>;

export function useSavedResearch() {
  const folderList = useSavedFolders();
  const folders = folderList.data;
  const [folderId, chooseFolder] = useFolderChoice(folders);
  const totals = { amazon: useTotal("amazon"), keepa: useTotal("keepa") };
  const counts = { amazon: useFolderCounts("amazon"), keepa: useFolderCounts("keepa") };
  const choice = useRecordPlane(totals);
  const { plane, merged, settled } = choice;

  const amazon = useItems(folderId, "amazon", merged || plane === "amazon");
  const keepa = useItems(folderId, "keepa", merged || plane === "keepa");
  const reads = merged ? [amazon, keepa] : [{ amazon, keepa }[plane]];
  const isReady = settled && reads.every(({ data }) => data);
  const items: PlaneSavedItem[] | undefined = merged
    ? mergePlaneLists({ amazon: amazon.data, keepa: keepa.data }, ({ created_at }) => created_at)
    : reads[0]?.data?.map((item) => ({ ...item, plane }));

  return {
    ...choice,
    totals,
    total: merged ? (totals.amazon ?? 0) + (totals.keepa ?? 0) : totals[plane],
    folders,
    foldersFailed: folderList.isLoadingError,
    retryFolders: folderList.refetch,
    folderId,
    chooseFolder,
    countOf: (folder: SavedFolder) => mergeFolderCounts(folder.id, counts),
    items: isReady ? items : undefined,
    error: reads.find(({ data, error }) => error && !data)?.error,
    retry() {
      for (const read of reads) void read.refetch();
    },
  };
}

export function useSavedRights() {
  const { me } = useAuth();
  const mayEdit = me?.role !== "viewer";
  const mayChange = (isOwn: boolean) => mayEdit && (isOwn || isOwnerOrAdmin(me?.role));
  return {
    mayEdit,
    mayManageFolder: (folder: SavedFolder) => mayChange(folder.created_by === me?.user_id),
    mayChangeItem: (item: SavedItem) => mayChange(item.mine),
  };
}
