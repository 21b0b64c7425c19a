/*
 * Renders one saved item with its link, folder picker, sharing button, remove button and notes.
 * Folder and sharing changes are sent at once through useAutosave, while notes are kept as a draft
 * until the user saves them. The row doesn't own that draft: ItemNotes reports each change through
 * onEdit and gets the result back as the edit prop. Requests take the item's plane as well as its
 * id, and successful writes refresh the saved research queries.
 */
import { Bookmark, Trash2 } from "lucide-react";
import { type ComponentProps, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SavedFolder, SavedItemChanges } from "#core/api/records/sourcing.ts";
import { formatDate } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { InstantSelect, SelectOptions } from "#ui/controls/native-select.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { LockedContext } from "#ui/controls/use-disabled.ts";
import { useNotesConflict } from "#ui/form/notes-conflict.tsx";
import { createRecordReader } from "#ui/form/read-then-write.ts";
import { useAutosave } from "#ui/hooks/use-autosave.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import type { RowElementProps } from "#ui/table/rows-in-view.tsx";
import { SAVED_RESEARCH_KEYS } from "../save-to-folder/use-save-to-folder.ts";
import { folderNameOf, NO_FOLDER_LABEL } from "../saved-items.ts";
import { savedItemLink } from "./saved-item-link.ts";
import { SAVED_KINDS, SharedMark } from "./saved-marks.tsx";
import type { PlaneSavedItem } from "./use-saved-research.ts";

/** An edit of an item's notes. The page stores it, because rows unmount when they scroll out of view. */
export interface NotesEdit {
  /**
   * Closing the editor doesn't clear the draft, so the two fields are independent. Cancel only
   * sets this to false, and the typed text is there again when the editor is reopened.
   */
  isOpen?: boolean;
  /** The edited text, and the notes before the edit. */
  draft?: { text: string; originalNotes: string | null };
}

interface NotesProps {
  item: PlaneSavedItem;
  mayChange: boolean;
  edit: NotesEdit | undefined;
  /**
   * The change is merged into the stored edit, so a field that is left out keeps its value. To
   * clear the draft, pass it explicitly as undefined.
   */
  onEdit: (change: NotesEdit) => void;
}

interface SavedItemRowProps extends NotesProps {
  folders: readonly SavedFolder[];
  rowProps: RowElementProps;
}

export function SavedItemRow({ folders, rowProps, ...notesProps }: SavedItemRowProps) {
  const { item, mayChange } = notesProps;
  const { id, plane } = item;
  // Uses || so that an empty label also falls back to the key.
  const name = item.label || item.entity_key;
  const href = savedItemLink(item);
  // Undefined for a type that isn't in SAVED_KINDS. Such an item gets the bookmark icon and shows
  // its raw entity_type as the label.
  const kind = SAVED_KINDS.find(({ value }) => value === item.entity_type);
  const Icon = kind?.icon ?? Bookmark;
  // The row shows the folder and sharing state that useAutosave returns, not the fields of item.
  // Each control sends only its own field, such as { shared: true }, so a folder change doesn't
  // overwrite the sharing state.
  const [{ shared, workspace_id: folder }, update] = useAutosave(item, {
    key: [...qk.savedItemsAll, plane, id],
    send: (changes: SavedItemChanges) => endpoints.updateSaved(id, changes, plane),
    invalidates: SAVED_RESEARCH_KEYS,
    errorMessage: "Couldn't update",
  });
  const removal = useWrite({
    send: () => endpoints.deleteSaved(id, plane),
    invalidates: SAVED_RESEARCH_KEYS,
    successMessage: "Removed from Saved Research",
    errorMessage: "Couldn't remove",
  });

  return (
    <li {...rowProps} className="flex gap-3 border-rule px-panel py-3 not-first:border-t">
      <span className="mt-0.5 grid size-8 shrink-0 place-items-center rounded-card bg-well text-ink-2">
        <Icon aria-hidden="true" className="size-4" />
      </span>
      <div className="grid min-w-0 flex-1 grid-cols-1 gap-1">
        <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
          <div className="min-w-48 flex-1">
            <p title={name} className="truncate font-medium text-copy text-ink">
              {href ? (
                <Link href={href} className="hover:underline">
                  {name}
                </Link>
              ) : (
                name
              )}
            </p>
            <p className="flex flex-wrap items-center gap-x-2.5 text-ink-3 text-label">
              <span className="text-ink-2">{kind?.label ?? item.entity_type}</span>
              <SharedMark shared={shared} />
              <span>
                Saved {formatDate(item.created_at)}
                {!item.mine && " by a teammate"}
              </span>
            </p>
          </div>
          {mayChange && (
            <div className="flex items-center gap-1.5">
              <FolderSelect
                aria-label={`Folder for ${name}`}
                folders={folders}
                value={folder ?? ""}
                onChange={(event) => update.run({ workspace_id: event.target.value || null })}
              />
              <Button
                type="button"
                size="sm"
                className="relative w-28"
                onClick={() => update.run({ shared: !shared })}
              >
                {/* Without this span, the button's gap would also separate the words. */}
                <span>
                  {shared ? "Make" : "Share"} <span className="sr-only">{name}</span> {shared && "private"}
                </span>
              </Button>
              <Button
                type="button"
                variant="ghost"
                size="icon-sm"
                aria-label={`Remove ${name}`}
                onClick={() => removal.run()}
              >
                <Trash2 aria-hidden="true" />
              </Button>
            </div>
          )}
        </div>
        <ItemNotes {...notesProps} isBusy={update.pending} />
      </div>
    </li>
  );
}

