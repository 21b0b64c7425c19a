/*
 * Shows a button that opens a list of views, along with up to two dialogs: one saves a new view,
 * the other renames an existing one. The views and the applied id come in as props, and each
 * choice goes back to the parent through a callback, so the list changes only when the parent
 * passes a new one. The component's own state is just which dialog is open. Both dialogs are
 * siblings of the dropdown, not part of its content, so they don't depend on the menu staying
 * open. Leaving out `onSave`, `onRename` or `onDelete` removes the controls that would call it.
 */
import { Bookmark, Check, Pencil, Plus, Trash2 } from "lucide-react";
import { useState } from "react";
import { Button, type ButtonVariant } from "../controls/button.tsx";
import { mergeClasses } from "../merge-classes.ts";
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "./dropdown-menu.tsx";
import { SaveViewDialog } from "./save-view-dialog.tsx";

/**
 * The id is the row's React key, the value compared with `activeId`, and what the callbacks
 * receive, so it must be unique within the list.
 */
export interface SavedView {
  id: string;
  name: string;
  /**
   * Only adds the "default" tag at the end of the row. It neither applies the view nor changes the
   * order.
   */
  isDefault?: boolean;
}

/**
 * The texts that a parent can replace. The loading and error notes, the "default" tag, and the
 * rename dialog's title and submit button are fixed in the component.
 */
export interface ViewsMenuCopy {
  heading: string;
  empty: string;
  save: string;
  saveTitle: string;
  saveDescription?: string;
  nameLabel: string;
  namePlaceholder?: string;
  submit: string;
  /**
   * Takes the name because the row's delete and rename items show only an icon. Without the name,
   * a screen reader would read the same label on every row.
   */
  deleteLabel: (name: string) => string;
  renameLabel: (name: string) => string;
}

export const VIEWS_MENU_COPY: ViewsMenuCopy = {
  heading: "Your saved views",
  empty: "No saved views yet.",
  save: "Save current view…",
  saveTitle: "Save this view",
  nameLabel: "Name",
  submit: "Save view",
  deleteLabel: (name) => `Delete the view ${name}`,
  renameLabel: (name) => `Rename the view ${name}`,
};

interface ViewsMenuProps {
  views: readonly SavedView[];
  /** The id of the view that is currently applied. */
  activeId?: string | null;
  /**
   * Also called when the chosen view is already the applied one.
   */
  onApply: (id: string) => void;
  /** The dialog closes once the returned promise resolves. This also applies to `onRename`. */
  onSave?: (name: string, options: { isDefault: boolean }) => unknown;
  /**
   * Gets the new name from the rename dialog, together with the id of the view whose pencil was
   * chosen.
   */
  onRename?: (id: string, name: string) => unknown;
  /**
   * Called as soon as the item is chosen, so a parent that wants a confirmation must ask for it
   * here.
   */
  onDelete?: (id: string) => void;
  /**
   * Reaches only the save dialog. The rename dialog gets no pending state.
   */
  savePending?: boolean;
  /** The label of the switch that makes a new view the default. */
  defaultOption?: string;
  /**
   * Adds a note and holds back the "empty" text, but views that are already in `views` stay listed
   * and usable. The same goes for `error`.
   */
  loading?: boolean;
  error?: boolean;
  /** The button's text while no view is applied. */
  label?: string;
  /**
   * The count shows only while no view is applied and the list isn't empty: three views give
   * "Views (3)", and applying one replaces this with its name.
   */
  showCount?: boolean;
  copy?: Partial<ViewsMenuCopy>;
  /**
   * Limits the name in both dialogs.
   */
  maxNameLength?: number;
  triggerVariant?: ButtonVariant;
  className?: string;
}

/**
 * A menu for applying, saving, renaming and deleting views of a list. The parent stores the views and their content.
 */
