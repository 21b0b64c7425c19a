/*
 * Shows the saved research page: folders in a side list, the chosen folder's items next to them,
 * and a dialog for creating or editing a folder. One `useSavedResearch` result feeds the header,
 * the folder list and the items panel, so choosing a folder or a plane in one place changes what
 * the others show. The dialog is separate state of the page, opened from the header without a
 * folder or from the items panel with one.
 */
import { Bookmark, FolderPlus } from "lucide-react";
import { useState } from "react";
import type { SavedFolder } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { ListSidebar, ListSidebarEntry, ListSidebarLayout } from "#ui/page/list-sidebar.tsx";
import { PageHeader } from "#ui/page/page-header.tsx";
import { PlaneSwitch } from "#ui/product/data-plane.tsx";
import { PartialDataNotice } from "#ui/status/states.tsx";
import { FolderFormDialog } from "./folder-form-dialog.tsx";
import { SavedItemsPanel } from "./saved-items-panel.tsx";
import { SharedMark } from "./saved-marks.tsx";
import { type SavedResearch, useSavedPermissions, useSavedResearch } from "./use-saved-research.ts";

export function SavedResearchPage() {
  // Call this once and pass the result down. The chosen folder is local state inside the hook, so
  // a second call in `FolderRail` would have a selection of its own that the items panel doesn't
  // follow.
  const research = useSavedResearch();
  const { mayEdit } = useSavedPermissions();
  /** Set while the dialog is open. Without a folder, the dialog creates one. */
  const [dialog, setDialog] = useState<{ folder?: SavedFolder }>();
  return (
    <>
      <PageHeader
        title="Saved Research"
        description="What you've saved, grouped in folders. Items are private unless you share them."
        about="Brands, sellers, products, categories, searches, reports and comparisons you've saved. Items are private unless you share them with your organization. Saved items link back to their live pages, so the data stays current. Your Amazon research and Keepa research items are separate lists."
        status={
          research.showSwitch && (
            <PlaneSwitch
              label="Saved research"
              value={research.plane}
              counts={research.totals}
              onChange={research.choose}
            />
          )
        }
        primaryAction={
          mayEdit && (
            <Button type="button" variant="primary" onClick={() => setDialog({})}>
              <FolderPlus aria-hidden="true" />
              New folder
            </Button>
          )
        }
      />
      <ListSidebarLayout heading="Folders" sidebar={<FolderRail research={research} />}>
        <SavedItemsPanel research={research} onEditFolder={(folder) => setDialog({ folder })} />
      </ListSidebarLayout>
      {dialog && <FolderFormDialog {...dialog} onClose={() => setDialog(undefined)} />}
    </>
  );
}

/**
 * `folderId` null stands for "All saved items". A folder's number is the merged visible count, and
 * `??` falls back to `folder.items` while that is undefined but keeps a real 0. The "No folders
 * yet" text needs a loaded, empty list: while `folders` is undefined, because it's loading or
 * failed, the text stays away, and a failed load shows the retry notice instead.
 */
const FolderRail = ({
  research: { folders, foldersFailed, retryFolders, folderId, chooseFolder, total, getFolderCounts },
}: {
  research: SavedResearch;
}) => (
  <ListSidebar label="Folders" hasScrollArea>
    <ListSidebarEntry
      name="All saved items"
      icon={<Bookmark aria-hidden="true" />}
      count={total}
      isCurrent={folderId === null}
      onChoose={() => chooseFolder(null)}
    />
    {folders?.map((folder) => (
      <ListSidebarEntry
        key={folder.id}
        name={folder.name}
        icon={<SharedMark shared={folder.shared} iconOnly />}
        count={getFolderCounts(folder)?.visible ?? folder.items}
        isCurrent={folder.id === folderId}
        onChoose={() => chooseFolder(folder.id)}
      />
    ))}
    {foldersFailed && (
      <PartialDataNotice className="@5xl/main:mt-2" onRetry={retryFolders}>
        Couldn't load your folders.
      </PartialDataNotice>
    )}
    {folders?.length === 0 && (
      <p className="@5xl/main:mt-2 px-2.5 text-ink-3 text-label">
        No folders yet. Group saved items by project with New folder.
      </p>
    )}
  </ListSidebar>
);
