/*
 * Shows the saved items of the chosen folder, or all of them, with a type filter, empty states and
 * the folder's edit and delete actions. The research prop supplies the items, folders and counts,
 * and choosing another plane or folder goes back through it. The panel itself holds the chosen
 * type and the notes edits, which it passes down to the rows and updates from their onEdit calls.
 * A folder's counts are also used to mention items that the list leaves out.
 */
import { Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { endpoints } from "#core/api/endpoints.ts";
import type { SavedEntityType, SavedFolder } from "#core/api/records/sourcing.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { SegmentedFilter } from "#ui/filter/segmented-filter.tsx";
import { useDraftGuard } from "#ui/form/draft-recovery.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import { enableRowNavigation } from "#ui/keyboard/row-navigation.ts";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { Panel } from "#ui/page/panel.tsx";
import { formatResearchLabel } from "#ui/product/data-plane.tsx";
import { TableSkeleton } from "#ui/status/loading.tsx";
import { EmptyState, ErrorState } from "#ui/status/states.tsx";
import { RowsInView } from "#ui/table/rows-in-view.tsx";
import { SAVED_RESEARCH_KEYS } from "../save-to-folder/use-save-to-folder.ts";
import { folderDeleteText } from "./folder-counts.ts";
import { type NotesEdit, SavedItemRow } from "./saved-item-row.tsx";
import { SAVED_KINDS, SharedMark } from "./saved-marks.tsx";
import { type PlaneSavedItem, type SavedResearch, useSavedPermissions } from "./use-saved-research.ts";

/** Each row has about 40 elements, so more rows would be slow to render. */
const MAX_ROWS = 30;

const savedEmptyText = (folder?: SavedFolder) =>
  `Use Save on any research page to keep something ${folder ? `in "${folder.name}"` : "here"}: Product Research, Product Finder, Compare, Sellers, Brands, Subcategories, Market Analysis and Reports have a Save button with a folder picker; in Leads and Watchlists it's Save to folder in a row's menu, and on selected rows. Saved items link back to their live pages, so the data stays current.`;

/**
 * Includes the plane because a merged list holds items of both planes, and an id alone might not
 * tell them apart. The rows and the notes edits use the same key, so an edit finds its row again
 * after a remount.
 */
const getItemKey = ({ plane, id }: PlaneSavedItem) => `${plane} ${id}`;

interface SavedItemsPanelProps {
  research: SavedResearch;
  onEditFolder: (folder: SavedFolder) => void;
}

export function SavedItemsPanel({ research, onEditFolder }: SavedItemsPanelProps) {
  const { items, error, folders = [] } = research;
  // Undefined if no folder is chosen, or if the chosen one isn't in the loaded list. The panel
  // then has the title "All saved items" and no folder actions.
  const folder = folders.find(({ id }) => id === research.folderId);
  const permissions = useSavedPermissions();
  const [chosenKind, setKind] = useState<SavedEntityType | null>(null);
  const [edits, setEdits] = useState<ReadonlyMap<string, NotesEdit>>(new Map());
  // Only counts open editors whose text differs from the original. If the user types "a" into
  // empty notes and deletes it again, the text is "" and the null original is also read as "", so
  // there is nothing to guard. A draft closed with Cancel doesn't count either.
  const hasDraft = [...edits.values()].some(
    ({ isOpen, draft }) => isOpen && draft && draft.text !== (draft.originalNotes ?? ""),
  );
  useDraftGuard("your notes", hasDraft ? edits : undefined, setEdits);
  // Uses the previous state, so that several changes in a row build on each other instead of
  // overwriting one another.
  const updateEdit = (item: PlaneSavedItem, change: NotesEdit) =>
    setEdits((previous) => {
      const key = getItemKey(item);
      // Copies the map because React skips the render if it gets the same object. The merge keeps
      // fields that the change leaves out: { isOpen: true } followed by { draft } stores both.
      return new Map(previous).set(key, { ...previous.get(key), ...change });
    });
  // The groups supply the filter's options, its counts and the filtered rows. Grouping keeps the
  // order of the items within a kind.
  const itemsByKind = Map.groupBy(items ?? [], ({ entity_type }) => entity_type);
  // If the list has no items of the chosen kind, show all kinds. Otherwise, the list would be empty, without a filter
  // to change that.
  const kind = chosenKind && itemsByKind.has(chosenKind) ? chosenKind : null;

  const otherPlane = research.plane === "amazon" ? "keepa" : "amazon";
  const counts = folder && research.getFolderCounts(folder);
  // A merged list already includes the other plane, so nothing is left to mention. Otherwise, with
  // counts of amazon 3 and keepa 2 on the amazon plane, this is 2. It is 0 if no folder is chosen,
  // because counts is then undefined.
  const otherPlaneCount = research.merged ? 0 : (counts?.[otherPlane] ?? 0);
  // Tell the user about teammates' private items. Otherwise, a folder that only contains such items would look empty.
  const hiddenCount = items?.length ? 0 : (counts?.othersPrivate ?? 0);
  // False if there is nothing to mention, so it can be used both as a condition and as content.
  const unlistedNote = otherPlaneCount + hiddenCount > 0 && (
    <div className="grid justify-items-start gap-1 text-copy text-ink-2">
      {otherPlaneCount > 0 && (
        <Button type="button" variant="link" size="sm" onClick={() => research.choose(otherPlane)}>
          {formatCount(otherPlaneCount, "saved item")} under {formatResearchLabel(otherPlane)}
        </Button>
      )}
      {hiddenCount > 0 && <p>{formatCount(hiddenCount, "private item")} of teammates you can't see</p>}
    </div>
  );

  // Used if there are no items to list, either because the list is empty or because it hasn't
  // loaded. The order matters: an error comes first, and the note about unlisted items must come
  // before the "Nothing saved here yet" text, which would be misleading if the folder has items
  // elsewhere. Undefined items without an error mean that the list is still loading.
  function renderEmpty() {
    if (error) return <ErrorState dataName="your saved items" error={error} onRetry={research.retry} />;
    if (items && unlistedNote) return unlistedNote;
    return items ? (
      <EmptyState title="Nothing saved here yet">{savedEmptyText(folder)}</EmptyState>
    ) : (
      <TableSkeleton rows={4} />
    );
  }

  return (
    <Panel
      flush
      aria-label={`${formatResearchLabel(research.merged ? "both" : research.plane)} saved items`}
      aria-labelledby={undefined}
      title={
        folder ? (
          <span className="flex flex-wrap items-center gap-x-2.5">
            {folder.name} <SharedMark shared={folder.shared} />
          </span>
        ) : (
          "All saved items"
        )
      }
      description={folder?.description}
      actions={
        folder &&
        permissions.mayManageFolder(folder) && (
          <FolderActions key={folder.id} folder={folder} research={research} onEditFolder={onEditFolder} />
        )
      }
    >
      {items && itemsByKind.size > 1 && (
        <div className="overflow-x-auto border-rule border-b px-panel py-2.5">
          <SegmentedFilter
            label="Filter by type"
            value={kind}
            onChange={setKind}
            items={[
              { value: null, label: "All", count: items.length },
              ...SAVED_KINDS.filter(({ value }) => itemsByKind.has(value)).map(({ value, label }) => ({
                value,
                label,
                count: itemsByKind.get(value)?.length,
              })),
            ]}
          />
        </div>
      )}
      {items?.length ? (
        <>
          <ul ref={enableRowNavigation}>
            <RowsInView
              as="li"
              rows={kind ? itemsByKind.get(kind)! : items}
              rowKey={getItemKey}
              maxRows={MAX_ROWS}
            >
              {(item, rowProps) => (
                <SavedItemRow
                  item={item}
                  rowProps={rowProps}
                  folders={folders}
                  mayChange={permissions.mayChangeItem(item)}
                  edit={edits.get(getItemKey(item))}
                  onEdit={(change) => updateEdit(item, change)}
                />
              )}
            </RowsInView>
          </ul>
          {unlistedNote && <div className="border-rule border-t px-panel py-2.5">{unlistedNote}</div>}
        </>
      ) : (
        <div className="p-panel">{renderEmpty()}</div>
      )}
    </Panel>
  );
}

/**
 * The panel gives this component the folder's id as its key, so choosing another folder remounts
 * it and a pending or failed deletion doesn't carry over.
 */
function FolderActions({ folder, research, onEditFolder }: SavedItemsPanelProps & { folder: SavedFolder }) {
  const deletion = useWrite({
    send: endpoints.deleteWorkspace,
    invalidates: SAVED_RESEARCH_KEYS,
    errorMessage: "Couldn't delete",
    onSuccess: () =>
      toast.success("Folder deleted", {
        description: "Its items are now under All saved items (No folder).",
      }),
    // The deleted folder can't stay selected, so the view returns to all saved items, which is
    // where the toast says the items are.
    closeView: () => research.chooseFolder(null),
  });
  return (
    <>
      <Button type="button" size="sm" onClick={() => onEditFolder(folder)}>
        <Pencil aria-hidden="true" />
        Edit
      </Button>
      <ConfirmDialog
        trigger={
          <Button type="button" variant="danger" size="sm">
            <Trash2 aria-hidden="true" />
            Delete
          </Button>
        }
        title={`Delete the folder "${folder.name}"?`}
        description={folderDeleteText(folder, research.getFolderCounts(folder))}
        confirmLabel="Delete folder"
        onConfirm={() => deletion.runAsync(folder.id)}
      />
    </>
  );
}
