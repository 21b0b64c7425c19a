import type { UseQueryResult } from "@tanstack/react-query";
import { Plus, Trash2 } from "lucide-react";
import { type FormEvent, type KeyboardEvent, type SyntheticEvent, useId, useRef, useState } from "react";
import type { SavedFolder } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { Label } from "#ui/controls/label.tsx";
import { useCanEdit } from "#ui/hooks/use-can-edit.ts";
import {
  DropdownMenuCheckboxItem,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
} from "#ui/overlay/dropdown-menu.tsx";
import { NO_FOLDER_LABEL } from "../saved-items.ts";
import { getUncreatedFolderName } from "./use-save-to-folder.ts";

const stopPropagation = (event: SyntheticEvent) => event.stopPropagation();

/**
 * Spread this on a menu's content to keep its events inside. The menu is rendered elsewhere on the page, but in React
 * its events still bubble to the row, table or form around its button.
 */
export const STOP_PROPAGATION = {
  onClick: stopPropagation,
  onContextMenu: stopPropagation,
  onKeyDown: stopPropagation,
  onSubmit: stopPropagation,
};

interface FolderPickerMenuProps {
  heading: string;
  folders: UseQueryResult<SavedFolder[]>;
  /** The folders that already contain the item. Null means "No folder". */
  savedIn: readonly (string | null)[];
  pending: boolean;
  onPick: (folder: string | null) => void;
  onCreate: (name: string) => void;
  onRemove?: () => void;
}

/** The content of every menu for choosing a folder. */
export function FolderPickerMenu({
  heading,
  folders,
  savedIn,
  pending,
  onPick,
  onCreate,
  onRemove,
}: FolderPickerMenuProps) {
  const [isNamingFolder, setNamingFolder] = useState(false);
  const isViewer = !useCanEdit();
  if (isNamingFolder)
    return <NewFolderForm pending={pending} onCreate={onCreate} onCancel={() => setNamingFolder(false)} />;

  const disabled = pending || isViewer;
  const renderFolder = (id: string | null, name: string) => {
    const isSaved = savedIn.includes(id);
    return (
      <DropdownMenuCheckboxItem
        key={id}
        checked={isSaved}
        disabled={disabled}
        onSelect={(event) => (isSaved ? event.preventDefault() : onPick(id))}
      >
        <span className="truncate">{name}</span>
      </DropdownMenuCheckboxItem>
    );
  };
  return (
    <>
      <DropdownMenuLabel>{heading}</DropdownMenuLabel>
      {isViewer && (
        <p className="max-w-56 px-2 pb-1.5 text-label text-ink-2 aura:px-2.5">
          Viewers can't save research. An owner or admin can change your role.
        </p>
      )}
      {renderFolder(null, NO_FOLDER_LABEL)}
      {folders.data ? (
        folders.data.map(({ id, name }) => renderFolder(id, name))
      ) : (
        <DropdownMenuItem disabled>
          {folders.isError ? "Couldn't load your folders" : "Loading folders…"}
        </DropdownMenuItem>
      )}
      <DropdownMenuSeparator />
      <DropdownMenuItem
        disabled={disabled}
        onSelect={(event) => {
          event.preventDefault();
          setNamingFolder(true);
        }}
      >
        <Plus aria-hidden="true" />
        New folder…
      </DropdownMenuItem>
      {onRemove && (
        <DropdownMenuItem variant="destructive" disabled={disabled} onSelect={onRemove}>
          <Trash2 aria-hidden="true" />
          Remove from Saved Research
        </DropdownMenuItem>
      )}
    </>
  );
}

interface NewFolderFormProps {
  pending: boolean;
  onCreate: (name: string) => void;
  onCancel: () => void;
}

function NewFolderForm({ pending, onCreate, onCancel }: NewFolderFormProps) {
  const id = useId();
  const hiddenItem = useRef<HTMLDivElement>(null);
  const [text, setText] = useState(getUncreatedFolderName);
  const name = text.trim();

  function submit(event: FormEvent): void {
    event.preventDefault();
    if (name && !pending) hiddenItem.current?.click();
  }
  /**
   * Hides key presses from the menu. Otherwise, the menu would search its items for the typed letters, and block the
   * Tab key.
   */
  function hideKeysFromMenu(event: KeyboardEvent): void {
    if (event.key !== "Escape") event.stopPropagation();
  }

  return (
    <form className="grid w-64 gap-2 p-2" onSubmit={submit} onKeyDown={hideKeysFromMenu}>
      <Label htmlFor={id}>New folder</Label>
      <Input
        id={id}
        autoFocus
        autoComplete="off"
        maxLength={120}
        placeholder="Folder name"
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      {/* Parent menus only close when a menu item is selected, so submitting selects this hidden one. */}
      <DropdownMenuItem ref={hiddenItem} className="hidden" onSelect={() => onCreate(name)} />
      <div className="flex justify-end gap-2">
        <Button type="button" size="sm" variant="ghost" onClick={onCancel}>
          Cancel
        </Button>
        <Button type="submit" size="sm" variant="primary" disabled={!name || pending}>
          Create and save
        </Button>
      </div>
    </form>
  );
}
