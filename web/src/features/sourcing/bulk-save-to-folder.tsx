import { Bookmark } from "lucide-react";
import { useState } from "react";
import { toast } from "sonner";
import { isAbort, stopUnless } from "#core/api/api-error.ts";
import { endpoints } from "#core/api/endpoints.ts";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { rememberSession } from "#core/session/session-store.ts";
import { countOf } from "#shared/format.ts";
import { Button, type ButtonSize, type ButtonVariant } from "#ui/controls/button.tsx";
import { useWrite } from "#ui/hooks/use-write.ts";
import { DropdownMenu, DropdownMenuContent, DropdownMenuTrigger } from "#ui/overlay/dropdown-menu.tsx";
import { FolderPickerMenu, KEPT_INSIDE } from "./save-to-folder/folder-picker-menu.tsx";
import {
  createFolder,
  SAVED_KEYS,
  useOpenFolderAction,
  useSavedFolders,
} from "./save-to-folder/use-save-to-folder.ts";
import { folderNameOf, savedItemPlane } from "./saved-items.ts";

interface BulkSaveToFolderButtonProps {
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
  const saving = useBulkSave(items, noun, onDone);

  return (
    <DropdownMenu onOpenChange={setOpen}>
      <DropdownMenuTrigger asChild>
        <Button
          type="button"
          size={size}
          variant={variant}
          disabled={items.length === 0}
          loading={saving.pending}
        >
          <Bookmark aria-hidden="true" />
          Save to folder
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent className="max-w-72" {...KEPT_INSIDE}>
        <FolderPickerMenu
          heading={`Save ${countOf(items.length, noun)} to`}
          folders={folders}
          savedIn={[]}
          pending={saving.pending}
          onPick={(id) => saving.run({ id, name: folderNameOf(id, folders.data) })}
          onCreate={(newName) => saving.run({ newName })}
        />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

type BulkTarget = { id: string | null; name: string } | { newName: string };

function useBulkSave(items: readonly SavedItemInput[], noun: string, onDone?: () => void) {
  const openFolder = useOpenFolderAction();
  return useWrite({
    async send(chosen: BulkTarget) {
      const isCurrent = rememberSession();
      const target = "newName" in chosen ? await createFolder(chosen.newName) : chosen;
      let saved = 0;
      for (const item of items) {
        stopUnless(isCurrent);
        try {
          await endpoints.saveItem({ ...item, workspace_id: target.id });
          saved++;
        } catch (error) {
          if (isAbort(error)) throw error;
          // Continue with the next item. Failed items are counted below.
        }
      }
      const isKeepa = items.every((item) => savedItemPlane(item) === "keepa");
      const open = openFolder(target.id, isKeepa ? "keepa" : "amazon");
      return { target, saved, failed: items.length - saved, open };
    },
    onSuccess: ({ target, saved, failed, open }) => {
      const done = `Saved ${countOf(saved, noun)} to ${target.name}`;
      if (saved === 0) toast.error(`Couldn't save the selected ${noun}s`);
      else if (failed > 0) toast.warning(`${done}; ${failed} couldn't be saved`, open);
      else toast.success(done, open);
      onDone?.();
    },
    refreshes: SAVED_KEYS,
    fails: "Couldn't save",
  });
}