/**
 * Only lists the current folder until the user presses or focuses it. Every row has a select, and there can be hundreds
 * of folders.
 */
function FolderSelect({
  folders,
  ...selectProps
}: { folders: readonly SavedFolder[]; value: string } & ComponentProps<"select">) {
  // Stays true until the row unmounts. Pressing the pointer covers mouse and touch, and focus
  // covers the keyboard, so the full list is requested before the user can pick from it.
  const [hasAllOptions, setHasAllOptions] = useState(false);
  const showAllOptions = () => setHasAllOptions(true);
  // Built in full even while only one option is rendered, because the check below needs to know
  // whether the current folder is listed. For example, if the value is "f9" and no folder has that
  // id, folderNameOf returns "a folder" and the added option reads "In a folder". Without it, the
  // select would have no option that matches its value.
  const options = [
    { value: "", label: NO_FOLDER_LABEL },
    ...folders.map(({ id, name }) => ({ value: id, label: name })),
  ];
  // Add an option for the current folder if it isn't in the list. It may be a teammate's private folder.
  if (!options.some(({ value }) => value === selectProps.value))
    options.push({ value: selectProps.value, label: `In ${folderNameOf(selectProps.value, folders)}` });
  return (
    <InstantSelect
      className="h-8 w-40"
      onPointerDown={showAllOptions}
      onFocus={showAllOptions}
      {...selectProps}
    >
      <SelectOptions
        options={hasAllOptions ? options : options.filter(({ value }) => value === selectProps.value)}
      />
    </InstantSelect>
  );
}

/**
 * Shows the notes as text, or as an editor while the edit is open. An open edit starts without a
 * draft; the first change creates one and records the notes as they were at that moment.
 */
function ItemNotes({ item, mayChange, edit = {}, onEdit, isBusy }: NotesProps & { isBusy: boolean }) {
  const { id, plane, notes } = item;
  const { draft } = edit;
  const textarea = useRef<HTMLTextAreaElement>(null);
  // An empty draft is kept, because ?? only skips null and undefined. With ||, deleting all the
  // text would bring the stored notes back into the textarea.
  const text = draft?.text ?? notes ?? "";
  const notesConflict = useNotesConflict(text);
  const save = useWrite({
    send() {
      const edited = { notes: blankToNull(text) };
      // Tests the draft itself because originalNotes can rightly be null. Suppose the user started
      // typing when there were no notes, and a refetch then brought in "abc". This still gives
      // null, the notes the user started from, whereas ?? would give "abc" and hide the change
      // from the comparison.
      const original = { notes: draft ? draft.originalNotes : notes };
      // Reads the stored notes from the item list of the same plane, where the reader finds the
      // item by its id.
      const fetchItems = () => endpoints.savedItems({}, plane);
      const readNotes = createRecordReader(fetchItems, id, (stored) => stored.notes);
      const saveNotes = () => endpoints.updateSaved(id, edited, plane);
      return notesConflict.send(edited, original, readNotes, saveNotes);
    },
    invalidates: SAVED_RESEARCH_KEYS,
    errorMessage: "Couldn't update",
    // Dropping the draft makes the next edit start from the refreshed notes and record a new
    // original.
    onSuccess: () => onEdit({ isOpen: false, draft: undefined }),
  });

  // Checks the permission again, so an edit that is still open shows as plain text if the user may
  // no longer change the item. The textarea is locked during a save because success discards the
  // draft, including anything typed in the meantime. Saving also waits for a pending folder or
  // sharing update.
  if (mayChange && edit.isOpen) {
    return (
      <div className="mt-1 grid justify-items-end gap-2">
        <LockedContext value={save.pending}>
          <Textarea
            ref={textarea}
            aria-label="Notes"
            rows={3}
            maxLength={5000}
            value={text}
            onChange={({ target }) =>
              onEdit({
                draft: { text: target.value, originalNotes: draft ? draft.originalNotes : notes },
              })
            }
          />
        </LockedContext>
        {notesConflict.hint}
        <div className="flex gap-2">
          <Button type="button" variant="ghost" size="sm" onClick={() => onEdit({ isOpen: false })}>
            Cancel
          </Button>
          <Button
            type="button"
            variant="primary"
            size="sm"
            disabled={isBusy || save.pending}
            onClick={() => save.run()}
          >
            Save notes
          </Button>
        </div>
      </div>
    );
  }
  return (
    <div className="flex items-baseline gap-2 text-label">
      <p className={`min-w-0 whitespace-pre-wrap break-words ${notes ? "text-ink-2" : "text-ink-3"}`}>
        {notes || "No notes."}
      </p>
      {mayChange && (
        <Button
          type="button"
          variant="link"
          className="text-label"
          onClick={() => {
            // The textarea only exists once the open editor has rendered. flushSync forces that
            // render before the next line; without it, the ref would still be null and the focus
            // call would do nothing.
            flushSync(() => onEdit({ isOpen: true }));
            textarea.current?.focus();
          }}
        >
          {notes ? "Edit notes" : "Add notes"}
        </Button>
      )}
    </div>
  );
}
