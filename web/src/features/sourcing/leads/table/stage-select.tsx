/*
 * Lets the user pick a lead's stage from a small menu. `StageSelect` keeps no stage of its own: it
 * shows the one it's given and reports a choice. `LeadStageCell` uses it for a single lead and
 * sends the choice as a bulk update of one, so the displayed stage only changes when a new `lead`
 * arrives.
 */
import { type ComponentProps, useState } from "react";
import type { LeadStatus, PlaneLead } from "#core/api/records/sourcing.ts";
import { LEAD_STATUS_LABELS } from "#features/sourcing/lead-status.ts";
import { Select, SelectContent, SelectItem, SelectTrigger } from "#ui/controls/select-menu.tsx";
import { getStage, LEAD_STAGE_OPTIONS, toStage } from "../../lead-stages.ts";
import { getLeadName } from "../lead.ts";
import { useBulkLeadUpdate } from "./use-bulk-lead-update.ts";

interface StageSelectProps extends ComponentProps<typeof SelectTrigger> {
  /**
   * If left out, the select gets an empty string rather than undefined, which keeps it controlled.
   */
  stage?: LeadStatus;
  /**
   * Only receives values that `toStage` accepts.
   */
  onChoose: (stage: LeadStatus) => void;
}

/**
 * Only renders its options while open. Otherwise, a table with hundreds of these would be slow, and pressing a letter
 * key while one has the focus would change the lead's stage.
 */
export function StageSelect({ stage, onChoose, children, ...triggerProps }: StageSelectProps) {
  // Held here instead of inside the select, because rendering the options depends on it.
  const [open, setOpen] = useState(false);
  function choose(value: string) {
    const newStage = toStage(value);
    if (newStage) onChoose(newStage);
  }
  return (
    <Select open={open} onOpenChange={setOpen} value={stage ?? ""} onValueChange={choose}>
      <SelectTrigger size="sm" {...triggerProps}>
        {children}
      </SelectTrigger>
      {open && (
        <SelectContent position="popper" align="start">
          {LEAD_STAGE_OPTIONS.map(({ value, label }) => (
            <SelectItem key={value} value={value}>
              {label}
            </SelectItem>
          ))}
        </SelectContent>
      )}
    </Select>
  );
}

export function LeadStageCell({ lead }: { lead: PlaneLead }) {
  // The trigger is disabled while this update is pending, so a second choice can't start before
  // the first has finished.
  const update = useBulkLeadUpdate({ waitsForRefresh: true });
  const stage = getStage(lead);
  return (
    <StageSelect
      aria-label={`Stage of ${getLeadName(lead)}`}
      stage={stage}
      disabled={update.pending}
      className="-mx-2 -my-1 gap-1 bg-transparent px-2 inset-ring-transparent aura:text-copy"
      onChoose={(status) => update.run({ leads: [lead], action: { status, delete: false } })}
    >
      {LEAD_STATUS_LABELS[stage]}
    </StageSelect>
  );
}
