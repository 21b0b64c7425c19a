/*
 * Renders the toolbar actions for the selected leads: moving them to a stage, adding or removing a
 * tag, saving them to a folder and deleting them. Stage, tag and delete actions go through one
 * shared bulk update, so a request started by one also sets the pending state of the others. The
 * two tag popovers hold their own text and hand back a trimmed name plus a callback that empties
 * the input. That callback runs only once the update succeeds, so a failed request leaves the text
 * in place for another try.
 */
import { type LucideIcon, Minus, Plus, Trash2 } from "lucide-react";
import { useId, useState } from "react";
import type { LeadBulkAction, PlaneLead } from "#core/api/records/sourcing.ts";
import { formatCount } from "#shared/format.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FormField } from "#ui/form/form-field.tsx";
import { ConfirmDialog } from "#ui/overlay/confirm-dialog.tsx";
import { Popover, PopoverContent, PopoverTrigger } from "#ui/overlay/popover.tsx";
import { ToolbarButton, ToolbarGroup, ToolbarSeparator } from "#ui/page/toolbar.tsx";
import { BulkSaveToFolderButton } from "../../bulk-save-to-folder.tsx";
import { useNewLeadTag } from "../../tags/use-lead-tags.ts";
import { leadSavedItem } from "../lead.ts";
import { StageSelect } from "./stage-select.tsx";
import { useBulkLeadUpdate } from "./use-bulk-lead-update.ts";

interface LeadBulkBarProps {
  /** The selected leads on the current page. */
  leads: readonly PlaneLead[];
  /**
   * Runs only after the delete request has succeeded; a rejected request skips it.
   */
  onDeleted: () => void;
}

export function LeadBulkBar({ leads, onDeleted }: LeadBulkBarProps) {
  const update = useBulkLeadUpdate();
  const newTag = useNewLeadTag();
  const isEmpty = leads.length === 0;
  // The optional callback is tied to this one call, so it fires for the action that passed it and
  // not for a later one.
  const updateLeads = (action: LeadBulkAction, onSuccess?: () => void) =>
    update.run({ leads, action }, { onSuccess });
  // Shared by both tag popovers. An empty selection disables the button that opens them, while a
  // pending update only blocks applying, so a name can be typed in the meantime.
  const tagButtonProps = { disabled: isEmpty, pending: update.pending };
  return (
    <>
      <ToolbarGroup label="Stage">
        <StageSelect
          aria-label="Set status for selected leads"
          disabled={isEmpty || update.pending}
          onChoose={(status) => updateLeads({ status, delete: false })}
        >
          Move to stage…
        </StageSelect>
      </ToolbarGroup>
      <ToolbarSeparator />
      <ToolbarGroup label="Tags">
        <BulkTagPopover
          verb="add"
          label="Add tag"
          icon={Plus}
          {...tagButtonProps}
          onApply={(name, clearInput) => {
            // Only adding needs this step, because a new name may not exist as a tag yet. Removing
            // sends just the name with the leads.
            newTag.createIfMissing({ name, color: null });
            updateLeads({ add_tags: [name], delete: false }, clearInput);
          }}
        />
        <BulkTagPopover
          verb="remove"
          label="Remove tag"
          icon={Minus}
          {...tagButtonProps}
          onApply={(name, clearInput) => updateLeads({ remove_tags: [name], delete: false }, clearInput)}
        />
      </ToolbarGroup>
      <ToolbarSeparator />
      <ToolbarGroup label="Save">
        <BulkSaveToFolderButton items={leads.map(leadSavedItem)} noun="lead" variant="plain" />
      </ToolbarGroup>
      <ToolbarSeparator />
      <ConfirmDialog
        trigger={
          <Button type="button" variant="danger" size="sm" disabled={isEmpty}>
            <Trash2 aria-hidden="true" />
            Delete
          </Button>
        }
        title={`Delete ${formatCount(leads.length, "lead")}?`}
        description="This permanently removes the selected leads and their analysis snapshots. Notes on the products are kept."
        confirmLabel="Delete leads"
        pending={update.pending}
        onConfirm={() => update.runAsync({ leads, action: { delete: true } }).then(onDeleted)}
      />
    </>
  );
}

interface BulkTagPopoverProps {
  /**
   * Only fills in the field label, as in "Tag to add". What happens to the leads is decided by
   * `onApply`.
   */
  verb: "add" | "remove";
  label: string;
  icon: LucideIcon;
  disabled: boolean;
  pending: boolean;
  /**
   * Gets the trimmed name. The caller decides when to call `clearInput`, since the popover doesn't
   * learn how the request ended.
   */
  onApply: (name: string, clearInput: () => void) => void;
}

function BulkTagPopover({ verb, label, icon: Icon, disabled, pending, onApply }: BulkTagPopoverProps) {
  const id = useId();
  const [open, setOpen] = useState(false);
  // Lives outside the popover content, so the text is still there when the popover is closed and
  // opened again.
  const [text, setText] = useState("");
  /** Keeps the text if the user has changed it since. */
  const clearInput = () => setText((current) => (current === text ? "" : current));
  // A name of only spaces counts as empty.
  const canApply = text.trim() !== "" && !pending && !disabled;
  return (
    <Popover open={open} onOpenChange={setOpen}>
      <PopoverTrigger asChild>
        <ToolbarButton disabled={disabled}>
          <Icon aria-hidden="true" />
          {label}
        </ToolbarButton>
      </PopoverTrigger>
      <PopoverContent align="start" aria-label={label}>
        <form
          className="grid gap-3"
          onSubmit={(event) => {
            // Without this, the browser would submit the form itself and reload the page.
            event.preventDefault();
            // Checks the button's condition again, so that a submit that doesn't come from the
            // button can't send an empty name or a second request.
            if (!canApply) return;
            // Sends " deal " as "deal", but `clearInput` compares with the untrimmed text of this
            // render. If the input has become "deals" by the time the request succeeds, it's kept.
            onApply(text.trim(), clearInput);
            setOpen(false);
          }}
        >
          <FormField label={`Tag to ${verb}`} htmlFor={id}>
            <Input
              id={id}
              autoComplete="off"
              maxLength={60}
              value={text}
              onChange={(event) => setText(event.target.value)}
            />
          </FormField>
          <Button type="submit" variant="primary" size="sm" disabled={!canApply} className="justify-self-end">
            {label}
          </Button>
        </form>
      </PopoverContent>
    </Popover>
  );
}
