/*
 * Offers a button and a row submenu for putting an item into a folder of Saved Research. Both get
 * their state from `useSaveToFolder` and pass it to the same `SaveMenuContent`, so they follow the
 * same rules. The saved copies in `matches` determine the icon, the text, the heading and whether
 * a pick moves or saves, and picks return through `write.run`.
 */
import { Bookmark, BookmarkCheck, ChevronDown } from "lucide-react";
import type { SavedItemInput } from "#core/api/records/sourcing.ts";
import { Button, type ButtonSize, type ButtonVariant } from "#ui/controls/button.tsx";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from "#ui/overlay/dropdown-menu.tsx";
import { FolderPickerMenu, STOP_PROPAGATION } from "./save-to-folder/folder-picker-menu.tsx";
import { useSaveToFolder } from "./save-to-folder/use-save-to-folder.ts";
import { saveButtonText } from "./saved-items.ts";

interface SaveToFolderProps {
  item: SavedItemInput;
  /** Older keys under which the item may already be saved. */
  existingKeys?: readonly string[];
}

interface SaveToFolderButtonProps extends SaveToFolderProps {
  label?: string;
  size?: ButtonSize;
  variant?: ButtonVariant;
  disabled?: boolean;
  /**
   * Moves the text into the accessible name and the tooltip. The name also includes the item's
   * label or key, so that several such buttons can be told apart.
   */
  iconOnly?: boolean;
}

/** Saves an item to Saved Research, and shows which folder it's in. */
export function SaveToFolderButton({
  item,
  existingKeys,
  label = "Save",
  size = "sm",
  variant = "quiet",
  disabled = false,
  iconOnly = false,
}: SaveToFolderButtonProps) {
  // Called here rather than in the menu's content, because the button shows the saved state while
  // the menu is closed.
  const folderState = useSaveToFolder(item, existingKeys);
  const isSaved = folderState.matches.length > 0;
  const text = saveButtonText(folderState.matches, folderState.folders.data, label);
  // Only used with `iconOnly`: "md" becomes "icon-sm", and other sizes become "icon-xs".
  const iconSize = size === "md" ? "icon-sm" : "icon-xs";

  // The button stops its own clicks, and the menu's content needs `STOP_PROPAGATION` as well, or a
  // click in either would also reach a row around them. `|| undefined` leaves `data-saved` out for
  // unsaved items instead of writing "false".
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          type="button"
          variant={variant}
          size={iconOnly ? iconSize : size}
          disabled={disabled}
          loading={folderState.write.pending}
          data-saved={isSaved || undefined}
          className="max-w-60"
          onClick={(event) => event.stopPropagation()}
          {...(iconOnly && {
            "aria-label": `${isSaved ? text : "Save"}: ${item.label || item.entity_key}`,
            title: isSaved ? text : "Save to Saved Research",
          })}
        >
          <SaveIcon saved={isSaved} />
          {!iconOnly && (
            <>
              <span className="truncate">{text}</span>
              <ChevronDown aria-hidden="true" className="size-3.5 text-ink-3" />
            </>
          )}
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="max-w-72" {...STOP_PROPAGATION}>
        <SaveMenuContent folderState={folderState} />
      </DropdownMenuContent>
    </DropdownMenu>
  );
}

/** Saves an item to Saved Research from a row's menu. */
export function SaveToFolderSubmenu({ item, existingKeys }: SaveToFolderProps) {
  const folderState = useSaveToFolder(item, existingKeys);
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>
        <SaveIcon saved={folderState.matches.length > 0} />
        <span className="truncate">
          {saveButtonText(folderState.matches, folderState.folders.data, "Save to folder")}
        </span>
      </DropdownMenuSubTrigger>
      <DropdownMenuSubContent className="max-w-72" {...STOP_PROPAGATION}>
        <SaveMenuContent folderState={folderState} />
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  );
}

const SaveIcon = ({ saved }: { saved: boolean }) => {
  const Icon = saved ? BookmarkCheck : Bookmark;
  return <Icon aria-hidden="true" />;
};

/**
 * Indexed by the number of saved copies, where 2 stands for two or more: 3 copies give
 * `Math.min(3, 2)`, so "Also save to".
 */
const HEADINGS_BY_FOLDER_COUNT = ["Save to folder", "Move to folder", "Also save to"];

function SaveMenuContent({ folderState }: { folderState: ReturnType<typeof useSaveToFolder> }) {
  const { matches, folders, write } = folderState;
  const isSaved = matches.length > 0;
  // "move" is only a request: `useSaveToFolder` moves a sole copy, but with two or more it saves
  // another one.
  const kind = isSaved ? "move" : "save";
  // `savedIn` can contain null, which ticks "No folder". When creating, `newName` takes precedence
  // over the null folder. Removing deletes all matching copies, not just one, and is only offered
  // if there are any.
  return (
    <FolderPickerMenu
      heading={HEADINGS_BY_FOLDER_COUNT[Math.min(matches.length, 2)]!}
      folders={folders}
      savedIn={matches.map((match) => match.workspace_id)}
      pending={write.pending}
      onPick={(folder) => write.run({ kind, folder })}
      onCreate={(newName) => write.run({ kind, folder: null, newName })}
      onRemove={isSaved ? () => write.run({ kind: "remove", folder: null }) : undefined}
    />
  );
}
