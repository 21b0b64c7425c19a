/*
 * A dialog, opened from the toolbar, for creating, renaming, recoloring and deleting the
 * workspace's tags. Creating empties the name input only after the save succeeded, so a name that
 * failed stays there to be corrected. Each row saves its own changes, and a saved rename goes up
 * through `onRename` with the old and the new name, for callers that hold tags by name.
 */
import { Tags, Trash2 } from "lucide-react";
import type { LeadTag } from "#core/api/records/sourcing.ts";
import { Button } from "#ui/controls/button.tsx";
import { isNewName } from "#ui/controls/typed-text.ts";
import { CommitInput } from "#ui/form/commit-input.tsx";
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from "#ui/overlay/dialog.tsx";
import { ToolbarButton } from "#ui/page/toolbar.tsx";
import { findPaletteColor, leadTagColor } from "./tag-colors.ts";
import { LeadTagChip, MAX_TAG_LENGTH, NewTagFields, TagColorPicker } from "./tag-parts.tsx";
import { useLeadTagAutosave, useLeadTagMutations, useLeadTags } from "./use-lead-tags.ts";

/**
 * Called once a rename has been saved, not while the user types or when only the color changes.
 */
type RenameHandler = (oldName: string, newName: string) => void;

export function LeadTagManager({ onRename }: { onRename: RenameHandler }) {
  // `isError` is true only if no tags were ever read, so the error text can't take the place of
  // tags that are there.
  const { tags, isError } = useLeadTags();
  const { create } = useLeadTagMutations();
  return (
    <Dialog>
      <DialogTrigger asChild>
        <ToolbarButton title="Manage tags">
          <Tags aria-hidden="true" />
          <span className="@max-5xl/bar:sr-only">Manage tags</span>
        </ToolbarButton>
      </DialogTrigger>
      <DialogContent className="sm:max-w-2xl">
        <DialogHeader>
          <DialogTitle>Lead tags</DialogTitle>
          <DialogDescription>
            Colour-coded tags you can pick from in any lead. Renaming updates every lead.
          </DialogDescription>
        </DialogHeader>
        {tags.length > 0 ? (
          <ul className="-m-1 grid max-h-[50vh] gap-2 overflow-y-auto p-1">
            {tags.map((tag) => (
              <LeadTagRow key={tag.id} tag={tag} onRename={onRename} />
            ))}
          </ul>
        ) : (
          <p role="status" className="text-copy text-ink-2">
            {isError ? "Tags couldn't be loaded right now." : "No tags yet. Create the first one below."}
          </p>
        )}
        <div className="border-rule border-t pt-4">
          <NewTagFields
            action="Create"
            pending={create.pending}
            onSubmit={(tag, clearInput) => create.run(tag, { onSuccess: clearInput })}
          />
        </div>
      </DialogContent>
    </Dialog>
  );
}

/**
 * The name and the color are sent as separate partial changes. A tag with a palette color, or with
 * none, has one option checked in the picker. A custom color such as "#123456" shows on the chip,
 * but checks no option, because `findPaletteColor` returns undefined for it.
 */
function LeadTagRow({ tag, onRename }: { tag: LeadTag; onRename: RenameHandler }) {
  const { id, name } = tag;
  // `latestName` includes a new name that is still being saved.
  const [{ name: latestName, color }, update] = useLeadTagAutosave(tag, (newName) =>
    onRename(latestName, newName),
  );
  const { remove } = useLeadTagMutations();
  return (
    <li className="grid grid-cols-[8rem_minmax(0,1fr)_auto_auto] items-center gap-3">
      <LeadTagChip name={name} color={leadTagColor(color, name)} />
      <div>
        <CommitInput
          aria-label={`Rename ${name}`}
          maxLength={MAX_TAG_LENGTH}
          value={name}
          onCommit={(text) => isNewName(text, name) && update.runAsync({ name: text.trim() })}
        />
      </div>
      <TagColorPicker
        value={findPaletteColor(color, name)?.value}
        onChange={(color) => update.run({ color })}
      />
      <Button
        type="button"
        variant="ghost"
        size="icon-sm"
        aria-label={`Delete tag ${name}`}
        onClick={() => remove.run(id)}
      >
        <Trash2 aria-hidden="true" />
      </Button>
    </li>
  );
}
