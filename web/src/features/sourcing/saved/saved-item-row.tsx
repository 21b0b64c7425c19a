import { Bookmark, Trash2 } from "lucide-react";
import { type ComponentProps, useRef, useState } from "react";
import { flushSync } from "react-dom";
import { endpoints, qk } from "#core/api/endpoints.ts";
import type { SavedFolder, SavedItemChanges } from "#core/api/records/sourcing.ts";
import { formatDate } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Link } from "#ui/controls/link.tsx";
import { InstantSelect, Options } from "#ui/controls/native-select.tsx";
import { Textarea } from "#ui/controls/textarea.tsx";
import { blankToNull } from "#ui/controls/typed-text.ts";
import { Locked } from "#ui/controls/use-disabled.ts";
import { useNewerNotes } from "#ui/form/newer-notes.tsx";
import { readListed } from "#ui/form/read-then-write.ts";
import { useChoices } from "#ui/hooks/use-choices.ts";
import { useWrite } from "#ui/hooks/use-write.ts";
import type { RowMarks } from "#ui/table/rows-in-view.tsx";
import { SAVED_KEYS } from "../save-to-folder/use-save-to-folder.ts";
import { folderNameOf, NO_FOLDER_LABEL } from "../saved-items.ts";
import { savedItemLink } from "./saved-item-link.ts";
import { SAVED_KINDS, SharedMark } from "./saved-marks.tsx";
import type { PlaneSavedItem } from "./use-saved-research.ts";

/** An edit of an item's notes. The page stores it, because rows unmount when they scroll out of view. */
export interface NotesEdit {
  isOpen?: boolean;
  /** The edited text, and the notes before the edit. */
  draft?: { text: string; before: string | null };
}

interface NotesProps {
  item: PlaneSavedItem;
  mayChange: boolean;
  edit: NotesEdit | undefined;
  onEdit: (change: NotesEdit) => void;
}

interface SavedItemRowProps extends NotesProps {
  folders: readonly SavedFolder[];
  marks: RowMarks;
}

export function SavedItemRow({ folders, marks, ...notes }: SavedItemRowProps) {
  const { item, mayChange } = notes;
  const { id, plane } = item;
  const name = item.label || item.entity_key;
  const href = savedItemLink(item);
  const { label: kind = item.entity_type, icon: Icon = Bookmark } =
    SAVED_KINDS.find(({ value }) => value === item.entity_type) ?? {};
  const [{ shared, workspace_id: folder }, update] = useChoices(item, {
    key: [...qk.savedItemsAll, plane, id],
    send: (changes: SavedItemChanges) => endpoints.updateSaved(id, changes, plane),
    refreshes: SAVED_KEYS,
    fails: "Couldn't update",
  });
  const removal = useWrite({
    send: () => endpoints.deleteSaved(id, plane),
    refreshes: SAVED_KEYS,
    says: "Removed from Saved Research",
    fails: "Couldn't remove",
  });

  return (
    <li {...marks} className="flex gap-3 border-rule px-panel py-3 not-first:border-t">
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
              <span className="text-ink-2">{kind}</span>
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
        <Notes {...notes} isBusy={update.pending} />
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
  ...select
}: { folders: readonly SavedFolder[]; value: string } & ComponentProps<"select">) {
  const [isFilled, setFilled] = useState(false);
  const fill = () => setFilled(true);
  const options = [
    { value: "", label: NO_FOLDER_LABEL },
    ...folders.map(({ id, name }) => ({ value: id, label: name })),
  ];
  // Add an option for the current folder if it isn't in the list. It may be a teammate's private folder.
  if (!options.some(({ value }) => value === select.value))
    options.push({ value: select.value, label: `In ${folderNameOf(select.value, folders)}` });
  return (
    <InstantSelect className="h-8 w-40" onPointerDown={fill} onFocus={fill} {...select}>
      <Options of={isFilled ? options : options.filter(({ value }) => value === select.value)} />
    </InstantSelect>
  );
}

function Notes({ item, mayChange, edit = {}, onEdit, isBusy }: NotesProps & { isBusy: boolean }) {
  const { id, plane, notes } = item;
  const { draft } = edit;
  const field = useRef<HTMLTextAreaElement>(null);
  const text = draft?.text ?? notes ?? "";
  const newer = useNewerNotes(text);
  const save = useWrite({
    send() {
      const typed = { notes: blankToNull(text) };
      return newer.send(
        typed,
        { notes: draft ? draft.before : notes },
        readListed(
          () => endpoints.savedItems({}, plane),
          id,
          (stored) => stored.notes,
        ),
        () => endpoints.updateSaved(id, typed, plane),
      );
    },
    refreshes: SAVED_KEYS,
    fails: "Couldn't update",
    onSuccess: () => onEdit({ isOpen: false, draft: undefined }),
  });

  if (mayChange && edit.isOpen) {
    return (
      <div className="mt-1 grid justify-items-end gap-2">
        <Locked value={save.pending}>
          <Textarea
            ref={field}
            aria-label="Notes"
            rows={3}
            maxLength={5000}
            value={text}
            onChange={({ target }) => onEdit({ draft: { before: notes, ...draft, text: target.value } })}
          />
        </Locked>
        {newer.hint}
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
            flushSync(() => onEdit({ isOpen: true }));
            field.current?.focus();
          }}
        >
          {notes ? "Edit notes" : "Add notes"}
        </Button>
      )}
    </div>
  );
}