export function ViewsMenu({
  views,
  activeId,
  onApply,
  onSave,
  onRename,
  onDelete,
  savePending = false,
  defaultOption,
  loading = false,
  error = false,
  label = "Views",
  showCount = false,
  copy,
  maxNameLength = 80,
  triggerVariant = "quiet",
  className,
}: ViewsMenuProps) {
  const [isSaveOpen, setIsSaveOpen] = useState(false);
  // Holds the view being renamed and also serves as the dialog's open flag: undefined means
  // closed. It's the view as it was when the pencil was chosen, so a new `views` array doesn't
  // change the dialog's initial name.
  const [renamedView, setRenamedView] = useState<SavedView>();
  // Merged key by key, so a parent can replace a single text and keep the other defaults.
  const texts = { ...VIEWS_MENU_COPY, ...copy };
  // Undefined if `activeId` is missing or its view is no longer in the list, for example after a
  // deletion. The button then shows `label` again, and no row has a check mark.
  const activeView = views.find(({ id }) => id === activeId);
  const nameFieldProps = {
    nameLabel: texts.nameLabel,
    namePlaceholder: texts.namePlaceholder,
    maxNameLength,
  };

  return (
    <>
      <DropdownMenu>
        <DropdownMenuTrigger asChild>
          <Button type="button" size="sm" variant={triggerVariant} className={className}>
            <Bookmark aria-hidden="true" />
            <span className="max-w-40 truncate">{activeView?.name ?? label}</span>{" "}
            {showCount && !activeView && views.length > 0 && (
              <span className="text-ink-3">({views.length})</span>
            )}
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="w-72">
          <DropdownMenuLabel>{texts.heading}</DropdownMenuLabel>
          {loading && <Note>Loading…</Note>}
          {error && <Note className="text-negative">Couldn't load them. Try again later.</Note>}
          {!loading && !error && views.length === 0 && <Note>{texts.empty}</Note>}
          {views.map((view) => (
            <div key={view.id} className="flex items-center">
              <DropdownMenuItem className="min-w-0 flex-1" onSelect={() => onApply(view.id)}>
                <Check aria-hidden="true" className={view === activeView ? "" : "invisible"} />
                <span className="truncate">{view.name}</span>
                {view.isDefault && <span className="ml-auto text-ink-3 text-label">default</span>}
              </DropdownMenuItem>
              {onRename && (
                <DropdownMenuItem
                  textValue=""
                  aria-label={texts.renameLabel(view.name)}
                  onSelect={() => setRenamedView(view)}
                >
                  <Pencil aria-hidden="true" className="size-3.5" />
                </DropdownMenuItem>
              )}
              {onDelete && (
                <DropdownMenuItem
                  textValue=""
                  aria-label={texts.deleteLabel(view.name)}
                  onSelect={(event) => {
                    // Choosing an item normally closes the menu. Preventing this keeps it open, so
                    // several views can be deleted in a row.
                    event.preventDefault();
                    onDelete(view.id);
                  }}
                  className="data-highlighted:text-negative data-highlighted:[&>svg]:text-negative"
                >
                  <Trash2 aria-hidden="true" className="size-3.5" />
                </DropdownMenuItem>
              )}
            </div>
          ))}
          {onSave && (
            <>
              <DropdownMenuSeparator />
              <DropdownMenuItem onSelect={() => setIsSaveOpen(true)}>
                <Plus aria-hidden="true" />
                {texts.save}
              </DropdownMenuItem>
            </>
          )}
        </DropdownMenuContent>
      </DropdownMenu>

      {onSave && (
        <SaveViewDialog
          {...nameFieldProps}
          open={isSaveOpen}
          onOpenChange={setIsSaveOpen}
          title={texts.saveTitle}
          description={texts.saveDescription}
          submitLabel={texts.submit}
          defaultOption={defaultOption}
          pending={savePending}
          onSubmit={onSave}
        />
      )}
      {onRename && (
        <SaveViewDialog
          {...nameFieldProps}
          open={renamedView !== undefined}
          onOpenChange={() => setRenamedView(undefined)}
          title="Rename"
          initialName={renamedView?.name}
          submitLabel="Rename"
          onSubmit={(name) => renamedView && onRename(renamedView.id, name)}
        />
      )}
    </>
  );
}

/**
 * `className` comes after the base classes, so that the error note can replace the muted text
 * color.
 */
const Note = ({ className, children }: { className?: string; children: string }) => (
  <p className={mergeClasses("px-2 py-1.5 text-ink-3 text-label aura:px-2.5", className)}>{children}</p>
);
