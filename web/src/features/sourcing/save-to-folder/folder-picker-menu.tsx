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
import { unmadeFolderName } from "./use-save-to-folder.ts";

const stop = (event: SyntheticEvent) => event.stopPropagation();

/**
 * Spread this on a menu's content to keep its events inside. The menu is rendered elsewhere on the page, but in React
 * its events still bubble to the row, table or form around its button.
 */
export const KEPT_INSIDE = { onClick: stop, onContextMenu: stop, onKeyDown: stop, onSubmit: stop };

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
  const [isNaming, setNaming] = useState(false);
  const isViewer = !useCanEdit();
  if (isNaming)
    return <NewFolderForm pending={pending} onCreate={onCreate} onCancel={() => setNaming(false)} />;

  const disabled = pending || isViewer;
  const choice = (id: string | null, name: string) => {
    const isHere = savedIn.includes(id);
    return (
      <DropdownMenuCheckboxItem
        key={id}
        checked={isHere}
        disabled={disabled}
        onSelect={(event) => (isHere ? event.preventDefault() : onPick(id))}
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
      {choice(null, NO_FOLDER_LABEL)}
      {folders.data ? (
        folders.data.map(({ id, name }) => choice(id, name))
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
          setNaming(true);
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
  const entry = useRef<HTMLDivElement>(null);
  const [typed, setTyped] = useState(unmadeFolderName);
  const name = typed.trim();

  function submit(event: FormEvent): void {
    event.preventDefault();
    if (name && !pending) entry.current?.click();
  }
  /**
   * Hides key presses from the menu. Otherwise, the menu would search its items for the typed letters, and block the
   * Tab key.
   */
  function keepKeys(event: KeyboardEvent): void {
    if (event.key !== "Escape") event.stopPropagation();
  }

  return (
    <form className="grid w-64 gap-2 p-2" onSubmit={submit} onKeyDown={keepKeys}>
      <Label htmlFor={id}>New folder</Label>
      <Input
        id={id}
        autoFocus
        autoComplete="off"
        maxLength={120}
        placeholder="Folder name"
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
      />
      {/* Parent menus only close when a menu item is selected, so submitting selects this hidden one. */}
      <DropdownMenuItem ref={entry} className="hidden" onSelect={() => onCreate(name)} />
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
