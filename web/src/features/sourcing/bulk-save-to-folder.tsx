/*
 * Saves a batch of items to one folder, which the user picks or creates in a menu, and reports the
 * result in one toast. The menu passes the choice to `useBulkSave`, which creates the folder if
 * needed and then saves the items one after another. A failed item is counted and doesn't stop the
 * others, but an aborted request or a changed session ends the batch.
 */
import { Bookmark } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { isAbortError, requireSameSession } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { createSessionCheck } from "#core/session/session-store.ts";
import { formatCount } from "#shared/format.ts";
import { Button, type ButtonSize, type ButtonVariant } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "#ui/overlay/dropdown-menu.tsx";
import { FolderPickerMenu, STOP_PROPAGATION } from "./save-to-folder/folder-picker-menu.tsx";
import {
  createFolder,
  SAVED_RESEARCH_KEYS,
  useFolderToastOptions,
  useSavedFolders,
} from "./save-to-folder/use-save-to-folder.ts";
import { folderNameOf, savedItemPlane } from "./saved-items.ts";

interface BulkSaveToFolderButtonProps {
  /**
   * The button is disabled while this is empty, so a batch has at least one item.
   */
  items: readonly SavedItemInput[];
  /** The singular name of an item. The plural adds "s". */
  noun?: string;
  size?: ButtonSize;
  variant?: ButtonVariant;
  /** Called after all items have been tried, even if some of them failed. */
  onDone?: () => void;
}

/** Saves all selected rows of a list to one folder. */
export function BulkSaveToFolderButton({
  items,
  noun = "item",
  size = "sm",
  variant = "secondary",
  onDone,
}: BulkSaveToFolderButtonProps) {
  const [isOpen, setOpen] = useState(false);
  const folders = useSavedFolders(isOpen);
  const bulkSave = useBulkSave(items, noun, onDone);

  return (
    <DropdownMenu onOpenChange={setOpen}>
      <DropdownMenuTrigger asChild>
        <Button
          type="button"
          size={size}
          variant={variant}
          disabled={items.length === 0}
          loading={bulkSave.pending}
        >
          <Bookmark aria-hidden="true" />
          Save to folder
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent className="max-w-72" {...STOP_PROPAGATION}>
        <FolderPickerMenu
          heading={`Save ${formatCount(items.length, noun)} to`}
          folders={folders}
          savedIn={[]}
          pending={bulkSave.pending}
          onPick={(id) => bulkSave.run({ id, name: folderNameOf(id, folders.data) })}
          onCreate={(newName) => bulkSave.run({ newName })}
        />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/**
 * Either an existing choice, whose `id` can be null, or the name of a folder to create first. The
 * `newName` key tells them apart.
 */
type BulkTarget = { id: string | null; name: string } | { newName: string };

function useBulkSave(items: readonly SavedItemInput[], noun: string, onDone?: () => void) {
  const getToastOptions = useFolderToastOptions();
  return useWrite({
    async send(choice: BulkTarget) {
      const isSameSession = createSessionCheck();
      // The folder is created once, before the loop. If that fails, the whole write fails and no
      // item is tried.
      const target = "newName" in choice ? await createFolder(choice.newName) : choice;
      let savedCount = 0;
      for (const item of items) {
        // Check before each item, because the session can change during a long batch. This stays
        // outside the `try`, since the `catch` could otherwise count the changed session as a
        // failed item and go on.
        requireSameSession(isSameSession);
        try {
          // `workspace_id` comes after the spread, so the chosen folder replaces any folder that
          // the item already names.
          await endpoints.saveItem({ ...item, workspace_id: target.id });
          savedCount++;
        } catch (error) {
          // An abort isn't a failure of this one item, so it ends the batch instead of being
          // counted.
          if (isAbortError(error)) throw error;
          // Continue with the next item. Failed items are counted below.
        }
      }
      // A single item from another plane is enough to use "amazon" for the whole batch.
      const isKeepa = items.every((item) => savedItemPlane(item) === "keepa");
      const toastOptions = getToastOptions(target.id, isKeepa ? "keepa" : "amazon");
      // With five items of which three were saved, `failedCount` is 2, and the toast warns that "2
      // couldn't be saved".
      return { target, savedCount, failedCount: items.length - savedCount, toastOptions };
    },
    // Failed items don't make `send` throw, so this also runs if none could be saved. That case
    // has to come first, because `failedCount` is above zero there too, and the warning would say
    // that 0 items were saved.
    onSuccess: ({ target, savedCount, failedCount, toastOptions }) => {
      const message = `Saved ${formatCount(savedCount, noun)} to ${target.name}`;
      if (savedCount === 0) toast.error(`Couldn't save the selected ${noun}s`);
      else if (failedCount > 0) toast.warning(`${message}; ${failedCount} couldn't be saved`, toastOptions);
      else toast.success(message, toastOptions);
      onDone?.();
    },
    invalidates: SAVED_RESEARCH_KEYS,
    errorMessage: "Couldn't save",
  });
}
