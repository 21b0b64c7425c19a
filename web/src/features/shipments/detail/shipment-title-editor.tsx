/*
 * Shows the plan's name and, for users who may rename it, swaps it for a text field. Enter, blur
 * and leaving the page all save through saveName, while Escape discards the text.
 */
import { Pencil } from "lucide-react";
import { type KeyboardEvent, useId, useRef, useState } from "react";
import type { ShipmentPlan } from "#core/api/records/shipments.ts";
import { Button } from "#ui/controls/button.tsx";
import { Input } from "#ui/controls/input.tsx";
import { FieldNote, fieldA11yProps } from "#ui/form/form-field.tsx";
import { useSaveOnLeave } from "#ui/hooks/use-save-on-leave.ts";
import { usePlanAutosave } from "../parts/use-plan-writes.ts";

export const MAX_NAME_LENGTH = 40;

export function ShipmentTitleEditor({ plan, canRename }: { plan: ShipmentPlan; canRename: boolean }) {
  const id = useId();
  const [{ name: currentName }, update] = usePlanAutosave(plan);
  const [draft, setDraft] = useState<{
    text: string;
    /** The name when the field was opened. If it hasn't been edited, nothing is saved. */
    initialName: string;
    message?: string;
  } | null>(null);
  /**
   * Whether Enter or Escape closed the field. In that case, blur saves nothing and the Rename button gets the focus.
   */
  const wasClosedByKey = useRef(false);

  // Undefined while the field is closed and "" when it is blank; saveName skips both.
  const newName = draft?.text.trim();
  // The first comparison protects a name that changed elsewhere while the field was open; the
  // second avoids sending a name that is already current.
  const saveName = () => {
    if (newName && newName !== draft?.initialName && newName !== currentName) update.run({ name: newName });
  };
  useSaveOnLeave(saveName);

  if (!draft) {
    return (
      <span className="flex min-w-0 items-center gap-1">
        <span title={currentName} className="truncate">
          {currentName}
        </span>
        {canRename && (
          <Button
            variant="ghost"
            size="icon-sm"
            aria-label="Rename shipment"
            title="Rename"
            autoFocus={wasClosedByKey.current}
            onClick={() => {
              // Without this reset, a field once closed by key would ignore every later blur.
              wasClosedByKey.current = false;
              // If the last rename failed, show the name that couldn't be saved.
              setDraft({
                text: update.error ? (update.input?.name ?? currentName) : currentName,
                initialName: currentName,
              });
            }}
          >
            <Pencil aria-hidden="true" />
          </Button>
        )}
      </span>
    );
  }

  // saveName still sees this render's draft, so closing the field first doesn't lose the text.
  const commit = () => {
    setDraft(newName ? null : { ...draft, message: "Give the shipment a name" });
    saveName();
  };
  // While an input method is composing, Enter and Escape belong to it and must not close the
  // field.
  const onKeyDown = (event: KeyboardEvent) => {
    if ((event.key !== "Enter" && event.key !== "Escape") || event.nativeEvent.isComposing) return;
    // Otherwise the same Enter could go on to press the Rename button as it receives the focus.
    event.preventDefault();
    // Enter doesn't close the field if the name is empty.
    wasClosedByKey.current = event.key === "Escape" || newName !== "";
    if (event.key === "Enter") commit();
    else setDraft(null);
  };

  // Typing replaces the draft without its message, so the error disappears at the next change.
  return (
    <div className="grid gap-1 font-normal tracking-normal">
      <Input
        {...fieldA11yProps(id, draft.message)}
        aria-label="Shipment name"
        autoFocus
        autoComplete="off"
        maxLength={MAX_NAME_LENGTH}
        className="w-96 max-w-full font-semibold text-section aura:text-section"
        value={draft.text}
        onChange={({ target }) => setDraft({ text: target.value, initialName: draft.initialName })}
        onFocus={({ target }) => target.select()}
        onBlur={() => wasClosedByKey.current || commit()}
        onKeyDown={onKeyDown}
      />
      <FieldNote id={`${id}-error`} error={draft.message} />
    </div>
  );
}
